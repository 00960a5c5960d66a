#include "dsp/FilteredSaw.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace zarvine {

void FilteredSaw::Prepare(const AWTables& tables) {
  const auto& [increment, sampleRate, cutoffHz, resonance, mode] = mSettings;
  std::fill_n(mTables, 3, tables.HarmonicTable(0));
  std::fill_n(mWeights, 3, 0.0);
  if (!(increment > 0 && sampleRate > 0) || std::isnan(cutoffHz)) return;

  const bool lowPass = mode == 1;
  const double frequency = increment * sampleRate;
  const int audible = int(std::clamp(std::floor(0.49 / increment), 1.0, kHarmonicTables - 1.0));
  const double harmonic =
      cutoffHz / std::max(frequency, 1e-12) + 0.5;  // that the cutoff is next to, when whole
  mTables[0] = tables.HarmonicTable(audible);
  if (harmonic >= audible + 1) {
    mWeights[0] = lowPass ? 1 : 0;
    return;
  }

  // The harmonic next to the cutoff fades, by where the cutoff lies in its surroundings on the
  // warped frequency axis of a digital filter.
  const int boundary = std::max(int(harmonic), 1);
  const auto warp = [rate = sampleRate](double hz) {
    return std::tan(std::numbers::pi * std::clamp(hz, 0.0, 0.49 * rate) / rate);
  };
  const double cutoff = warp(cutoffHz), middle = warp(boundary * frequency);
  double place;
  if (cutoff <= middle) {
    const double start = warp((boundary - 0.5) * frequency);
    place = 0.5 * (cutoff - start) / std::max(middle - start, 1e-15);
  } else {
    const double end = warp((boundary + 0.5) * frequency);
    place = 0.5 + 0.5 * (cutoff - middle) / std::max(end - middle, 1e-15);
  }
  place = std::clamp(place, 0.0, 1.0);
  const double cube = place * place * place;
  const double fade = cube * (place * (6 * place - 15) + 10);
  const double rest = 1 - place;
  const double peak = 1 + 64 * cube * rest * rest * rest * 12 * std::clamp(resonance, 0.0, 0.99);

  // The boundary harmonic alone is the difference of the last two tables.
  const double kept = lowPass ? fade * peak : (1 - fade) * peak;
  mTables[1] = tables.HarmonicTable(boundary - 1);
  mTables[2] = tables.HarmonicTable(boundary);
  mWeights[0] = lowPass ? 0 : 1;
  mWeights[1] = lowPass ? 1 - kept : -kept;
  mWeights[2] = lowPass ? kept : kept - 1;
}

}  // namespace zarvine
