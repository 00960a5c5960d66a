#pragma once

#include "engine/BlockPart.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// Copies a part of its block, and pastes one of the same kind.
class CopyButton : public BlockWidget<IControl> {
 public:
  using enum BlockPart::Kind;
  CopyButton(const IRECT& r, int oscillator, BlockPart::Kind kind, int lfo = -1);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const BlockPart mPart;
};

}  // namespace zarvine
