#include "dsp/voice/VoiceInputs.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/BlendModes.h"
#include "dsp/DspTables.h"
#include "dsp/FrameMath.h"
#include "dsp/ReferenceRate.h"

namespace zarvine {

namespace {

// Above this mode, a blend fades over from "Fold" to "Spectral".
constexpr double kLastPlainBlend = kBlendFold;

constexpr double kBlendJump = 1;  // further than that a blend doesn't glide

bool HasSidechainAm(const OscillatorState& state) {
  return state.sidechainLeft && state.params.IsOn(kSlotSidechainAm);
}

// Where a blend's knob and its links want it: 0..23, see MorphBlend.
double WantedMode(const OscillatorState& state, const VoiceSpan& span, const BlendInput& input) {
  double travel = span.note.pressure * input.aftertouch + span.note.velocity * input.velocity +
                  span.note.keytrack * input.keytrack + span.note.flipFlop * input.flipFlop +
                  state.lanes.breath[span.first] * input.breath;
  for (int k = 0; k < kOscillators; ++k) travel += 10 * state.modulation.osc[k] * input.osc[k];
  return std::clamp(input.value + 23 * travel, 0.0, 23.0);
}

// The lane of the note and the shared one together.
class InputLanes {
 public:
  InputLanes(const LaneBus& bus, int channel, int lane)
      : mShared(bus.Read(kSharedLane, channel)),
        mKey(lane >= 0 && lane != kSharedLane ? bus.Read(lane, channel) : nullptr) {}
  double operator[](int frame) const { return mShared[frame] + (mKey ? mKey[frame] : 0); }

 private:
  const double* mShared;
  const double* mKey;
};

// The voice's sound with the source's, wholly blended.
void Mix(const VoiceSpan& span, const VoiceSpan::Blend& blend, const BlendInput& input,
         VoiceFrames& frames, SpectralBlendState* spectral) {
  double* const left = frames.sound[0];
  double* const right = frames.sound[1];
  const double* sourceLeft = input.lanes->Read(blend.lane, 0) + frames.first;
  const double* sourceRight = input.lanes->Read(blend.lane, 1) + frames.first;
  const int last = blend.framesToMode - 1 - (frames.first - span.first);  // of its way
  const auto modeAt = [&](int i) { return blend.mode - blend.step * std::max(last - i, 0); };
  if (blend.mode <= kLastPlainBlend) {
    for (int i = 0; i < frames.count; ++i) {
      const double mode = modeAt(i);
      left[i] = MorphBlend(left[i], sourceLeft[i], mode);
      right[i] = MorphBlend(right[i], sourceRight[i], mode);
    }
    return;
  }
  for (int i = 0; i < frames.count; ++i) {
    const double x = std::max(0.0, modeAt(i) - kLastPlainBlend), part = Smoothstep(x);
    double wetLeft, wetRight, foldLeft, foldRight;
    spectral[blend.source].Process(left[i], right[i], sourceLeft[i], sourceRight[i],
                                   ClampSpectralBlendMode(input.spectralMode), wetLeft, wetRight,
                                   foldLeft, foldRight);
    left[i] = foldLeft + (wetLeft - foldLeft) * part;
    right[i] = foldRight + (wetRight - foldRight) * part;
  }
}

}  // namespace

void VoiceInputs::Prepare(const OscillatorState& state, VoiceSpan& span,
                          SpectralBlendState* spectral) {
  const bool sidechainFm = state.params.IsOn(kSlotSidechainFm) && state.sidechainLeft;
  span.hasFm = state.dfmInput || state.afmInput || sidechainFm;
  span.stereoFm = sidechainFm && state.sidechainRight;
  span.hasAm = state.amInput != nullptr;
  span.blends = 0;

  unsigned running = 0;
  for (int i = 0; i < kOscillators; ++i) {
    const BlendInput& input = state.blendInputs[i];
    BlendMode& now = mBlendModes[i];
    const bool isNew = now.value == SmoothedControl::kUnset;
    if (!input.lanes) {
      span.blendJumps |= !isNew && now.value != 0;
      now = {0, 0};
      continue;
    }
    const double mode = span.holdsSteps && !isNew ? now.target : WantedMode(state, span, input);
    if (isNew) now = {mode, mode};
    if (std::abs(mode - now.value) > kBlendJump) {
      span.blendJumps |= mode != now.value;
      now = {mode, mode};
    } else if (mode != now.target) {
      now = {now.value, mode, (mode - now.value) / kStepFrames, kStepFrames};
    }
    const BlendMode start = now;
    now.framesLeft = std::max(start.framesLeft - span.frames, 0);
    now.value = mode - now.step * now.framesLeft;
    if (!(mode > 0 || start.value > 0)) continue;
    double& share = mBlendShares[i].value;
    const bool sounds = input.soundsUntil > span.first;
    if (share == SmoothedControl::kUnset) share = sounds;
    if (share == 0 && !sounds) continue;
    const bool shared = state.others && state.others[i]->IsArpIndependentOf(state);
    span.blend[span.blends++] = {i, mode, start.step, start.framesLeft,
                                 shared ? kSharedLane : span.sourceLane};
    if (mode > kLastPlainBlend) running |= 1u << i;
  }
  for (int i = 0; i < kOscillators; ++i)
    if ((mSpectralRunning & ~(mIsNew ? 0 : running)) >> i & 1) spectral[i].Reset();
  mSpectralRunning = running;
  mIsNew = false;
  span.hasInputs = span.hasFm || span.hasAm || span.blends > 0 || HasSidechainAm(state);
}

void VoiceInputs::TakeOtherSound(SpectralBlendState* spectral) {
  for (int i = 0; i < kOscillators; ++i)
    if (mSpectralRunning >> i & 1) spectral[i].TakeOtherSound();
}

void VoiceInputs::Read(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames) {
  const int first = frames.first, count = frames.count;
  if (count == 0 || !(span.hasAm || span.hasFm)) return;
  const bool fresh = !std::exchange(mHasRead, true);
  // As at 48 kHz, or faster rates would let more highs through and modulate harder.
  const double follow = 1 - std::pow(0.93, kReferenceRate / state.sampleRate);
  const auto read = [&](const LaneBus& bus, double(&smoothed)[2], auto use) {
    for (int c = 0; c < 2; ++c) {
      const InputLanes lanes(bus, c, span.sourceLane);
      double value = fresh ? lanes[first] : smoothed[c];
      for (int i = 0; i < count; ++i) {
        value += (lanes[first + i] - value) * follow;
        use(c, i, value);
      }
      smoothed[c] = value;
    }
  };
  if (span.hasAm)
    read(*state.amInput, mAm, [&](int c, int i, double value) {
      frames.amGain[c][i] = std::clamp(1 + value, 0.0, 2.0);
    });
  if (span.hasFm) {
    for (int c = 0; c < 2; ++c) {
      std::fill_n(frames.phaseShift[c], count, 0.0);
      std::fill_n(frames.frequencyRatio[c], count, 1.0);
    }
    if (state.dfmInput)
      read(*state.dfmInput, mDfm,
           [&](int c, int i, double value) { frames.phaseShift[c][i] = 2 * value; });
    if (state.afmInput)
      read(*state.afmInput, mAfm,
           [&](int c, int i, double value) { frames.frequencyRatio[c][i] = FastExp2(2 * value); });
    if (state.params.IsOn(kSlotSidechainFm) && state.sidechainLeft) {
      const double* right = span.stereoFm ? state.sidechainRight : state.sidechainLeft;
      for (int i = 0; i < count; ++i) {
        frames.phaseShift[0][i] += 2 * state.sidechainLeft[first + i];
        frames.phaseShift[1][i] += 2 * right[first + i];
      }
    }
  }
}

void VoiceInputs::Apply(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames,
                        SpectralBlendState* spectral) {
  double* const left = frames.sound[0];
  double* const right = frames.sound[1];
  if (HasSidechainAm(state)) {
    const double* sideRight = state.sidechainRight ? state.sidechainRight : state.sidechainLeft;
    for (int i = 0; i < frames.count; ++i) {
      left[i] *= 1 + state.sidechainLeft[frames.first + i];
      right[i] *= 1 + sideRight[frames.first + i];
    }
  }
  for (int b = 0; b < span.blends; ++b) {
    const VoiceSpan::Blend& blend = span.blend[b];
    if (blend.lane < 0) continue;
    const BlendInput& input = state.blendInputs[blend.source];
    SmoothedControl& share = mBlendShares[blend.source];
    const int sounding = std::clamp(input.soundsUntil - frames.first, 0, frames.count);
    if (share.value == 0 && sounding == 0) continue;
    if (share.value == 1 && sounding == frames.count) {
      Mix(span, blend, input, frames, spectral);
      continue;
    }
    Frames dry[2], shares;
    for (int c = 0; c < 2; ++c) std::copy_n(frames.sound[c], frames.count, dry[c]);
    Mix(span, blend, input, frames, spectral);
    share.Follow(1, kGainPart, shares, sounding);
    share.Follow(0, kGainPart, shares + sounding, frames.count - sounding);
    for (int c = 0; c < 2; ++c)
      for (int i = 0; i < frames.count; ++i)
        frames.sound[c][i] = dry[c][i] + (frames.sound[c][i] - dry[c][i]) * shares[i];
  }
  if (span.hasAm)
    for (int c = 0; c < 2; ++c)
      for (int i = 0; i < frames.count; ++i) frames.sound[c][i] *= frames.amGain[c][i];
}

}  // namespace zarvine
