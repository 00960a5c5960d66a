#include "dsp/voice/VoiceSends.h"

#include <algorithm>

namespace zarvine {

namespace {
constexpr int kGainSlots[kSendBanks] = {kSlotDfmGain, kSlotAfmGain, kSlotAmGain, kSlotBlendGain};
}  // namespace

void VoiceSends::StartNote() {
  *this = VoiceSends();
  mAttack = kAttackFrames;
}

void VoiceSends::Write(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames,
                       bool givesWay) {
  const int first = frames.first, count = frames.count;
  Frames gain;
  if (!givesWay) mGain = 1;
  for (int i = 0; i < count; ++i) gain[i] = givesWay ? mGain *= 0.992 : mGain;
  if (span.ownLane < 0) return;

  if (span.taps && state.keyLevels) {
    double* levels = state.keyLevels->Write(span.ownLane) + first;
    for (int i = 0; i < count; ++i) {
      const double attack = mAttack > 0 ? 1 - double(mAttack--) / kAttackFrames : 1;
      keyLevel = gain[i] * attack * frames.fade[i];
      levels[i] = std::max(levels[i], keyLevel);
    }
  }

  // The same sound with and without pan.
  double* const plain[2] = {frames.forOthers[0], frames.forOthers[1]};
  Frames panned[2];
  for (int i = 0; i < count; ++i) {
    const double cosine = frames.panned ? frames.panCosine[i] : 1;
    const double sine = frames.panned ? frames.panSine[i] : 0;
    if (span.vocoder) {
      const double left = frames.sound[0][i], right = frames.sound[1][i];
      panned[0][i] = left;
      panned[1][i] = right;
      plain[0][i] = left * cosine + right * sine;
      plain[1][i] = right * cosine - left * sine;
    } else {
      const double level = frames.sendGain[i];
      const double left = plain[0][i] *= level, right = plain[1][i] *= level;
      panned[0][i] = left * cosine - right * sine;
      panned[1][i] = left * sine + right * cosine;
    }
  }

  for (int bank = 0; bank < kSendBanks; ++bank) {
    const auto& targets = state.sends[bank];
    const StereoLane& tap = state.taps[bank];
    if (!tap.left && std::all_of(std::begin(targets), std::end(targets),
                                 [](const LaneBus* bus) { return !bus; }))
      continue;
    Frames offset, values[2];
    span.modulation.Evaluate(kGainSlots[bank], first, count, offset);
    const double scale = bank == kSendAfm || bank == kSendAm ? 2 : 1;
    double* const* source = bank == kSendDfm ? plain : nullptr;
    for (int i = 0; i < count; ++i)
      offset[i] = std::max(0.0, state.params[kGainSlots[bank]] / 100 + offset[i]);
    mBankGains[bank].Follow(offset, 0.01, count);
    for (int i = 0; i < count; ++i) {
      const double factor = scale * offset[i] * gain[i];
      values[0][i] = (source ? source[0] : panned[0])[i] * factor;
      values[1][i] = (source ? source[1] : panned[1])[i] * factor;
    }
    ends[bank].Add(values[0], values[1], count);
    const auto add = [&](double* left, double* right) {
      for (int i = 0; i < count; ++i) {
        left[first + i] += values[0][i];
        right[first + i] += values[1][i];
      }
    };
    if (tap.left) add(tap.left, tap.right);
    for (int target = 0; target < kOscillators; ++target) {
      LaneBus* bus = targets[target];
      if (!bus) continue;
      const bool shared = state.IsArpIndependentOf(*state.others[target]);
      const int lane = shared ? kSharedLane : span.ownLane;
      add(bus->Write(lane, 0), bus->Write(lane, 1));
    }
  }
}

}  // namespace zarvine
