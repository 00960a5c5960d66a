#pragma once

#include "ui/modulation/SourceHandle.h"

namespace zarvine {

// The L beside a macro's knob, from which the macro is linked.
class MacroLinkButton : public SourceHandle {
 public:
  MacroLinkButton(const IRECT& r, int macro);

  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
