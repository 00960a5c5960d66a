/*
 * Lays out a knob in one of three ways and draws it with its label, its value and the links of the
 * derived class. OnResize comes first: it derives mScale and mWidgetRECT from the rectangle, and
 * the drawing methods and Face take their measures from these two. Draw lets the base class paint,
 * then puts DrawLinks on top, all within visiblePart if that is set.
 */
#include "ui/kit/EditorKnob.h"

#include <algorithm>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

EditorKnob::EditorKnob(const IRECT& r, int param, const std::string& label, const IVStyle& style,
                       Layout layout)
    : IVKnobControl(r, param, label, style), mLayout(layout), mShadowOffset(style.shadowOffset) {
  mDblAsSingleClick = true;  // it judges by itself, for fingers too
}

void EditorKnob::OnResize() {
  const float width = mRECT.Width(), height = mRECT.Height(), x = mRECT.CentreX();
  // Reads mScale when called, so each layout has to set its scale before.
  const auto circle = [&](float diameter, float y) {
    const float half = diameter * mScale / 2;
    mWidgetRECT = {x - half, y - half, x + half, y + half};
  };
  mScale = 1;
  if (mLayout == kLabelled) {
    if (width > 0 && height > 0) mScale = std::min(width, height) / 128;
    circle(57.5f, mRECT.T + 78.75f * mScale);
  } else if (mLayout == kPedal) {
    // A card's knob area 196 high gives a scale of 2: a circle 96 wide with its centre 88 below
    // the top.
    if (height > 0) mScale = height / 98;
    circle(48, mRECT.T + 44 * mScale);
  } else {
    circle(std::min(width, height), mRECT.CentreY());
  }
  mTrackToHandle = 4 * mScale;
  mTrackSize = 2 * mScale;
  mPointerThickness = 2.5f * mScale;
  // Starts from the unscaled offset; scaling the style's own value would multiply it again at
  // every resize.
  mStyle.shadowOffset = mShadowOffset * mScale;
}

KnobFace EditorKnob::Face() const {
  return {.x = mWidgetRECT.CentreX(),
          .y = mWidgetRECT.CentreY(),
          .radius = mWidgetRECT.Width() / 2 - 5 * mScale,
          .scale = mScale,
          .fromAngle = mFromAngle,
          .toAngle = mToAngle,
          .value = float(GetValue())};
}

void EditorKnob::Draw(IGraphics& g) {
  if (!visiblePart.IsEmpty()) g.PathClipRegion(visiblePart);
  IVKnobControl::Draw(g);
  const KnobFace face = Face();
  // The radius is 5 * mScale less than half the widget, so on a tiny knob it can drop below zero.
  if (face.radius >= 1) DrawLinks(g, face);
  if (!visiblePart.IsEmpty()) g.PathClipRegion();
}

void EditorKnob::DrawLabel(IGraphics& g) {
  if (mLabelText.empty() || !mStyle.showLabel || mLayout == kPlain) return;
  // Labels in blocks grow by a further fifth once the scale is above 1.05. The gap above the knob
  // grows with them, the room at the sides does not.
  const float scale = mScale * (mLayout == kLabelled && mScale > 1.05f ? 1.2f : 1);
  const float aside = (mLayout == kLabelled ? 15 : 10) * mScale;
  IText text = mStyle.labelText;
  text.size *= scale;
  const float top = mWidgetRECT.T - 20 * scale;
  g.DrawText(text, mLabelText,
             {mWidgetRECT.L - aside, top, mWidgetRECT.R + aside, top + text.size});
}

void EditorKnob::DrawValue(IGraphics& g) {
  const IParam* param = GetParam();
  if (mLayout != kPedal || !mStyle.showValue || !param) return;
  const float x = mWidgetRECT.CentreX(), top = mWidgetRECT.B;
  // On a narrow card the box shrinks to the control's width, so it does not reach beyond it.
  const float half = std::min(47 * mScale, mRECT.Width() / 2);
  const IRECT box{x - half, top, x + half, top + 22 * mScale};
  g.FillRect(kValueBoxColour, box);
  g.DrawRect(kValueFrameColour, box);
  IText text = mStyle.valueText;
  text.size *= mScale;
  // GetValue is the normalized position; Plain turns it into the parameter's own unit before it is
  // formatted.
  g.DrawText(text, param->DisplayWithLabel(param->Plain(GetValue())), box);
}

}  // namespace zarvine
