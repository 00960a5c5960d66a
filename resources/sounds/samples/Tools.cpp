/*
 * Makes and shapes the raw waves that the instruments are mixed from. Ring, Burst and Drop each
 * return a new wave, of decaying tones, filtered noise or a falling tone; Add mixes one into
 * another, and the filters and Saturate change a wave in place. Decay times mean a fall by 60 dB,
 * turned into a factor per sample. Nothing is kept between calls, so the same arguments and seed
 * give the same wave.
 */
#include "samples/Tools.h"

#include <algorithm>
#include <cmath>

namespace sounds {

namespace {

// What remains after one sample of a sound that takes so long to fall by 60 dB.
double KeptPerSample(double seconds) { return std::pow(0.001, 1 / (seconds * kRate)); }

}  // namespace

Wave Silence(double seconds) { return Wave(size_t(seconds * kRate)); }

// Lengthens `to` where `from` reaches past its end, but never shortens it. `atSeconds` must not be
// negative, as it becomes an unsigned index.
void Add(Wave& to, const Wave& from, double level, double atSeconds) {
  const auto start = size_t(atSeconds * kRate);
  to.resize(std::max(to.size(), start + from.size()));
  for (size_t i = 0; i < from.size(); ++i) to[start + i] += level * from[i];
}

Wave Ring(double seconds, std::span<const Mode> modes) {
  Wave wave = Silence(seconds);
  double phase = 0;
  for (const Mode& mode : modes) {
    // Tones near or above half the rate would fold back as wrong pitches.
    if (mode.hz > 0.45 * kRate) continue;
    phase += 2 * M_PI * 0.618034;  // no two together, or all would meet in one peak at the start
    // A pointer that turns and shrinks.
    const double angle = 2 * M_PI * mode.hz / kRate, kept = KeptPerSample(mode.seconds);
    const double turnX = kept * std::cos(angle), turnY = kept * std::sin(angle);
    double x = mode.level * std::cos(phase), y = mode.level * std::sin(phase);
    const auto heard = size_t(1.5 * mode.seconds * kRate);  // then it is 90 dB quieter
    for (double& sample : std::span(wave).first(std::min(heard, wave.size()))) {
      sample += y;
      // `y` still needs the old `x`, so the new one waits here.
      const double next = x * turnX - y * turnY;
      y = x * turnY + y * turnX;
      x = next;
    }
  }
  return wave;
}

Wave Burst(double seconds, double decay, double lowHz, double highHz, uint32_t seed) {
  Noise noise(seed);
  Wave wave = Silence(seconds);
  for (double& sample : wave) sample = noise.Next();
  // Twice, for a steeper edge below than above. The filters run before the decay, so they cannot
  // smear it.
  HighPass(wave, lowHz);
  HighPass(wave, lowHz);
  LowPass(wave, highHz);
  const double kept = KeptPerSample(decay);
  double level = 1;
  for (double& sample : wave) {
    sample *= level;
    level *= kept;
  }
  return wave;
}

Wave Drop(double seconds, const Fall& fall) {
  Wave wave = Silence(seconds);
  const double kept = KeptPerSample(fall.decay);
  double phase = 0, level = 1;
  for (size_t i = 0; i < wave.size(); ++i) {
    // Falls from 1 towards 0: going from 220 to 48 Hz, the pitch is about 111 Hz after
    // `fallSeconds`.
    const double gone = std::exp(-double(i) / kRate / fall.fallSeconds);
    phase += (fall.toHz + (fall.fromHz - fall.toHz) * gone) / kRate;
    wave[i] = level * std::sin(2 * M_PI * phase);
    level *= kept;
  }
  return wave;
}

void LowPass(Wave& wave, double hz) {
  const double follow = 1 - std::exp(-2 * M_PI * std::min(hz, 0.49 * kRate) / kRate);
  double last = 0;
  for (double& sample : wave) sample = last += follow * (sample - last);
}

void HighPass(Wave& wave, double hz) {
  // A copy, since LowPass overwrites its input and the original is needed for the difference.
  Wave low = wave;
  LowPass(low, hz);
  for (size_t i = 0; i < wave.size(); ++i) wave[i] -= low[i];
}

void Saturate(Wave& wave, double drive) {
  // The division keeps 1 at 1, while louder peaks stay below 1 / tanh(drive). A drive of 0 would
  // divide by zero.
  for (double& sample : wave) sample = std::tanh(drive * sample) / std::tanh(drive);
}

}  // namespace sounds
