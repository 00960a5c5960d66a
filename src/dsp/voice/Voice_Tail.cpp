// Voices whose note is replaced or stopped leave its end behind as a short fade.
#include <algorithm>
#include <cmath>

#include "dsp/voice/Voice.h"

namespace zarvine {

namespace {

// The peaks add up too, which gives an upper bound for the sum: peaks of 0.5 and 0.3 count as 0.8,
// even where the two signals partly cancel.
SignalEnd operator+(SignalEnd a, const SignalEnd& b) {
  const auto add = [](StereoValue& to, const StereoValue& from) {
    to.left += from.left;
    to.right += from.right;
  };
  add(a.current, b.current);
  add(a.previous, b.previous);
  add(a.peak, b.peak);
  return a;
}

// Where a running fade stands, so that another one can take it over.
SignalEnd EndOf(const FadeOut& fade, const NoteTail& tail) {
  // A fade that has run out has no sound left to pass on.
  if (tail.samplesLeft == 0) return {};
  const double position = tail.Position();
  const StereoValue now = fade.At(position);
  // The value one sample earlier goes along, so that the end holds the movement of the signal and
  // not just its level.
  const StereoValue before = fade.At(position - 1.0 / tail.length);
  return {now, before, {std::abs(now.left), std::abs(now.right)}};
}

}  // namespace

// Takes the first free slot of the pool that the voices of this oscillator share. If newLane is
// the lane of the old note, the tail gets lane -1 and RenderTail keeps it out of the lanes, where
// the new note now plays. HandOffToTail passes -1, so there the tail keeps its lane.
void Voice::LeaveTail(int newLane) {
  const int lane = laneKey == newLane ? -1 : laneKey;
  for (NoteTail& tail : state.tails) {
    if (tail.samplesLeft > 0) continue;
    // 5 ms, rounded up: 221 samples at 44100 Hz.
    tail.length = tail.samplesLeft = std::max(2, int(std::ceil(state.sampleRate * 0.005)));
    tail.lane = lane;
    tail.keyLevel = mSends.keyLevel;
    // Only the owner renders the tail, and mTails counts the slots that a voice owns. The two must
    // change together.
    tail.owner = this;
    tail.sound.Begin(mOutputEnd, tail.length);
    for (int bank = 0; bank < kSendBanks; ++bank)
      tail.sends[bank].Begin(mSends.ends[bank], tail.length);
    ++mTails;
    return;
  }

  Declick(lane, mOutputEnd, mSends.ends);  // all are busy
}

// Fades a sound by the voice itself, together with one that it is still fading.
void Voice::Declick(int lane, const SignalEnd& sound, const SignalEnd (&sends)[kSendBanks]) {
  // The old fade is copied first, because the next line overwrites the length and the samples left
  // from which EndOf works out its position.
  const NoteTail old = mDeclick;
  mDeclick.length = mDeclick.samplesLeft = std::max(2, int(std::ceil(state.sampleRate * 0.002)));
  mDeclick.lane = lane;
  mDeclick.keyLevel = mSends.keyLevel;
  mDeclick.sound.Begin(sound + EndOf(old.sound, old), mDeclick.length);
  for (int bank = 0; bank < kSendBanks; ++bank)
    mDeclick.sends[bank].Begin(sends[bank], mDeclick.length);
}

// The order matters: the sound of the current note first becomes a tail, or goes into mDeclick if
// no slot is free, so that the steps below pass it on with the older ones.
void Voice::LeaveSoundTo(Voice& other) {
  HandOffToTail();
  for (NoteTail& tail : state.tails) {
    if (tail.owner != this) continue;
    tail.owner = &other;
    --mTails;
    ++other.mTails;
  }
  if (mDeclick.samplesLeft == 0) return;
  SignalEnd sends[kSendBanks];
  for (int bank = 0; bank < kSendBanks; ++bank) sends[bank] = EndOf(mDeclick.sends[bank], mDeclick);
  other.Declick(mDeclick.lane, EndOf(mDeclick.sound, mDeclick), sends);
}

void Voice::RenderTails(double** outputs, int first, int frames) {
  if (mDeclick.samplesLeft > 0) RenderTail(mDeclick, outputs, first, frames);
  if (mTails == 0) return;
  for (NoteTail& tail : state.tails) {
    if (tail.owner != this) continue;
    RenderTail(tail, outputs, first, frames);
    if (tail.samplesLeft > 0) continue;
    // Without this the finished tail would be found again with the next span and mTails would be
    // lowered twice for it.
    tail.owner = nullptr;
    --mTails;
  }
}

void Voice::RenderTail(NoteTail& tail, double** outputs, int first, int frames) {
  const int count = std::min(frames, tail.samplesLeft);
  // Must be read before samplesLeft goes down. With a length of 240 and 100 samples left, the fade
  // goes on at 141/240, and its last sample lands exactly on 1.
  const int start = tail.length - tail.samplesLeft;
  tail.samplesLeft -= count;
  const auto add = [&](const FadeOut& fade, double* left, double* right) {
    for (int i = 0; i < count; ++i) {
      const StereoValue value = fade.At(double(start + i + 1) / tail.length);
      left[first + i] += value.left;
      right[first + i] += value.right;
    }
  };
  add(tail.sound, outputs[0], outputs[1]);
  // Pedals between oscillators hear one signal, and so do those that hear all notes in one lane.
  for (int bank = 0; bank < kSendBanks; ++bank) {
    const StereoLane& tap = state.taps[bank];
    if (tap.left) add(tail.sends[bank], tap.left, tap.right);
    for (int target = 0; target < kOscillators; ++target)
      if (LaneBus* bus = state.sends[bank][target];
          bus && state.IsArpIndependentOf(*state.others[target]))
        add(tail.sends[bank], bus->Write(kSharedLane, 0), bus->Write(kSharedLane, 1));
  }
  // What follows goes to the lane of the old note alone, so a tail without a lane ends here.
  if (tail.lane < 0) return;

  if (state.keyLevels && tail.keyLevel > 0) {
    double* levels = state.keyLevels->Write(tail.lane) + first;
    for (int i = 0; i < count; ++i) {
      const double rest = 1 - double(start + i + 1) / tail.length;
      // The level falls in a straight line, and the louder one wins where notes share a lane: 0.8
      // halfway through gives 0.4, which leaves a 0.6 already there as it is.
      levels[i] = std::max(levels[i], tail.keyLevel * rest);
    }
  }
  if (state.monoMix) {
    double* mix = state.monoMix->Write(tail.lane);
    for (int i = 0; i < count; ++i) {
      const StereoValue value = tail.sound.At(double(start + i + 1) / tail.length);
      mix[first + i] += (value.left + value.right) / 2;
    }
  }
  for (int bank = 0; bank < kSendBanks; ++bank)
    for (int target = 0; target < kOscillators; ++target)
      if (LaneBus* bus = state.sends[bank][target];
          bus && !state.IsArpIndependentOf(*state.others[target]))
        add(tail.sends[bank], bus->Write(tail.lane, 0), bus->Write(tail.lane, 1));
}

}  // namespace zarvine
