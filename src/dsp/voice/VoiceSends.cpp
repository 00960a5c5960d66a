#include "dsp/voice/VoiceSends.h"

#include <algorithm>

#include "dsp/MultiModeFilter.h"
#include "dsp/voice/VoiceFilter.h"

namespace zarvine {

namespace {
constexpr int kGainSlots[kSendBanks] = {kSlotDfmGain, kSlotAfmGain, kSlotAmGain, kSlotBlendGain};

// Brings the sound for others to its level and makes a copy with the voice's pan. The vocoder has
// both already, so there the pan is turned back.
void LevelWithAndWithoutPan(const VoiceSpan& span, VoiceFrames& frames, Frames (&panned)[2]) {
  double* const plain[2] = {frames.forOthers[0], frames.forOthers[1]};
  for (int c = 0; c < 2 && !span.vocoder; ++c) {
    Scale(plain[c], frames.sendGain, frames.count);
    VoiceFilter::LimitResonance(span, frames, frames.sendGain, nullptr, plain[c]);
  }
  for (int i = 0; i < frames.count; ++i) {
    const double cosine = frames.panned ? frames.panCosine[i] : 1;
    const double sine = frames.panned ? frames.panSine[i] : 0;
    if (span.vocoder) {
      const double left = frames.sound[0][i], right = frames.sound[1][i];
      panned[0][i] = left;
      panned[1][i] = right;
      plain[0][i] = left * cosine + right * sine;
      plain[1][i] = right * cosine - left * sine;
    } else {
      const double left = plain[0][i], right = plain[1][i];
      panned[0][i] = left * cosine - right * sine;
      panned[1][i] = left * sine + right * cosine;
    }
  }
}

}  // namespace

void VoiceSends::StartNote() {
  *this = VoiceSends();
  mAttack = kAttackFrames;
}

void VoiceSends::Write(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames,
                       bool givesWay) {
  // A released voice gives way while other keys are held. Once they are released too, it comes back
  // as it went.
  constexpr double kStays = 0.992;
  Frames gain;
  if (!givesWay && mGain == 1) {  // nearly always
    std::fill_n(gain, frames.count, 1.0);
  } else {
    for (int i = 0; i < frames.count; ++i)
      gain[i] = mGain = givesWay ? mGain * kStays : 1 - (1 - mGain) * kStays;
  }
  if (span.ownLane < 0) return;

  if (span.taps && state.keyLevels)
    WriteKeyLevel(frames, gain, state.keyLevels->Write(span.ownLane) + frames.first);
  Frames panned[2];
  LevelWithAndWithoutPan(span, frames, panned);
  for (int bank = 0; bank < kSendBanks; ++bank) {
    const auto& targets = state.sends[bank];
    const bool isHeard =
        state.taps[bank].left || std::any_of(std::begin(targets), std::end(targets),
                                             [](const LaneBus* bus) { return bus != nullptr; });
    if (!isHeard) continue;
    const Frames* const sound = bank == kSendDfm ? frames.forOthers : panned;
    Frames bankGain, values[2];
    FindBankGain(bank, state, span, frames, bankGain);
    for (int i = 0; i < frames.count; ++i) {
      const double factor = bankGain[i] * gain[i];
      values[0][i] = sound[0][i] * factor;
      values[1][i] = sound[1][i] * factor;
    }
    ends[bank].Add(values[0], values[1], frames.count);

    const auto add = [&](double* left, double* right) {
      Add(left + frames.first, values[0], frames.count);
      Add(right + frames.first, values[1], frames.count);
    };
    if (const StereoLane& tap = state.taps[bank]; tap.left) add(tap.left, tap.right);
    for (int target = 0; target < kOscillators; ++target) {
      LaneBus* const bus = targets[target];
      if (!bus) continue;
      const bool shared = state.IsArpIndependentOf(*state.others[target]);
      const int lane = shared ? kSharedLane : span.ownLane;
      add(bus->Write(lane, 0), bus->Write(lane, 1));
    }
  }
}

// How loud pedals between oscillators hear the note.
void VoiceSends::WriteKeyLevel(const VoiceFrames& frames, const double* gain, double* levels) {
  for (int i = 0; i < frames.count; ++i) {
    const double attack = mAttack > 0 ? 1 - double(mAttack--) / kAttackFrames : 1;
    keyLevel = gain[i] * attack * frames.fade[i];
    levels[i] = std::max(levels[i], keyLevel);
  }
}

void VoiceSends::FindBankGain(int bank, const OscillatorState& state, const VoiceSpan& span,
                              const VoiceFrames& frames, double* gain) {
  const int slot = kGainSlots[bank];
  const double knob = state.params[slot] / 100;
  const double scale = bank == kSendAfm || bank == kSendAm ? 2 : 1;
  span.modulation.Evaluate(slot, frames.first, frames.count, gain);
  for (int i = 0; i < frames.count; ++i) gain[i] = std::max(0.0, knob + gain[i]);
  mBankGains[bank].Follow(gain, kGainPart, frames.count);
  for (int i = 0; i < frames.count; ++i) gain[i] *= scale;
}

}  // namespace zarvine
