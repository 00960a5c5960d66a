#pragma once

#include "ui/kit/ValueCaption.h"

namespace zarvine {

// The value below a knob of the scrolled panel or the bars around it.
class ForwardingCaptionControl : public ValueCaption {
 public:
  using ValueCaption::ValueCaption;

  bool IsHit(float x, float y) const override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;

 private:
  void ShowMenu(IPopupMenu& menu) override;
};

}  // namespace zarvine
