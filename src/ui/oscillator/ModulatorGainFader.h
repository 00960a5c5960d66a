#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ModulatorGainFader : public IControl {
 public:
  enum Kind { kDfm, kAfm, kAm, kBlend };
  ModulatorGainFader(const IRECT& r, int param, int switchParam, int kind);

  void ClosePopup() {}
  // While a link is dragged, the fader opens for it beside its switch.
  void FollowLinkDrag(float /*x*/, float /*y*/) {}
  void EndLinkDrag() {}

  IControl* anchor = nullptr;  // the switch beside which it opens

  void OnAttached() override;
  void Draw(IGraphics& g) override;

 private:
  const int mSwitchParam;
  const int mKind;
};

}  // namespace zarvine
