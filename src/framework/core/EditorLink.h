#pragma once

#include <optional>
#include <string>

namespace iplug {

namespace igraphics {
class IGraphics;
}

// A key of the computer keyboard. Letters and digits carry their upper-case ASCII code.
struct IKeyPress {
  enum Code {
    kBackspace = 8,
    kTab = 9,
    kEnter = 13,
    kEscape = 27,
    kSpace = 32,
    kPageUp = 33,
    kPageDown = 34,
    kEnd = 35,
    kHome = 36,
    kLeft = 37,
    kUp = 38,
    kRight = 39,
    kDown = 40,
    kDelete = 46
  };
  int code = 0;
  std::string text;  // what it types, UTF-8; may be empty
  bool S = false, C = false, A = false;
  std::optional<int> place = {};  // its code on a US keyboard, where that is known

  int PlaceCode() const { return place.value_or(code); }  // for keys that are found by the hand
};

// What a plug-in asks of its open editor, so that core/ needs to know nothing of graphics/.
// UI thread. The plug-in opens it once, closes it once and then deletes it; none of this happens
// while one of the editor's own handlers runs (a window that is told to go posts the closing).
struct EditorLink {
  virtual ~EditorLink() = default;
  virtual igraphics::IGraphics* Graphics() = 0;
  // Makes the window, runs the plug-in's layout and shows it. False: there is no display.
  virtual bool Open(void* parentWindow) = 0;
  // Ends what is under way: menus, text entries, boxes, captured controls. Controls and window
  // live on until the editor is deleted.
  virtual void Close() = 0;
  // Every control bound to the parameter takes the value, without callbacks.
  virtual void TakeParameter(int param, double normalised) = 0;
  virtual bool DispatchKey(const IKeyPress& key, bool up) = 0;
};

}  // namespace iplug
