#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

// What the controls of the oscillators' blocks have in common.

// Between top bar and bottom panel: what lies beneath those takes no pointer.
bool IsVisibleInScrollArea(const IControl& control, float y);

// The same for controls that may stand elsewhere: those whose parameter is in no block are always
// in reach.
bool IsReachable(const IControl& control, float y);

// The wheel scrolls the panel, whatever it turns over.
void ForwardMouseWheelToScroll(const IControl& control, float x, float y, const IMouseMod& mod,
                               float notches);

// Gives an oscillator's parameter the same value in all others; shared parameters stay alone.
void SetParamOnAllOscillators(const IControl& control, double normalised);

// Whether a change goes to all oscillators: Alt is held, or the ALT button latched.
bool IsForAllOscillators(const IControl& control, const IMouseMod& mod);

// Turns a switch over, in all oscillators if that was asked for.
void ToggleSwitch(IControl& control, const IMouseMod& mod);

// Black with the alpha by which the controls of an oscillator are darkened: it is off, out of
// focus, or another one is soloed.
IColor GetOscillatorDimAlpha(const Zarvine& plugin, int oscillator);

// The section of the panel that a parameter belongs to (see PanelChildren.h), -1 none.
int GetParamSectionId(int param);

// Base of a block's controls: class SoloButton : public BlockWidget<IControl>.
template <typename Base = IControl>
class BlockWidget : public Base {
 public:
  using Base::Base;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override {
    ForwardMouseWheelToScroll(*this, x, y, mod, notches);
  }
  bool IsHit(float x, float y) const override {
    return Base::IsHit(x, y) && IsVisibleInScrollArea(*this, y);
  }
};

}  // namespace zarvine
