#pragma once

#include "ui/kit/TapTempo.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// Tempo and time signature of the arrangement: taps set the tempo, a long press or the right button
// opens a menu to type either.
class TempoCombinedControl : public IControl {
 public:
  explicit TempoCombinedControl(const IRECT& r);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnTouchCancelled(float, float, const IMouseMod&) override { mPressed = false; }
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  void OnTextEntryCompletion(const std::string& text) override;
  void Draw(IGraphics& g) override;

 private:
  void ShowMenu();
  void Tap();
  void Pulse();

  IPopupMenu mMenu;
  TapTempo mTaps;
  int64_t mPressTime = 0;
  bool mPressed = false, mEditsSignature = false;
  float mPulse = 0;  // 1 with a tap, then down to 0
};

}  // namespace zarvine
