/*
 * Works out where the parts of the sample editor lie. The constructor divides the window and
 * decides whether there is room for the row of curves. PlaceMarkers must follow once the view has
 * been given the wave's rectangle, since it turns places in the sample into pixels through that
 * view.
 */
#include "ui/overlays/SampleEditorLayout.h"

#include <cmath>

#include "dsp/Slots.h"

namespace zarvine {

float FadeCurveValue(FadeCurve curve, float t) {
  t = std::min(t, 1.0f);
  switch (curve) {
    case FadeCurve::kExp:
      return t * t;
    case FadeCurve::kLog:
      return 1 - (1 - t) * (1 - t);
    case FadeCurve::kS:
      return t * t * (3 - 2 * t);
    default:
      return t;
  }
}

// In a wave 200 high, 0 lies 40 above the bottom and 1 lies 120 above it. In a low wave both
// shrink, so that the top position keeps 8 pixels from the upper edge.
float SampleEditorLayout::FaderY(double share) const {
  const float base = std::min(40.0f, 0.3f * wave.Height());
  const float way = std::min(80.0f, wave.Height() - base - 8);
  return wave.B - base - way * float(share);
}

SampleEditorLayout::SampleEditorLayout(const IRECT& bounds, const SampleMarks& marks)
    : frame(bounds) {
  const float left = bounds.L + frame.side, right = bounds.R - frame.side;
  const float bottom = bounds.B - frame.edge;
  done = {right - std::clamp(0.1f * bounds.Width(), 60.0f, 75.0f), bottom - 24, right, bottom};
  resample = {left, done.T, std::min(done.L - 8, left + 138), bottom};
  wave = {left, bounds.T + frame.header + 8, right, bottom - 64};
  const float rowHeight = 6 + std::clamp(0.13f * bounds.Height(), 48.0f, 60.0f);
  // The wave has precedence: the row is left out, and curveRow stays empty, if fewer than
  // kLowestWave pixels would remain.
  if (!marks.Loops() || wave.Height() - rowHeight < kLowestWave) return;
  wave.B -= rowHeight;
  curveRow = {left, wave.B + 39, right, bottom - 28};
}

IRECT SampleEditorLayout::CurveCell(bool fadeOut, int curve) const {
  if (curveRow.IsEmpty()) return {};
  const float half = curveRow.Width() / 2, pad = std::clamp(0.035f * half, 6.0f, 12.0f);
  const float inner = half - 2 * pad, width = std::clamp(inner / 4.6f, 26.0f, 44.0f);
  const float height = std::clamp(curveRow.Height() - 20, 20.0f, 32.0f);
  // Spreads what is left over as three gaps: for 220 pixels and cells of 44, the step is 58.7, and
  // the fourth cell ends exactly at 220.
  const float step = (inner - 4 * width) / 3 + width;
  const float left = curveRow.L + (fadeOut ? half : 0) + pad + float(curve) * step;
  const float top = curveRow.T + 4 + (curveRow.Height() - height) / 2;
  return {left, top, left + width, top + height};
}

void SampleEditorLayout::PlaceMarkers(const SampleMarks& marks, const WaveEditorView& view) {
  constexpr float kStep = 1.1f * kMarker;
  const auto isNear = [](float a, float b) { return std::abs(a - b) < 1.15f * kMarker; };
  const auto below = [&](float a, float b) { return isNear(a, b) ? kStep : 0.0f; };
  start = view.ToX(marks.PlaceOf(kSlotPhase));
  loopStart = view.ToX(marks.PlaceOf(kSlotLoopStart));
  loopEnd = view.ToX(marks.PlaceOf(kSlotLoopEnd));
  loopEndDrop = below(loopEnd, start);
  // Steps add up: with all three markers at one place, start hangs at 0, loop end at 17.6 and loop
  // start at 35.2.
  loopStartDrop = below(loopStart, start) + below(loopStart, loopEnd);

  const float middle = (loopStart + loopEnd) / 2;
  float drop = 0;
  if (isNear(middle, loopStart)) drop = loopStartDrop;
  if (isNear(middle, loopEnd)) drop = std::max(drop, loopEndDrop);
  // The handle goes below the flags that hang down near it.
  const float y = wave.B + 10 + (drop > 0 ? drop + 2 : 0);
  shiftHandle = {middle - 9, y - 9, middle + 9, y + 9};
}

}  // namespace zarvine
