#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

// Beside the keyboard: moves it by an octave, or shows an octave more or less.
class BottomKeyboardOctaveButton : public IControl {
 public:
  enum Kind { kShift, kCount };
  BottomKeyboardOctaveButton(const IRECT& r, Zarvine& plugin, int direction, Kind kind);

  bool IsActionAvailable() const;

  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsKeyboardControl() const override { return true; }

 private:
  void Shift();
  void ChangeCount();
  void ShowKeys(int low, int high);

  Zarvine& mPlugin;
  const int mDirection;  // -1 or 1
  const Kind mKind;
  bool mPressed = false;
};

}  // namespace zarvine
