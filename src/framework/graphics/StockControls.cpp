/*
 * Draws simple controls within mRECT; the caption asks its parameter for the text at each draw and
 * keeps no copy of it.
 */
#include "framework/graphics/StockControls.h"

namespace iplug::igraphics {

void IPanelControl::Draw(IGraphics& g) {
  g.FillRect(mColour, mRECT);
  if (mFrame) g.DrawRect(IColor::Opaque(0, 0, 0), mRECT.Grow(-0.5f));
}

void ITextControl::Draw(IGraphics& g) {
  if (mBackground.A > 0) g.FillRect(mBackground, mRECT);
  g.DrawText(mStyle, mText, mRECT);
}

void ICaptionControl::Draw(IGraphics& g) {
  if (mBackground.A > 0) g.FillRect(mBackground, mRECT);
  // The entry that covers this control shows the text while it is open.
  if (!IsBeingEdited()) g.DrawText(mStyle, Text(), mRECT);
  DrawTriangle(g);
}

std::string ICaptionControl::Text() const {
  const IParam* param = GetParam();
  if (!param) return "";
  const double plain = param->Plain(GetValue());
  return mShowLabel ? param->DisplayWithLabel(plain) : param->Display(plain);
}

bool ICaptionControl::IsBeingEdited() const { return GetUI() && GetUI()->TextEntryOwner() == this; }

void ICaptionControl::DrawTriangle(IGraphics& g) const {
  const IColor& colour = mMouseIsOver ? mTriangleHovered : mTriangle;
  // mTriangle alone switches the triangle off, even when the hovered colour is set.
  if (mTriangle.A == 0) return;
  const float size = mRECT.Height() * 0.3f;
  // A height of 20 gives size 6 and a centre 9 left of the right edge.
  const float x = mRECT.R - size * 1.5f, y = mRECT.CentreY();
  g.FillTriangle(colour, x - size / 2, y - size / 3, x + size / 2, y - size / 3, x, y + size / 2);
}

}  // namespace iplug::igraphics
