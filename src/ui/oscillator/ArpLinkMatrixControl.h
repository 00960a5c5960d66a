#pragma once

#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// A cell for each oscillator: those that are lit play the steps of this one.
class ArpLinkMatrixControl : public BlockWidget<IControl> {
 public:
  ArpLinkMatrixControl(const IRECT& r, int oscillator);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void Draw(IGraphics& g) override;

 private:
  IRECT CellOf(int oscillator) const;
  int CellAt(float x, float y) const;  // -1 none, or this one follows another
  int LeaderOf(int oscillator) const;  // itself unless it follows another
  float Scale() const { return mRECT.Height() / mHeight; }

  const int mOscillator;
  const float mHeight;  // as it was laid out, for the zoom
  int mHovered = -1;
};

}  // namespace zarvine
