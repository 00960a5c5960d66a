#include "dsp/voice/VoiceCrusher.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/OscillatorState.h"
#include "dsp/ReferenceRate.h"
#include "dsp/Xorshift.h"
#include "dsp/voice/VoiceModulation.h"

namespace zarvine {

void VoiceCrusher::Update(const SlotValues& params, const VoiceModulation& modulation,
                          double sampleRate) {
  const auto moved = [&](int slot) {
    return std::abs(modulation[slot]) > 0.001 ? modulation[slot] : 0;
  };
  amount = std::clamp(params[kSlotCrushMix] + 100 * moved(kSlotCrushMix), 0.0, 100.0) / 100;
  const double cutoff =
      std::clamp(params[kSlotAntiAlias] * FastExp2(5 * moved(kSlotAntiAlias)), 20.0, 22000.0);
  const double step = 1 / sampleRate;
  smoothing = cutoff < 19000 ? step / (1 / (6.2831853 * cutoff) + step) : 0;
  rate = std::max(1.0, params[kSlotRateReduction] + 50 * modulation[kSlotRateReduction]);
  frame = std::min(1.0, kReferenceRate / sampleRate);
  jitter = std::clamp(params[kSlotJitter] + 0.5 * modulation[kSlotJitter], 0.0, 1.0);
  const double bits = std::clamp(params[kSlotBitDepth] + 16 * modulation[kSlotBitDepth], 1.0, 32.0);
  levels = bits < 31.9 ? std::max(1.0, FastExp2(bits - 1)) : 0;
}

void VoiceCrusher::Process(double* left, double* right, int count) {
  const double open = smoothing > 0 ? smoothing : 1;
  if (mix.value == SmoothedControl::kUnset) {
    mix.value = amount;
    follows.value = open;
  }
  if (amount <= 1e-4 && mix.value == amount) return;
  double* const sound[2] = {left, right};
  const bool opens = follows.value != open;
  if (count > 0 && smoothing == 0 && !opens) {  // where it begins once it is wanted
    lowPass[0] = left[count - 1];
    lowPass[1] = right[count - 1];
  }
  const bool glides = mix.value != amount;
  double part = amount, follow = open;
  for (int i = 0; i < count; ++i) {
    double crushed[2] = {left[i], right[i]};
    if (opens) follows.Follow(open, kGainPart, &follow, 1);
    if (smoothing > 0 || opens)
      for (int c = 0; c < 2; ++c) crushed[c] = lowPass[c] += (crushed[c] - lowPass[c]) * follow;
    if (rate > 1.001) {
      holdCount += frame;
      const double threshold =
          jitter > 0.001 ? std::max(1.0, (RandomUnit(random) * 2 - 1) * jitter * rate + rate)
                         : rate;
      if (std::floor(holdCount + 1e-9) + 1 >= threshold) {
        holdCount = 0;
        held[0] = crushed[0];
        held[1] = crushed[1];
      }
      crushed[0] = held[0];
      crushed[1] = held[1];
    }
    if (glides) mix.Follow(amount, kGainPart, &part, 1);
    for (int c = 0; c < 2; ++c) {
      if (levels > 1) crushed[c] = std::round(crushed[c] * levels) / levels;
      sound[c][i] = part * crushed[c] + (1 - part) * sound[c][i];
    }
  }
  if (!std::isfinite(lowPass[0] + lowPass[1] + held[0] + held[1])) Reset();
}

}  // namespace zarvine
