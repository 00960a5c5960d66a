#include "ui/oscillator/LoopFadeFader.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/KnobDrag.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kGearing = 4.5f;
constexpr int kCurves = 4;

// The marker it rides on, and the parameter of its curve, -1 none.
struct Companion {
  int fader, marker, curve;
};
constexpr Companion kCompanions[] = {{kSlotSampleFadeIn, kSlotLoopStart, kSlotFadeInCurve},
                                     {kSlotSampleFadeOut, kSlotLoopEnd, kSlotFadeOutCurve},
                                     {kSlotStartRandom, kSlotPhase, -1}};

const Companion& CompanionOf(int param) {
  return *std::find_if(std::begin(kCompanions), std::end(kCompanions) - 1,
                       [=](const Companion& row) { return row.fader == param % kBlockSlots; });
}

}  // namespace

LoopFadeFader::LoopFadeFader(const IRECT& display, int param, const IColor& colour)
    : BlockWidget(display, param), mColour(colour), mFullWidth(std::max(display.Width(), 1.0f)) {}

int LoopFadeFader::Oscillator() const { return GetParamIdx() / kBlockSlots; }
SampleMarks LoopFadeFader::Marks() const { return {PluginOf(*this), Oscillator()}; }
bool LoopFadeFader::IsShown() const {
  if (EditorOf(*this).envelopePreviews.IsShown(Oscillator())) return false;
  return CompanionOf(GetParamIdx()).marker == kSlotPhase ? Marks().PlaysSample() : Marks().Loops();
}

float LoopFadeFader::Scale() const { return std::max(mRECT.Width() / mFullWidth, 0.1f); }
float LoopFadeFader::X() const {
  const double place = Marks().PlaceOf(CompanionOf(GetParamIdx()).marker);
  return mRECT.L + mRECT.Width() * float(std::clamp(place, 0.0, 1.0));
}
float LoopFadeFader::Bottom() const { return mRECT.B - 22 * Scale(); }
float LoopFadeFader::Top() const { return mRECT.T + (Scale() > 1.05f ? 34 : 28) * Scale(); }
float LoopFadeFader::KnobY() const {
  return Bottom() - (Bottom() - Top()) * float(std::clamp(GetValue(), 0.0, 1.0));
}

bool LoopFadeFader::IsHit(float x, float y) const {
  return !mHide && IsShown() && IsVisibleInScrollArea(*this, y) &&
         std::fabs(x - X()) <= 9.6f * Scale() && std::fabs(y - KnobY()) <= 7.5f * Scale();
}

void LoopFadeFader::OnMouseDown(float, float, const IMouseMod&) {
  EndDrag();
  mDragging = true;
  mDragValue = GetValue();
  PluginOf(*this).BeginInformHostOfParamChangeFromUI(GetParamIdx());
  SetDirty(false);
}

void LoopFadeFader::OnMouseDrag(float, float, float, float dY, const IMouseMod& mod) {
  if (!mDragging || dY == 0) return;
  const float way = std::max(Bottom() - Top(), 1.0f) * kGearing * (mod.S ? kFineGearing : 1);
  mDragValue = std::clamp(mDragValue - double(dY / way), 0.0, 1.0);
  SetValueFromUserInput(mDragValue);
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

void LoopFadeFader::EndDrag() {
  if (!std::exchange(mDragging, false)) return;
  PluginOf(*this).EndInformHostOfParamChangeFromUI(GetParamIdx());
  SetDirty(false);
}

void LoopFadeFader::OnMouseUp(float, float, const IMouseMod&) { EndDrag(); }
void LoopFadeFader::OnTouchCancelled(float, float, const IMouseMod&) { EndDrag(); }

void LoopFadeFader::OnMouseDblClick(float, float, const IMouseMod&) {
  const int slot = CompanionOf(GetParamIdx()).curve;
  if (slot < 0) return;
  const int curve = ParamIndex::Block(Oscillator(), slot);
  Zarvine& plugin = PluginOf(*this);
  const int next = (int(plugin.ParamValue(curve)) + 1) % kCurves;
  plugin.SendParameterValueFromUI(curve, plugin.GetParam(curve)->Normalize(next));
  SetDirty(false);
}

void LoopFadeFader::Draw(IGraphics& g) {
  if (!IsShown()) return;
  const float s = Scale(), x = X(), y = KnobY();
  g.DrawLine(mColour.WithAlpha(89), x, Bottom(), x, y, std::max(1.5f * s, 1.5f));
  const IRECT knob{x - 6 * s, y - 2.5f * s, x + 6 * s, y + 2.5f * s};
  g.FillRoundRect(kBlack.WithAlpha(120), knob.Move(s, s), 1.5f * s);
  g.FillRoundRect(mDragging || mMouseIsOver ? kWhite : mColour, knob, 1.5f * s);
  g.DrawRoundRect(kBlack, knob, 1.5f * s, std::max(0.8f * s, 0.8f));
}

}  // namespace zarvine
