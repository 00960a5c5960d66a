#include "ui/oscillator/LoopRegionControl.h"

#include <algorithm>

#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/Editor.h"

namespace zarvine {

LoopRegionControl::LoopRegionControl(const IRECT& display, int param)
    : WaveformMarkerControl(display, param, {150, 255, 180, 50}) {}

void LoopRegionControl::OnAttached() {
  WaveformMarkerControl::OnAttached();
  EditorOf(*this).idleListeners.push_back(this);
}

LoopRegionControl::Range LoopRegionControl::Heard() const {
  const ZarvineDSP& engine = PluginOf(*this).engines[size_t(GetParamIdx() / kBlockSlots)];
  return {engine.loopStart, engine.loopEnd};
}

void LoopRegionControl::OnIdleTick() {
  if (!mHide && IsShown() && Heard() != mShown) SetDirty(false);
}

IRECT LoopRegionControl::Handle() const {
  const auto inside = [&](int slot) { return std::clamp(XOf(slot), mRECT.L, mRECT.R); };
  const float s = Scale(), x = (inside(kSlotLoopStart) + inside(kSlotLoopEnd)) / 2;
  const bool crowded = AreNear(x, XOf(kSlotLoopStart)) || AreNear(x, XOf(kSlotLoopEnd));
  const float drop = crowded ? 2 * s + std::max(DropOf(kSlotLoopStart), DropOf(kSlotLoopEnd)) : 0;
  const float y = DisplayBottom() + 10 * s + drop;
  return IRECT{x, y, x, y}.Grow(9 * s);
}

bool LoopRegionControl::IsHit(float x, float y) const {
  return !mHide && IsShown() && IsVisibleInScrollArea(*this, y) &&
         Handle().Grow(2 * Scale()).Contains(x, y);
}

void LoopRegionControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  WaveformMarkerControl::OnMouseDown(x, y, mod);
  mWantedStart = Marks().Value(kSlotLoopStart) + Marks().Value(kSlotLoopShift);
}

// The ends may move by themselves, to zero crossings, so the hand is followed apart from them.
void LoopRegionControl::OnMouseDrag(float, float, float dX, float, const IMouseMod& mod) {
  if (!mDragging || dX == 0) return;
  const SampleMarks marks = Marks();
  const double start = marks.Value(kSlotLoopStart), end = marks.Value(kSlotLoopEnd);
  const double length = std::max(end - start, 0.0);
  // A shift of 1 is the whole sample and half of the parameter's range.
  mWantedStart = std::clamp(mWantedStart + 2 * Travel(dX, mod), 0.0, std::max(1 - length, 0.0));
  SetValueFromUserInput(GetParam()->Normalize(mWantedStart - start));
}

void LoopRegionControl::Draw(IGraphics& g) {
  if (!IsShown()) return;
  const float s = Scale();
  const auto x = [&](double place) {
    return mRECT.L + mRECT.Width() * float(std::clamp(place, 0.0, 1.0));
  };
  mShown = Heard();
  auto [from, to] = mShown;
  if (Marks().IsReversed()) {
    from = 1 - from;
    to = 1 - to;
  }
  const IRECT band{x(std::min(from, to)), mRECT.T, x(std::max(from, to)), DisplayBottom()};
  g.FillRect(mColour.WithAlpha(40), band);
  g.DrawRect(mColour.WithAlpha(100), band, std::max(s, 1.0f));

  const IRECT handle = Handle();
  const float y = handle.T + 4 * s;  // over the captions of the knobs below
  g.DrawLine(mColour, XOf(kSlotLoopStart), y, XOf(kSlotLoopEnd), y, std::max(1.5f * s, 1.5f));
  g.FillRect(IsLit() ? kWhite : mColour, handle);
  g.DrawRect(kBlack, handle);
}

}  // namespace zarvine
