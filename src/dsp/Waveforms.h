#pragma once

#include <cmath>
#include <cstdint>

#include "dsp/AWTables.h"
#include "dsp/CustomShape.h"
#include "dsp/DspTables.h"
#include "dsp/Slots.h"
#include "dsp/Xorshift.h"

namespace zarvine {

// Pulse width squeezes the first half of a cycle into the part before `width`.
inline double WarpPhase(double x, double width) {
  if (width == 0.5) return x;
  return x < width ? 0.5 * x / width : 0.5 + 0.5 * (x - width) / (1 - width);
}

// A drawn wave, read smoothly through four points.
inline double ReadShapeCubic(const double* table, double x) {
  if (!std::isfinite(x)) return 0;
  const double position = (x - std::floor(x)) * kShapeTableSteps;
  const int i = std::min(int(position), kShapeTableSteps - 1);
  const double f = position - i;
  const double p0 = table[i == 0 ? kShapeTableSteps - 1 : i - 1], p1 = table[i], p2 = table[i + 1];
  const double p3 = table[i + 2 > kShapeTableSteps ? i + 2 - kShapeTableSteps : i + 2];
  return ((1.5 * p1 - 0.5 * p0 - 1.5 * p2 + 0.5 * p3) * f + (p0 - 2.5 * p1 + 2 * p2 - 0.5 * p3)) *
             f * f +
         (0.5 * p2 - 0.5 * p0) * f + p1;
}

// How to draw the waves of an oscillator for a stretch of frames.
struct WaveReader {
  const AWTables& tables;
  const double* drawn;  // table of the drawn wave
  bool cubic = false;   // read it smoothly
  bool naive = false;   // saws and pulses with plain edges, as FM wants them
  uint32_t& noise;      // state of the random generator

  // 0 <= x < 1. `mip` belongs to the oscillator's frequency.
  double Read(int waveform, double x, double width, const SawMip& mip) const {
    const auto saw = [&](double at) { return tables.ReadSaw(at, mip.index, mip.fraction); };
    const double warped = WarpPhase(x, width);
    // A wave by its formula, whose edge is that of the tables' saw: the plain one would alias.
    const auto edged = [&](double value, double sign) {
      return naive ? value : value + sign * (saw(x) - (2 * x - 1));
    };
    switch (waveform) {
      case kWaveSine:
        return ReadSine(warped);
      case kWaveTriangle:
        return 1 - 4 * std::abs(warped - 0.5);
      case kWaveSawUp:
        return edged(2 * warped - 1, 1);
      case kWaveSawDown:
        return edged(1 - 2 * warped, -1);
      case kWaveSquare:
        if (naive) return x < width ? 1 : -1;
        return saw(x + width >= 1 ? x + width - 1 : x + width) - saw(x) + 2 * width - 1;
      case kWaveExpRampUp:
        return edged(2 * warped * warped - 1, 1);
      case kWaveExpRampDown:
        return edged(2 * (1 - warped) * (1 - warped) - 1, -1);
      case kWaveCustom:
        return cubic ? ReadShapeCubic(drawn, warped) : ReadShapeTable(drawn, warped);
      case kWaveNoise:
        return RandomUnit(noise) * 2 - 1;
      default:
        return 0;
    }
  }
};

}  // namespace zarvine
