/*
 * Turns held keys into a timed row of notes. ProcessMidiMsg keeps the pattern of held keys and
 * asks for a step where one is due at once. ProcessBlock then runs one of three clocks for each
 * frame; the clock calls BeginStep where a step starts and EndGate in every frame. StartNote and
 * EndNote write to the queue and keep mSounding in line with it. ProcessBlock also notes which
 * step each frame has, so it must come before ShowStep for the same frames.
 */
#include "fxedition/engine/FxArpeggiator.h"

#include <algorithm>
#include <cmath>

#include "dsp/SyncDivisionTable.h"

namespace fxedition {

using iplug::IMidiMsg;

namespace {

constexpr double kRest = 0.001;     // a gate up to this plays nothing
constexpr double kFullGate = 0.99;  // from here on a note holds into the next step
constexpr double kLeastSwing = 0.001;
constexpr double kRounding = 1e-9;  // beats; a step begins on one frame, however time was summed

// Swing stretches the first step of each pair by up to 60 % and shortens the second.
double ApplySwing(double position, double swing) {
  // With a swing of 0.5 the first step lasts 1.3 and the second 0.7. Position 0.65 becomes 0.5,
  // and position 1.3 becomes 1, where the second step begins.
  if (swing <= kLeastSwing) return position;
  const double first = 1 + 0.6 * swing, pair = 2 * std::floor(position / 2), x = position - pair;
  return x < first ? pair + x / first : pair + 1 + (x - first) / (2 - first);
}

}  // namespace

void FxArpeggiator::Clear() {
  mPattern.Clear();
  mSounding.Clear();
  mStep = -1;
  mPhase = 0;
  // No song position gives -1, so the next frame that runs with the song begins a step.
  mSongStep = -1;
  mStepWanted = false;
  mAtStart = true;
}

void FxArpeggiator::ProcessMidiMsg(const IMidiMsg& message) {
  const SlotValues& params = mBlock.params;
  const int type = params.Whole(kSlotArpType);
  // Asked before the new key is held; afterwards the pattern would never be empty.
  const bool first = mPattern.IsEmpty();
  if (message.IsNoteOn()) {
    mPattern.Hold(message.data1, message.data2);
    mPattern.Rebuild(type);
    // With key steps on, mStep is kept when a first key comes, and RunByKeys goes on to the step
    // after it.
    const bool restarts = params.IsOn(kSlotArpRetrigger) && !params.IsOn(kSlotArpKeyStep);
    if (restarts || first) {
      mPattern.ResetPosition(type);
      mAtStart = true;
    }
    if (restarts) mStep = -1;
    if (restarts || first) mStepWanted = mSettingsWanted = true;
  } else if (message.IsNoteOff()) {
    mPattern.LetGo(message.data1);
    mPattern.Rebuild(type);
    // A step asked for by a key that is already up again must not play later.
    if (mPattern.IsEmpty()) mStepWanted = false;
  }
}

FxArpeggiator::Settings FxArpeggiator::FindSettings(const Offsets& offsets) const {
  const SlotValues& params = mBlock.params;
  Settings settings;
  // The offset is cut to whole types: 0.5 moves it by int(3.5), which is 3.
  settings.type = std::clamp(params.Whole(kSlotArpType) + int(7 * offsets[kSlotArpType]), 0, 7);
  settings.steps =
      std::clamp(params.Whole(kSlotArpSteps) + int(15 * offsets[kSlotArpSteps]), 1, kArpSteps);
  settings.swing = std::clamp(params[kSlotArpSwing] + offsets[kSlotArpSwing], 0.0, 1.0);
  const double rate = params[kSlotArpRate], offset = offsets[kSlotArpRate];
  // Travel of the rate knob, which is logarithmic: 0.1 gives 0 and 50 gives 1. The rate must be
  // above 0.
  const double knob = std::log(rate / 0.1) / std::log(500.0) + offset;
  settings.beats = zarvine::SyncDivisionAt(knob).beats;
  if (params.IsOn(kSlotArpSync)) {
    // At tempo 120 a step of half a beat gives 120 / 60 / 0.5 = 4 steps a second.
    settings.rate = mBlock.time.tempo / 60 / settings.beats;
  } else {
    // The offset moves a free rate in a straight line, not along the knob: rate 1 with offset 0.1
    // gives 5.99.
    settings.rate = offset == 0 ? rate : std::clamp(rate + 49.9 * offset, 0.1, 50.0);
  }
  return settings;
}

void FxArpeggiator::ProcessBlock(int frames, const Offsets& offsets) {
  // Filled first, so that ShowStep finds a step for each frame even when the return below skips
  // the clocks.
  mSteps.fill(int8_t(mStep));
  if (mPattern.IsEmpty()) return ReleaseNotes(0);
  const SlotValues& params = mBlock.params;
  if (mBlock.time.TakesModulation() || mSettingsWanted) mSettings = FindSettings(offsets);
  mSettingsWanted = false;
  const bool withSong =
      params.IsOn(kSlotArpSync) && (mBlock.time.playing || !params.IsOn(kSlotArpRetrigger));
  for (int i = 0; i < frames; ++i) {
    if (params.IsOn(kSlotArpKeyStep)) {
      RunByKeys(i);
    } else if (withSong) {
      RunWithSong(i);
    } else {
      RunFree(i);
    }
    mSteps[size_t(i)] = int8_t(mStep);
  }
  currentStep = mStep;
}

void FxArpeggiator::ShowStep(int frame) {
  const int step = mSteps[size_t(frame)];
  // Before the first step there is nothing to look up, and -1 would read the slot before the lane.
  const auto value = [&](int lane) { return step < 0 ? 0 : mBlock.params[lane + step]; };
  mBlock.arpTranspose = value(kSlotStepPitch);
  mBlock.arpOutputs[kArpLength] = value(kSlotStepGate);
  mBlock.arpOutputs[kArpNote] = mBlock.arpTranspose / 24;
  mBlock.arpOutputs[kArpVelocity] = value(kSlotStepVelocity);
}

// ---- Three clocks: one frame each

void FxArpeggiator::RunByKeys(int frame) {
  // Here the phase only times the gate; however far it runs, it starts no step.
  mPhase += mSettings.rate / mBlock.sampleRate;
  if (mStepWanted) {
    mPhase = 0;
    BeginStep((mStep + 1) % mSettings.steps, frame);
  }
  EndGate(mPhase, frame);
}

void FxArpeggiator::RunWithSong(int frame) {
  const double beat =
      mBlock.time.beat + frame * mBlock.time.tempo / 60 / mBlock.sampleRate + kRounding;
  const double position = ApplySwing(std::max(beat, 0.0) / mSettings.beats, mSettings.swing);
  const double step = std::floor(position);
  // Any difference counts, not just a later step, so a song that jumps back begins a step too.
  // With 16 steps, song step 17 plays step 1.
  if (step != mSongStep) {
    mSongStep = step;
    BeginStep(int(std::fmod(step, mSettings.steps)), frame);
  }
  mPhase = position - step;
  EndGate(mPhase, frame);
}

void FxArpeggiator::RunFree(int frame) {
  double length = 1;
  // At full swing even steps last 1.3 and odd ones 0.7, so a pair still lasts 2.
  if (mSettings.swing > kLeastSwing) length += (mStep & 1 ? -0.3 : 0.3) * mSettings.swing;
  mPhase += mSettings.rate / mBlock.sampleRate;
  if (mStepWanted || mPhase >= length) {
    // What the phase ran over is kept, or each step would begin a little late and the rate would
    // drift.
    mPhase = mStepWanted ? 0 : mPhase - length;
    BeginStep((mStep + 1) % mSettings.steps, frame);
  }
  EndGate(mPhase / length, frame);
}

// ---- Steps

// Whether the step that runs sounds on into the next one.
bool FxArpeggiator::IsTied() const {
  // The last of all steps never ties, and no step ties into a rest, since nothing would end the
  // note there.
  return mStep >= 0 && mStep < kArpSteps - 1 && StepValue(kSlotStepJoint) > 0.5 &&
         mBlock.params[kSlotStepGate + (mStep + 1) % mSettings.steps] > kRest;
}

void FxArpeggiator::BeginStep(int step, int frame) {
  mStepWanted = false;
  // IsTied looks at the step that runs, so it is asked before mStep changes.
  const bool tied = !mSounding.IsEmpty() && IsTied();
  mStep = step;
  if (mPattern.IsEmpty()) return;
  if (!mAtStart) mPattern.Advance(mSettings.type, mRandom);
  mAtStart = false;
  if (!tied) PlayStep(frame);
}

void FxArpeggiator::PlayStep(int frame) {
  const bool rests = StepValue(kSlotStepGate) <= kRest, chord = mSettings.type == kArpPoly;
  // Legato notes glide: the new one comes before the old one ends.
  const zarvine::KeyList before = mSounding;
  // A key that already sounds can't overlap itself: the note off sent afterwards would end the new
  // note as well. It is released first.
  const bool overlaps = mBlock.IsLegato() && !rests && !before.Contains(mPattern.Current().key);
  if (!overlaps) ReleaseNotes(frame);
  if (rests) return;
  if (chord) {
    for (int i = 0; i < mPattern.Count(); ++i) StartNote(mPattern[i], frame);
  } else {
    StartNote(mPattern.Current(), frame);
  }
  for (int i = 0; overlaps && i < before.Count(); ++i) EndNote(before[i], frame);
  mBlock.stepKey = mPattern.Current().key;
}

void FxArpeggiator::EndGate(double phase, int frame) {
  if (mSounding.IsEmpty()) return;
  const double gate = StepValue(kSlotStepGate);
  // A gate of kFullGate or more is not ended here; the next PlayStep ends the note, or overlaps it
  // when legato.
  if (gate < kFullGate && phase > gate && !IsTied()) ReleaseNotes(frame);
}

void FxArpeggiator::ReleaseNotes(int frame) {
  while (!mSounding.IsEmpty()) EndNote(mSounding[0], frame);
}

void FxArpeggiator::StartNote(const zarvine::ArpPattern::Note& note, int frame) {
  // At least 1, because a MIDI note on with velocity 0 means note off. Velocity 100 in a step of
  // 0.5 plays 50.
  const int velocity = std::clamp(int(note.velocity * StepValue(kSlotStepVelocity)), 1, 127);
  mQueue.Add(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, note.key, velocity, frame));
  mSounding.Add(note.key);
}

void FxArpeggiator::EndNote(int key, int frame) {
  mQueue.Add(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, key, 0, frame));
  mSounding.Remove(key);
}

}  // namespace fxedition
