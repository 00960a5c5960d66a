#pragma once

#include "ui/kit/WaveEditorView.h"
#include "ui/oscillator/SampleMarks.h"
#include "ui/overlays/OverlayFrame.h"

namespace zarvine {

// What the height of a fade means along its length: a share of time to a share of the level.
enum class FadeCurve { kLin, kExp, kLog, kS };
float FadeCurveValue(FadeCurve curve, float t);

// Where everything of the sample editor lies. Places in the sample are 0..1 from the left edge of
// the wave, which shows a reversed sample backwards.
struct SampleEditorLayout {
  enum HeaderButton { kResetView, kZoomIn, kZoomOut, kLoop, kPingPong, kReverse, kSnap, kExport };
  static constexpr int kHeaderButtons = 8;
  static constexpr float kMarker = 16;  // height of a marker's flag
  static constexpr float kLowestWave = 60;

  SampleEditorLayout(const IRECT& bounds, const SampleMarks& marks);
  // `view` shows the sample, and its plot is the wave's rectangle.
  void PlaceMarkers(const SampleMarks& marks, const WaveEditorView& view);

  OverlayFrame frame;
  IRECT wave, done, resample;
  IRECT curveRow;  // absent while the sample doesn't loop
  IRECT CurveCell(bool fadeOut, int curve) const;

  // Across the window, and how far the flags hang below the wave so that none covers another.
  float start = 0, loopStart = 0, loopEnd = 0;
  float loopStartDrop = 0, loopEndDrop = 0;
  // The small faders that stand on the markers: the middle of their knobs.
  float FaderY(double share) const;
  IRECT shiftHandle;

  bool IsInSight(float x) const { return x >= wave.L && x <= wave.R; }
  IRECT Flag(float x, float drop) const {
    return {x - 10, wave.B + drop - kMarker, x + 10, wave.B + drop};
  }
};

}  // namespace zarvine
