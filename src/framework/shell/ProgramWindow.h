#pragma once

#include <string>

namespace iplug {

class IPlugAPP;

// The window of the standalone program, with the plug-in's editor inside it. UI thread.
class ProgramWindow {
 public:
  virtual ~ProgramWindow() = default;
  // Brings the window of a copy that already runs to the front. False: it has none.
  virtual bool RaiseOther(const std::string& title) = 0;
  virtual void Tell(const std::string& text) = 0;  // in a window of its own, until it is closed
  // Opens the window and the editor in it. False: there is no display. When the user closes it, it
  // ends the loop (UiLoop::Quit); the program then calls Close.
  virtual bool Open(IPlugAPP& app) = 0;
  virtual bool SetEditorSize(int pixelWidth, int pixelHeight) = 0;  // false: not possible
  virtual void FollowEditor() = 0;  // its size or its scale is another one
  virtual void FollowSound() = 0;   // ProgramSound::Text has changed
  virtual void ShowPreferences() = 0;
  virtual void Close() = 0;  // the editor first
};

}  // namespace iplug
