#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "dsp/CustomShape.h"
#include "dsp/DspTables.h"
#include "dsp/FrameMath.h"
#include "dsp/ReferenceRate.h"
#include "dsp/Slots.h"
#include "dsp/Xorshift.h"

namespace zarvine {

// Pulse width squeezes the first half of a cycle into the part before `width`.
inline double WarpPhase(double x, double width) {
  if (width == 0.5) return x;
  return x < width ? 0.5 * x / width : 0.5 + 0.5 * (x - width) / (1 - width);
}

// Whether a mirrored wave is the negative one. LFOs' shapes have the same numbers.
static_assert(int(kWaveRandomSquare) == kLfoRandomSquare);
constexpr bool WaveMirrorsBySign(int waveform) {
  return waveform < kWaveSample && LfoShapeMirrorsBySign(waveform);
}

// Waves near half the sample rate fade: beyond it they would come back at another pitch.
// `increments`: in cycles per frame, times `ratio` those of the highest one in the sound.
inline void FadeHighWaves(double* sound, const double* increments, double ratio, int frames) {
  constexpr double kFadesFrom = 0.4, kOver = 0.5;
  if (PeakOf(increments, frames, 0) * ratio <= kFadesFrom) return;
  for (int i = 0; i < frames; ++i) {
    const double left = (kOver - increments[i] * ratio) / (kOver - kFadesFrom);
    sound[i] *= Smoothstep(std::clamp(left, 0.0, 1.0));
  }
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

// The level of noise. Its power spreads up to half the sample rate: what is heard of it would be
// less at higher ones.
inline double NoiseLevel(double sampleRate) {
  return sampleRate > kReferenceRate ? std::sqrt(sampleRate / kReferenceRate) : 1;
}

// Waves by their formulas: with plain edges, as FM wants them. See WaveSpan for others.
struct WaveReader {
  const double* drawn;  // table of the drawn wave
  bool cubic = false;   // read it smoothly
  uint32_t& noise;      // state of the random generator
  double noiseLevel = 1;

  double Read(int waveform, double x, double width) const {  // 0 <= x < 1
    const double warped = WarpPhase(x, width);
    switch (Waveform(waveform)) {
      case kWaveSine:
        return ReadSine(warped);
      case kWaveTriangle:
        return 1 - 4 * std::abs(warped - 0.5);
      case kWaveSawUp:
        return 2 * warped - 1;
      case kWaveSawDown:
        return 1 - 2 * warped;
      case kWaveSquare:
        return x < width ? 1 : -1;
      case kWaveExpRampUp:
        return 2 * warped * warped - 1;
      case kWaveExpRampDown:
        return 2 * (1 - warped) * (1 - warped) - 1;
      case kWaveCustom:
        return cubic ? ReadShapeCubic(drawn, warped) : ReadShapeTable(drawn, warped);
      case kWaveNoise:
        return (RandomUnit(noise) * 2 - 1) * noiseLevel;
      case kWaveRandomSquare:
      case kWaveSample:
      case kWaveforms:
        break;
    }
    return 0;
  }
};

}  // namespace zarvine
