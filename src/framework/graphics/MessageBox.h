#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "framework/graphics/IControl.h"

namespace iplug::igraphics {

enum BoxButtons { kOK, kOKCancel, kYesNo };
enum BoxResult { kResultOK = 1, kResultCancel = 2, kResultYes = 6, kResultNo = 7 };
using BoxAnswer = std::function<void(int result)>;

// Boxes drawn in the editor's window (IGraphics::ShowMessageBox), as large on the screen at every
// scale. The first one takes the pointer and all keys, further ones wait until it is answered.
class MessageBox : public IControl {
 public:
  MessageBox();

  void Show(const std::string& text, const std::string& caption, BoxButtons buttons,
            BoxAnswer answer);
  void CloseAll();  // without an answer
  bool IsOpen() const { return !mWaiting.empty(); }
  const std::string& Text() const { return mWaiting.front().text; }
  BoxButtons Buttons() const { return mWaiting.front().buttons; }
  void Answer(int result);             // of the box that is shown
  void TakeKey(const IKeyPress& key);  // Enter: the first button, Esc: the last one

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnRescale() override;

 private:
  struct Box {
    std::string text, caption;
    BoxButtons buttons;
    BoxAnswer answer;
  };
  struct Button {
    const char* label;
    int result;
    IRECT rect;
  };

  void ShowFirst();
  float LayOut();                        // returns the panel's height
  int ButtonAt(float x, float y) const;  // -1: none

  std::deque<Box> mWaiting;
  // The box that is shown, in layout units.
  float mUnit = 1;  // of its sizes: it looks as large at every scale
  std::vector<std::string> mLines;
  std::vector<Button> mButtons;
  IRECT mPanel;
  int mHovered = -1, mPressed = -1;
};

}  // namespace iplug::igraphics
