#include "dsp/EnvelopeGenerator.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

void EnvelopeGenerator::SetTimeConstant(int kind, double milliseconds) {
  if (kind != kEnvelopeAttack && kind != kEnvelopeDecay && kind != kEnvelopeRelease) return;
  SetTime& set = mSetTimes[kind];
  if (set.milliseconds == milliseconds && set.sampleRate == sampleRate) return;
  set = {milliseconds, sampleRate};

  constexpr double kShortest = 0.022675736961451, kLongest = 60000;  // one sample at 44100 Hz
  const double samples = std::max(kShortest, std::min(milliseconds, kLongest)) / 1000 * sampleRate;
  if (kind == kEnvelopeAttack) {
    attackIncrement = 1 / samples;
    return;
  }
  // The level falls by 60 dB in the time.
  const double coefficient = std::min(1.0, -std::expm1(std::log(0.001) / samples));
  (kind == kEnvelopeDecay ? decayCoefficient : releaseCoefficient) = coefficient;
}

void EnvelopeGenerator::StartNote() {
  level = releaseStart = lastOutput = lastScaledOutput = 0;
  stage = kEnvelopeAttack;
  gain = 1;
  released = false;
}

void EnvelopeGenerator::StartRelease() {
  releaseStart = lastOutput;
  level = 1;
  stage = kEnvelopeRelease;
  released = true;
}

void EnvelopeGenerator::Reset() {
  stage = kEnvelopeIdle;
  released = true;
  level = releaseStart = lastOutput = lastScaledOutput = 0;
}

void EnvelopeGenerator::Render(const double* sustain, double* output, int frames) {
  int t = 0;
  // A falling stage, but for the frame in which it ends and the last one.
  const auto fall = [&](double coefficient, auto value) {
    double now = level;
    for (; t < frames - 1; ++t) {
      const double next = now - now * coefficient;
      if (next < 1e-6) break;
      now = next;
      output[t] = value(now, sustain[t]) * gain;
    }
    level = now;
  };
  while (t < frames && stage != kEnvelopeSustain && stage != kEnvelopeIdle) {
    if (stage == kEnvelopeDecay)
      fall(decayCoefficient, [](double now, double s) { return (1 - s) * now + s; });
    else if (stage == kEnvelopeRelease && releaseCoefficient != 0)
      fall(releaseCoefficient, [this](double now, double) { return releaseStart * now; });
    output[t] = Process(sustain[t]);
    ++t;
  }
  if (t == frames) return;
  if (stage == kEnvelopeSustain) {
    Amplify(sustain + t, gain, output + t, frames - t);
  } else {
    std::fill(output + t, output + frames, level * gain);
  }
  Process(sustain[frames - 1]);  // leaves the last outputs as the loop would have
}

double NormalizedToAttackTime(double position) {
  const double c = std::clamp(position, 0.0, 1.0);
  return 9999.9 * c * c * c;
}

double AttackTimeToNormalized(double milliseconds) {
  return milliseconds <= 0 ? 0 : std::cbrt(std::min(milliseconds, 9999.9) / 9999.9);
}

double NormalizedToEnvelopeTime(double position) {
  const double c = std::clamp(position, 0.0, 1.0);
  return 9999.8 * c * c * c + 0.1;
}

double EnvelopeTimeToNormalized(double milliseconds) {
  return std::cbrt((std::max(milliseconds, 0.1) - 0.1) / 9999.8);
}

}  // namespace zarvine
