#pragma once

#include <array>

#include "dsp/Slots.h"
#include "ui/kit/Toolkit.h"
#include "ui/kit/WheelSteps.h"
#include "ui/modulation/LinkTarget.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

class ModulatorGainFader;

// How an oscillator is combined with those that are sent to it. Its menu lets each mode be heard
// while the pointer rests on it; opened with Alt, in all oscillators.
class BlendModeButton : public IControl,
                        public LinkTarget,
                        public IdleListener,
                        public PreviewingMenu {
 public:
  BlendModeButton(const IRECT& r, int param);

  ModulatorGainFader* gainFader = nullptr;
  int LinkedParam() const override { return GetParamIdx(); }

  void OnAttached() override;
  void OnIdleTick() override;
  void OnStateLoaded() override { RememberModes(); }
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnPopupMenuHover(IPopupMenu* menu) override;
  void OnPopupMenuHoverEnd() override;
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  struct Mode {
    double blend = 0, spectral = 0;  // plain values
  };
  Mode ModeOf(int oscillator) const;
  void SetMode(int oscillator, const Mode& mode);
  void Choose(int tag);  // of an entry
  void RememberModes();
  void RestoreModes();
  double ModulatedBlend() const;
  std::string ShortName(double blend) const;

  const int mOscillator;
  IPopupMenu mMenu;
  bool mForAll = false;                        // the menu changes all oscillators
  std::array<Mode, kOscillators> mSavedModes;  // when it opened
  double mShownBlend = 0;
  WheelSteps mWheel;
};

}  // namespace zarvine
