#pragma once

#include "engine/OscillatorPart.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// Copies a part of its block, and pastes one of the same kind.
class CopyButton : public BlockWidget<IControl> {
 public:
  using enum OscillatorPart::Kind;
  CopyButton(const IRECT& r, int oscillator, OscillatorPart::Kind kind, int lfo = -1);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const OscillatorPart mPart;
};

}  // namespace zarvine
