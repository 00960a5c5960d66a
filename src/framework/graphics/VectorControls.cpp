/*
 * Paints knobs, switches and buttons from a shared style and turns presses into host gestures, new
 * states or actions. OnResize lays out the rectangles and has to come before a Draw, because
 * DrawAll paints into them. A knob holds mPressed from press to release and takes its arc and
 * pointer from GetValue(). A switch steps on at the press, while a button sets its value to 1 and
 * lets an animation put it back.
 */
#include "framework/graphics/VectorControls.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace iplug::igraphics {

namespace {

constexpr int kButtonLitMs = 100;
const IColor kPointer = IColor::Opaque(0, 0, 0);

}  // namespace

// ---- IVectorBase ----

void IVectorBase::MakeRects(const IRECT& r, bool valueBelow) {
  // Each strip takes its text size plus 2 units, and the widget keeps the rest: with 14-unit
  // texts, a height of 100 leaves it 16 to 84. A strip that isn't wanted stays absent and isn't
  // drawn.
  mLabelRECT = mValueRECT = {};
  mWidgetRECT = r;
  if (mStyle.showLabel && !mLabelText.empty()) {
    mLabelRECT = {r.L, r.T, r.R, r.T + mStyle.labelText.size + 2};
    mWidgetRECT.T = mLabelRECT.B;
  }
  if (mStyle.showValue && valueBelow) {
    mValueRECT = {r.L, r.B - mStyle.valueText.size - 2, r.R, r.B};
    mWidgetRECT.B = mValueRECT.T;
  }
}

void IVectorBase::DrawAll(IGraphics& g, const IRECT& r) {
  if (mStyle.background.A > 0) g.FillRect(mStyle.background, r);
  DrawLabel(g);
  DrawWidget(g);
  DrawValue(g);
}

void IVectorBase::DrawLabel(IGraphics& g) {
  if (!mLabelRECT.IsAbsent()) g.DrawText(mStyle.labelText, mLabelText, mLabelRECT);
}

IRECT IVectorBase::ButtonFace() const {
  // Room on the right and bottom lets the moved shadow end at the widget's edge: with a width of
  // 40 and an offset of 3, the face spans 0 to 37 and the shadow 3 to 40.
  const float shadow = mStyle.drawShadows ? mStyle.shadowOffset : 0;
  return {mWidgetRECT.L, mWidgetRECT.T, mWidgetRECT.R - shadow, mWidgetRECT.B - shadow};
}

void IVectorBase::DrawButton(IGraphics& g, bool pressed, bool hovered) const {
  const IRECT face = ButtonFace();
  const float radius = mStyle.roundness * face.Height() / 2;
  if (mStyle.drawShadows) {
    g.FillRoundRect(mStyle.shadow, face.Move(mStyle.shadowOffset, mStyle.shadowOffset), radius);
  }
  g.FillRoundRect(pressed ? mStyle.pressed : mStyle.foreground, face, radius);
  if (hovered) g.FillRoundRect(mStyle.highlight, face, radius);
  if (mStyle.drawFrame) {
    g.DrawRoundRect(mStyle.frame, face.Grow(-mStyle.frameWidth / 2), radius, mStyle.frameWidth);
  }
}

void IVectorBase::DrawOnButton(IGraphics& g, const IText& style, const std::string& text) const {
  g.DrawText(style, text, ButtonFace());
}

// ---- Knob ----

void IKnobControlBase::OnMouseDown(float x, float y, const IMouseMod&) {
  ClearPress();  // its release may have been swallowed by a box
  if (!GripRECT().Contains(x, y)) return;
  mPressed = true;
  if (GetParam()) GetDelegate()->BeginInformHostOfParamChangeFromUI(GetParamIdx());
  if (mHideCursor) GetUI()->HideMouseCursor(true, true);
  SetDirty(false);
}

void IKnobControlBase::OnMouseUp(float, float, const IMouseMod&) { ClearPress(); }
void IKnobControlBase::OnTouchCancelled(float, float, const IMouseMod&) { ClearPress(); }

void IKnobControlBase::ClearPress() {
  // Release, cancelled touch and the next press all come here. The first one ends the gesture and
  // the others find nothing to do, so each begin gets one end.
  if (!mPressed) return;
  mPressed = false;
  if (mHideCursor) GetUI()->HideMouseCursor(false);
  if (const IParam* param = GetParam()) {
    GetDelegate()->EndInformHostOfParamChangeFromUI(GetParamIdx());
    GetUI()->TakeParameter(GetParamIdx(), param->Normalized());  // the step that it rests on
  }
  SetDirty(false);
}

IVKnobControl::IVKnobControl(const IRECT& r, int param, const std::string& label,
                             const IVStyle& style)
    : IKnobControlBase(r, param), IVectorBase(label, style) {
  mHideCursor = style.hideCursor;
}

void IVKnobControl::OnResize() { MakeRects(mRECT, true); }

void IVKnobControl::DrawWidget(IGraphics& g) {
  const float x = mWidgetRECT.CentreX(), y = mWidgetRECT.CentreY();
  const float half = std::min(mWidgetRECT.Width(), mWidgetRECT.Height()) / 2;
  // The track's outer edge touches the widget's: in 60 by 50, half is 25, and the default sizes
  // give a track radius of 24 and a face of 20.
  const float track = half - mTrackSize / 2, face = track - mTrackToHandle;
  const float angle = mFromAngle + float(GetValue()) * (mToAngle - mFromAngle);

  g.DrawArc(mStyle.frame, x, y, track, mFromAngle, mToAngle, mTrackSize);
  // The anchor may lie inside the range, so the value can be on either side of it: with an anchor
  // of 0, a value of 0.25 draws from -67.5 to 0.
  g.DrawArc(mStyle.foreground, x, y, track, std::min(angle, mAnchorAngle),
            std::max(angle, mAnchorAngle), mTrackSize);
  if (face <= 0) return;
  if (mStyle.drawShadows) {
    g.FillCircle(mStyle.shadow, x + mStyle.shadowOffset, y + mStyle.shadowOffset, face);
  }
  g.FillCircle(IsPressed() ? mStyle.pressed : mStyle.foreground, x, y, face);
  if (mMouseIsOver) g.FillCircle(mStyle.highlight, x, y, face);
  if (mStyle.drawFrame) {
    g.DrawCircle(mStyle.frame, x, y, face - mStyle.frameWidth / 2, mStyle.frameWidth);
  }
  const float radians = angle * std::numbers::pi_v<float> / 180;
  // Angles run clockwise from the top and y points down, hence the minus: 90 degrees gives (face,
  // 0), to the right.
  const float dX = std::sin(radians) * face, dY = -std::cos(radians) * face;
  g.DrawLine(kPointer, x + dX * mInnerPointer, y + dY * mInnerPointer, x + dX * mOuterPointer,
             y + dY * mOuterPointer, mPointerThickness);
}

void IVKnobControl::DrawValue(IGraphics& g) {
  const IParam* param = GetParam();
  if (mValueRECT.IsAbsent() || !param) return;
  g.DrawText(mStyle.valueText, param->DisplayWithLabel(param->Plain(GetValue())), mValueRECT);
}

// ---- Switches ----

IVSwitchControl::IVSwitchControl(const IRECT& r, int param, const std::string& label,
                                 const IVStyle& style)
    : IControl(r, param), IVectorBase(label, style) {
  mDblAsSingleClick = true;
}

// No strip below: the value's text stands on the button.
void IVSwitchControl::OnResize() { MakeRects(mRECT, false); }

int IVSwitchControl::StateCount() const {
  const IParam* param = GetParam();
  // A range of 0 to 3 has four states. At least two are told, since OnMouseDown divides by the
  // count less one.
  return param ? std::max(int(std::lround(param->Max() - param->Min())) + 1, 2) : 2;
}

std::string IVSwitchControl::StateText() const {
  const IParam* param = GetParam();
  return param ? param->Display(param->Plain(GetValue())) : "";
}

void IVSwitchControl::OnMouseDown(float, float, const IMouseMod&) {
  const int last = StateCount() - 1;
  const int state = int(std::lround(GetValue() * last));
  mPressed = true;
  // States are spread evenly over 0 to 1: with four, 1/3 is state 1 and becomes 2/3, and state 3
  // goes back to 0.
  SetValue(state >= last ? 0 : double(state + 1) / last);
  SetDirty(true);
}

// Only the look changes, as the state was taken at the press. A cancelled touch therefore keeps
// it.
void IVSwitchControl::OnMouseUp(float, float, const IMouseMod&) {
  mPressed = false;
  SetDirty(false);
}

void IVSwitchControl::DrawWidget(IGraphics& g) { DrawButton(g, mPressed, mMouseIsOver); }

void IVSwitchControl::DrawValue(IGraphics& g) {
  if (mStyle.showValue) DrawOnButton(g, mStyle.valueText, StateText());
}

// Lit while it is on, not while it is held.
void IVToggleControl::DrawWidget(IGraphics& g) { DrawButton(g, IsOn(), mMouseIsOver); }

// ---- Buttons ----

IButtonControlBase::IButtonControlBase(const IRECT& r, ActionFunction action)
    : IControl(r, -1, std::move(action)) {
  mDblAsSingleClick = true;
}

void IButtonControlBase::OnMouseDown(float, float, const IMouseMod&) {
  SetValue(1);
  // Waits until the progress reaches 1, then clears the value, which is what IVButtonControl draws
  // as lit.
  StartAnimation(
      [](IControl* control) {
        if (control->AnimationProgress() < 1) return;
        control->SetValue(0);
        control->OnEndAnimation();
      },
      kButtonLitMs);
  SetDirty(true);
}

IVButtonControl::IVButtonControl(const IRECT& r, ActionFunction action, const std::string& label,
                                 const IVStyle& style)
    : IButtonControlBase(r, std::move(action)), IVectorBase(label, style) {}

void IVButtonControl::OnResize() { mWidgetRECT = mRECT; }

void IVButtonControl::DrawWidget(IGraphics& g) { DrawButton(g, GetValue() > 0.5, mMouseIsOver); }

void IVButtonControl::DrawValue(IGraphics& g) {
  // The label takes the value's place on the face, so showLabel decides here and showValue has no
  // effect.
  if (mStyle.showLabel) DrawOnButton(g, mStyle.labelText, mLabelText);
}

}  // namespace iplug::igraphics
