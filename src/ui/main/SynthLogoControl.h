/*
 * Declares a control that adds only its drawing to IControl.
 */
#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class SynthLogoControl : public IControl {
 public:
  explicit SynthLogoControl(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
