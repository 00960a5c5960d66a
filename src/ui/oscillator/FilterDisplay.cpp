#include "ui/oscillator/FilterDisplay.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "dsp/MultiModeFilter.h"
#include "plugin/Zarvine.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

const IColor kColour = IColor::Opaque(80, 220, 240);
constexpr double kBottom = -72;  // dB

// Whether the filter gets an unbent sine and nothing else: no other oscillator and no sidechain
// reaches this one.
bool IsPlainSine(const Zarvine& plugin, int oscillator) {
  const auto value = [&](int o, int slot) { return plugin.ParamValue(ParamIndex::Block(o, slot)); };
  if (int(value(oscillator, kSlotWaveform)) != kWaveSine) return false;
  if (std::fabs(value(oscillator, kSlotPulseWidth) - 50) >= 1e-6) return false;
  if (value(oscillator, kSlotSidechainFm) >= 0.5 || value(oscillator, kSlotSidechainAm) >= 0.5) {
    return false;
  }
  for (int o = 0; o < kOscillators; ++o) {
    const bool sends = o != oscillator && value(o, kSlotOscOn) >= 0.5 &&
                       (int(value(o, kSlotSendTo)) >> oscillator & 1) != 0;
    if (!sends) continue;
    if (value(o, kSlotDfm) >= 0.5 || value(o, kSlotAfm) >= 0.5 || value(o, kSlotAm) >= 0.5 ||
        value(o, kSlotBlend) > 0) {
      return false;
    }
  }
  return true;
}

}  // namespace

FilterSettings GetFilterSettings(const Zarvine& plugin, int oscillator) {
  const auto value = [&](int slot) {
    return plugin.ParamValue(ParamIndex::Block(oscillator, slot));
  };
  const double rate = plugin.GetSampleRate();
  FilterSettings settings{.type = std::clamp(int(value(kSlotFilterType)), 0, 3),
                          .style = std::clamp(int(value(kSlotFilterStyle)), 0, 3),
                          .oversampling = plugin.GetFilterOversamplingFactor(),
                          .cutoff = value(kSlotCutoff),
                          .resonance = value(kSlotResonance) / 100,
                          .sampleRate = std::isfinite(rate) && rate >= 100 ? rate : 44100};
  settings.plainSine = settings.style == kFilterNinetyDegrees && IsPlainSine(plugin, oscillator);
  return settings;
}

void FilterDisplay::Draw(IGraphics& g, const IRECT& r, const FilterSettings& settings) {
  if (mCurve.empty() || !(settings == mSettings)) {
    mSettings = settings;
    mCurve = ComputeFilterCurve(settings);
  }
  constexpr const char* kTypes[] = {"Off", "LP", "BP", "HP"};
  constexpr const char* kStyles[] = {"LDDR", "Diode", "StVar", "90DEG"};
  const float s = DisplayScale(r);
  g.PathClipRegion(r);
  g.FillRect(IColor::Opaque(12, 12, 18), r);
  g.DrawRect(IColor::Opaque(60, 60, 80), r);
  g.DrawText(Bold(std::clamp(r.Width() / 16, 8 * s, 11 * s), kColour, Align::Left),
             std::string("VCF ") + kTypes[settings.type] + " / " + kStyles[settings.style],
             {r.L + 6 * s, r.T, r.R - 6 * s, r.T + 15 * s});

  const IRECT plot{r.L + 7 * s, r.T + 18 * s, r.R - 7 * s, r.B - 7 * s};
  if (plot.Width() <= 10 || plot.Height() <= 10) return g.PathClipRegion();
  double top = 12, highest = 1;
  for (const FilterCurvePoint& point : mCurve) {
    top = std::max(top, 12 * std::ceil((point.db + 3) / 12));
    highest = std::max(highest, point.hz);
  }
  const auto toX = [&](double hz) {
    return plot.L +
           plot.Width() * float(std::log(std::clamp(hz, 1.0, highest)) / std::log(highest));
  };
  const auto toY = [&](double db) {
    return plot.T + plot.Height() * float((top - std::clamp(db, kBottom, top)) / (top - kBottom));
  };
  for (const double db : {0.0, -24.0, -48.0, kBottom}) {
    g.DrawLine({db == 0 ? 65 : 25, 255, 255, 255}, plot.L, toY(db), plot.R, toY(db));
  }
  for (const double hz : {20.0, 1000.0, 20000.0}) {
    if (hz <= highest) g.DrawLine({25, 255, 255, 255}, toX(hz), plot.T, toX(hz), plot.B);
  }
  const float cutoff = toX(settings.cutoff);
  g.DrawLine(kColour.WithAlpha(100), cutoff, plot.T, cutoff, plot.B);

  for (const FilterCurvePoint& point : mCurve) {
    const bool first = &point == &mCurve.front();
    first ? g.PathMoveTo(toX(point.hz), toY(point.db)) : g.PathLineTo(toX(point.hz), toY(point.db));
  }
  g.PathStroke(kColour, 2 * s, {.join = LineJoin::Round});
  g.PathClipRegion();
}

}  // namespace zarvine
