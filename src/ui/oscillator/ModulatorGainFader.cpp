#include "ui/oscillator/ModulatorGainFader.h"

#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/LinkRings.h"
#include "ui/kit/SourceColours.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// The card at scale 1.
constexpr float kWidth = 52, kHeight = 106, kGap = 3, kSlide = 8;
constexpr float kStep = 0.35f;  // of the way that is left, with a tick
constexpr float kRightBar = 16;
constexpr double kWay = 0.0022, kFineWay = 0.0006;  // per layout unit of the hand

const IColor kColours[] = {
    {255, 0, 220, 255}, {255, 255, 180, 50}, {255, 230, 80, 180}, {255, 78, 190, 118}};

}  // namespace

ModulatorGainFader::ModulatorGainFader(int param, int switchParam, Kind kind)
    : IKnobControlBase(IRECT{}, param), mSwitchParam(switchParam), mKind(kind) {
  mDblClickMs = 300;
}

void ModulatorGainFader::OnAttached() {
  EditorOf(*this).gainFaders.push_back(this);
  EditorOf(*this).idleListeners.push_back(this);
}

// ---- Opening ----

void ModulatorGainFader::SetReason(Reason reason, bool on) {
  const unsigned before = mReasons;
  mReasons = on ? before | reason : before & ~reason;
  if (!(mReasons & kPointer)) mClosed = false;
  if (mAlpha == 0 && Goal() > 0) PlaceBelowAnchor();
}

double ModulatorGainFader::Modulation() const {
  const int param = GetParamIdx();
  const ZarvineDSP& engine = PluginOf(*this).engines[size_t(param / kBlockSlots)];
  return engine.ComputeModulatedParam(param % kBlockSlots);
}

void ModulatorGainFader::ClosePopup() {
  ClearPress();
  if (mReasons == 0 && mAlpha == 0) return;
  mClosed = mReasons & kPointer;
  mReasons = 0;
  mAlpha = 0;
  SetDirty(false);
}

void ModulatorGainFader::FollowLinkDrag(float x, float y) {
  constexpr float kReach = 8;
  IRECT near = Card().Grow(kReach * Scale());
  near.T = std::max(near.T, anchor->mRECT.B);
  const bool over = !anchor->IsHidden() && (anchor->mRECT.Grow(kReach).Contains(x, y) ||
                                            (IsOpen() && near.Contains(x, y)));
  if (over == ((mReasons & kUnderLink) != 0)) return;
  if (over) mClosed = false;
  SetReason(kUnderLink, over);
}

void ModulatorGainFader::OnIdleTick() {
  const float goal = Goal();
  if (mAlpha == goal) {
    if (goal > 0 && std::abs(Modulation() - mShownModulation) > 0.001) SetDirty(false);
    return;
  }
  PlaceBelowAnchor();
  mAlpha += (goal - mAlpha) * kStep;
  if (std::fabs(goal - mAlpha) < 0.01f) mAlpha = goal;
  SetDirty(false);
}

// ---- Place ----

float ModulatorGainFader::Scale() const { return std::max(mRECT.Height() / kHeight, 1.0f); }

void ModulatorGainFader::PlaceBelowAnchor() {
  const IRECT& r = anchor->mRECT;
  const bool blend = mKind == kBlend;
  const float s = std::max(r.Height() / (blend ? 21 : 26), 1.0f);
  const float top = r.B + s * (blend ? kGap + 5 : kGap), half = kWidth / 2 * s;
  SetTargetAndDrawRECTs({r.CentreX() - half, top, r.CentreX() + half, top + kHeight * s});
}

IRECT ModulatorGainFader::Card() const { return mRECT.Move(0, -kSlide * Scale() * (1 - mAlpha)); }

IRECT ModulatorGainFader::Bar() const {
  const IRECT card = Card();
  const float x = card.CentreX(), s = Scale();
  return {x - 3 * s, card.T + 20 * s, x + 3 * s, card.B - 22 * s};
}

IRECT ModulatorGainFader::GripRECT() const {
  const IRECT card = Card();
  return {card.L, card.T + 18 * Scale(), card.R, card.B - 19 * Scale()};
}

IRECT ModulatorGainFader::Cross() const {
  const IRECT card = Card();
  const float x = card.CentreX(), y = card.B - 10.5f * Scale();
  return IRECT{x, y, x, y}.Grow(11 * Scale(), 8.5f * Scale());
}

float ModulatorGainFader::HeightOf(double value) const {
  const IRECT bar = Bar();
  return bar.B - float(std::clamp(value, 0.0, 1.0)) * bar.Height();
}

bool ModulatorGainFader::IsHit(float x, float y) const {
  if (mHide || !IsOpen() || !IsVisibleInScrollArea(*this, y)) return false;
  if (x > float(GetUI()->Width()) - kRightBar || anchor->mRECT.Contains(x, y)) return false;
  IRECT card = Card().Grow(2 * Scale(), 0);
  card.T = std::min(card.T, anchor->mRECT.B);  // the gap on the way to it belongs to it
  return card.Contains(x, y);
}

// ---- Pointer ----

void ModulatorGainFader::Change(double value, const IMouseMod& mod) {
  SetValueFromUserInput(std::clamp(value, 0.0, 1.0));
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

void ModulatorGainFader::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (TakeLinkPress(*this, GetParamIdx(), x, y)) return;
  if (Cross().Grow(4 * Scale()).Contains(x, y)) {
    PluginOf(*this).SendParameterValueFromUI(mSwitchParam, 0);
    return ClosePopup();
  }
  if (!GripRECT().Contains(x, y)) return;
  IKnobControlBase::OnMouseDown(x, y, mod);
  SetReason(kDragged, true);
  const IRECT bar = Bar();
  const bool onThumb = std::fabs(x - bar.CentreX()) <= 14 * Scale() &&
                       std::fabs(y - HeightOf(GetValue())) <= 8 * Scale();
  Change(onThumb ? GetValue() : double((bar.B - y) / bar.Height()), mod);
}

void ModulatorGainFader::OnMouseDrag(float, float, float, float dY, const IMouseMod& mod) {
  if (!IsPressed()) return;
  const double way = mod.S || mod.C ? kFineWay : kWay;
  Change(GetValue() - double(dY / Scale()) * way, mod);
}

void ModulatorGainFader::OnMouseUp(float x, float y, const IMouseMod& mod) {
  IKnobControlBase::OnMouseUp(x, y, mod);
  SetReason(kDragged, false);
}

void ModulatorGainFader::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  OnMouseUp(x, y, mod);
}

void ModulatorGainFader::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  if (GripRECT().Contains(x, y)) Change(GetParam()->DefaultNormalized(), mod);
}

void ModulatorGainFader::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  if (mod.sideways) return ForwardMouseWheelToScroll(*this, x, y, mod, notches);
  Change(GetValue() + double(notches) * (mod.S ? 0.005 : 0.02), mod);
}

void ModulatorGainFader::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IKnobControlBase::OnMouseOver(x, y, mod);
  SetReason(kOverCard, true);
  HoverLinkTarget(*this, GetParamIdx(), true);
  if (std::exchange(mCrossHovered, Cross().Contains(x, y)) != mCrossHovered) SetDirty(false);
}

void ModulatorGainFader::OnMouseOut() {
  IKnobControlBase::OnMouseOut();
  SetReason(kOverCard, false);
  HoverLinkTarget(*this, GetParamIdx(), false);
  mCrossHovered = false;
}

// ---- Drawing ----

void ModulatorGainFader::Draw(IGraphics& g) {
  if (mAlpha <= 0.005f) return;
  const float s = Scale(), alpha = mAlpha;
  const IRECT card = Card(), bar = Bar();
  const IColor& colour = kColours[mKind];
  const int param = GetParamIdx();
  g.FillRoundRect({245, 18, 25, 45}, card, 6 * s, alpha);
  g.DrawRoundRect({80, 255, 255, 255}, card, 6 * s, s, alpha);
  const LinkModeState& mode = EditorOf(*this).linkMode;
  if (mode.IsLinking() && mode.hoveredTarget == param) {
    g.DrawRoundRect(ModSourceColour(mode.source), card.Grow(1.5f * s), 7 * s, 2 * s, alpha);
  }

  const IText text = Bold(12 * s, {225, 220, 220, 230});
  const int percent = int(std::lround(GetParam()->Plain(GetValue())));
  g.DrawText(text, std::to_string(percent) + "%", {card.L, card.T + 3 * s, card.R, card.T + 18 * s},
             alpha);

  g.FillRoundRect({255, 10, 14, 24}, bar, 3 * s, alpha);
  g.DrawRoundRect({50, 255, 255, 255}, bar, 3 * s, 0.5f * s, alpha);
  const float x = bar.CentreX(), level = HeightOf(GetValue());
  mShownModulation = Modulation();
  if (std::abs(mShownModulation) > 0.001) {
    const float moved = HeightOf(GetValue() + mShownModulation);
    g.FillRoundRect(
        colour.WithAlpha(130),
        {bar.L - 1.5f * s, std::min(level, moved), bar.R + 1.5f * s, std::max(level, moved)}, 2 * s,
        alpha);
  }
  if (bar.B - level > 0.5f) {
    g.FillRoundRect(colour.WithAlpha(190), {bar.L, level, bar.R, bar.B}, 2.5f * s, alpha);
  }
  const IRECT thumb = IRECT{x, level, x, level}.Grow(12 * s, 3.5f * s);
  g.FillRoundRect({245, 225, 230, 240}, thumb, 3 * s, alpha);
  g.DrawRoundRect(colour, thumb, 3 * s, s, alpha);
  g.DrawLine({160, 40, 50, 70}, x - 3 * s, level, x + 3 * s, level, s, alpha);
  DrawRemoveCross(g, x, card.B - 10.5f * s, s, alpha, mCrossHovered);
}

}  // namespace zarvine
