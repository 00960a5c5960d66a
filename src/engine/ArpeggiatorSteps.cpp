// When the arpeggiator moves to its next step, when it plays it, and when a note's gate ends.
#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/SyncDivisionTable.h"
#include "engine/Arpeggiator.h"

namespace zarvine {
namespace {

constexpr double kFullGate = 0.99;  // from here on a note holds into the next step
// Sums that miss a step or the end of its gate by rounding would put it a frame off in some buffer
// sizes.
constexpr double kStepRounding = 1e-7;

// Swing stretches the first step of each pair by up to 60 % and shortens the second.
double ApplySwing(double phase, double swing) {
  if (swing <= 0.001) return phase;
  const double first = 1 + 0.6 * swing, pair = 2 * std::floor(phase / 2), x = phase - pair;
  return x < first ? pair + x / first : pair + 1 + (x - first) / (2 - first);
}

}  // namespace

void Arpeggiator::BeginBlock(int frames, const SongTurn& turn) {
  mBlock = {frames, 0, state.beatPosition, turn};
  state.arp.heldUntil = mPattern.IsEmpty() ? 0 : frames;
  state.arp.playsChords = Type() == kArpPoly;  // others ask before their first steps
  if (frames < 1) return;
  PublishOutputs(0);
  if (mStepOutput.size() < size_t(frames)) mStepOutput.resize(size_t(frames));
  std::fill_n(mStepOutput.begin(), frames, mPosition.pulse.Value());
}

void Arpeggiator::PlayTo(int last) {
  if (!state.arp.on) return mInput.clear();
  const auto runTo = [&](int frame) {
    SongTurn& turn = mBlock.turn;
    if (turn.frame >= 0 && turn.frame <= frame) {
      RunSpan(turn.frame);
      mBlock.beat = turn.beat;
      if (turn.isJump) ResyncToTransport();
      turn.frame = -1;
    }
    RunSpan(frame);
  };
  size_t taken = 0;
  for (; taken < mInput.size() && mInput[taken].message.offset < last; ++taken) {
    const int at = std::max(mBlock.done, mInput[taken].message.offset);
    runTo(at);
    const bool wasHeld = !mPattern.IsEmpty();
    Handle(mInput[taken]);
    if (!mPattern.IsEmpty()) {
      state.arp.heldUntil = mBlock.frames;
    } else {
      if (wasHeld) state.arp.heldUntil = at;
      mPosition.delayed.pending = false;
      ReleaseNotes(at);
    }
  }
  runTo(last);
  mInput.erase(mInput.begin(), mInput.begin() + ptrdiff_t(taken));
  if (last < mBlock.frames) {
    const double value = mPosition.pulse.Value();
    const auto next = mStepOutput.begin() + last;
    if (*next != value) std::fill(next, mStepOutput.begin() + mBlock.frames, value);
    return;
  }
  for (Input& input : mInput) input.message.offset -= mBlock.frames;
}

int Arpeggiator::NextTrigger(int end, bool outputs) const {
  if (!state.arp.on) return end;
  if (!mInput.empty()) end = std::clamp(mInput.front().message.offset, mBlock.done, end);
  if (outputs) end = std::min(end, mBlock.done + mPosition.pulse.FramesLeft());
  const bool isDirect = Type() == kArpUnlocked;
  bool high = mPosition.triggerHigh;
  for (int frame = mBlock.done + mPosition.deafFrames; frame < end; ++frame) {
    if (isDirect && DirectStep(frame) != mPosition.step) return frame;
    const bool wasHigh = std::exchange(high, IsTriggerHigh(frame, high));
    if (!isDirect && high && !wasHigh) return frame;
  }
  return end;
}

double Arpeggiator::StepRate() const {
  if (settings.sync) {
    const double knob = std::log(settings.rate / 0.1) / std::log(1000.0) + mRoot->rateMod;
    return UsableTempo(state.tempo) / 60 / SyncDivisionAt(knob).beats;
  }
  if (std::abs(mRoot->rateMod) <= 0.001) return settings.rate;
  return std::clamp(settings.rate + 99.9 * mRoot->rateMod, 0.1, 100.0);
}

int Arpeggiator::StepCount() const {
  return std::clamp(settings.steps + int(15 * mRoot->stepsMod), 1, kArpSteps);
}

int Arpeggiator::Type() const {
  return std::clamp(settings.type + int(9 * mRoot->typeMod), 0, kArpTypes - 1);
}

void Arpeggiator::RunSpan(int last) {
  const int first = mBlock.done;
  if (first >= last) return;
  const double swing = settings.swing + mRoot->swingMod + masterSwing;
  const Span span{first, last, StepRate(), StepCount(), Type(), std::clamp(swing, 0.0, 1.0)};
  if (mPattern.IsEmpty()) {
    ReleaseNotes(first);
    mPosition.restartPending = false;
  }

  if (span.type == kArpUnlocked && IsTriggered()) {
    RunDirect(span);
  } else if (span.type == kArpStepTrigger || IsTriggered()) {
    RunTriggered(span);
  } else if (settings.keyStep) {
    RunKeyStep(span);
  } else if (settings.clockMode == kArpKeyReset) {
    RunFree(span);
  } else {
    RunWithTransport(span);
  }
  mBlock.done = last;
  mBlock.beat += (last - first) * std::max(state.tempo, 10.0) / (60 * state.sampleRate);
}

// ---- Pieces that the clocks share

void Arpeggiator::SetStep(const Span& span, int step) {
  mStepSet = true;
  mPosition.step = std::max(step, 0);
  state.arp.noteOffset =
      settings.stepPitch[mPosition.step % span.steps] + mPosition.noteRandomOffset;
}

void Arpeggiator::AdvanceStep(const Span& span) {
  SetStep(span, (mPosition.step + 1) % span.steps);
  mPattern.Advance(span.type, mPosition.random);
}

void Arpeggiator::ReleaseForNext(const Span& span, int frame) {
  if (!IsLegato() || span.type == kArpPoly) ReleaseNotes(frame);
}

void Arpeggiator::WritePulse(int frame, bool newStep, double rate) {
  const double before = mPosition.pulse.Value();
  const double pulse = mPosition.pulse.Next(newStep, state.sampleRate, rate);
  mStepOutput[frame] = pulse;
  const bool steps = mStepSet;
  if (steps || pulse != before) PublishOutputs(frame);
  if (steps && !IsIdle()) BringFollowers(frame);
}

// `position` is how much of the step has passed.
void Arpeggiator::EndGate(int frame, double position, bool joinHolds) {
  if (mPosition.sounding.IsEmpty() || mPattern.IsEmpty()) return;
  const int step = std::max(mPosition.step, 0) % kArpSteps;
  const double length =
      std::clamp(settings.stepGate[step] + mPosition.lengthRandomOffset, 0.01, kFullGate);
  if (position <= length + kStepRounding || length >= kFullGate ||
      (joinHolds && settings.stepJoin[step]))
    return;
  ReleaseNotes(frame);
}

double Arpeggiator::TriggerValue(int frame) const {
  const size_t i = size_t(frame);
  const std::vector<double>& lane = mRoot->stepTriggerLane;
  return i < lane.size() ? lane[i] : double(mRoot->stepTriggerValue);
}

bool Arpeggiator::IsTriggerHigh(int frame, bool before) const {
  const double value = TriggerValue(frame);
  return value >= 0.55 || (before && value > 0.45);
}

// Once in each frame.
bool Arpeggiator::HearsTrigger() {
  if (mPosition.deafFrames == 0) return true;
  --mPosition.deafFrames;
  return false;
}

int Arpeggiator::DirectStep(int frame) const {
  const int steps = StepCount();
  return std::min(int(steps * std::clamp(TriggerValue(frame), 0.0, 1.0)), steps - 1);
}

// ---- "Transpt" and "StepRes": steps lie on the song's grid

void Arpeggiator::RunWithTransport(const Span& span) {
  Position& at = mPosition;
  const double beatsPerFrame = std::max(state.tempo, 10.0) / (60 * state.sampleRate);
  for (int frame = span.first; frame < span.last; ++frame) {
    if (frame == span.first || at.clock.IsDue()) {
      const double beat = mBlock.beat + (frame - span.first) * beatsPerFrame;
      at.clock.Follow(beat, state.tempo, span.rate, settings.sync);
    }
    const double phase = ApplySwing(std::max(at.clock.phase, 0.0), span.swing);
    const int count = int(std::min(phase + kStepRounding, 1e9));
    at.stepPhase = std::max(phase - count, 0.0);
    const bool newCount = count != at.lastStepCount;
    if (newCount) TransportStep(span, frame, count);
    if (at.delayed.pending && --at.delayed.countdown < 1) PlayDelayedStep(span, frame);
    EndGate(frame, at.stepPhase, true);
    const double rate = at.clock.rate;
    at.clock.Move(state.sampleRate);
    WritePulse(frame, newCount, rate);
  }
}

void Arpeggiator::TransportStep(const Span& span, int frame, int count) {
  Position& at = mPosition;
  int target = (at.stepOffset + count) % span.steps;
  bool requantised = false, firstWait = false;
  if (settings.clockMode == kArpStepReset && at.stepResetPending && !mPattern.IsEmpty() &&
      at.lastStepCount != -1) {
    at.stepResetPending = false;
    at.stepOffset = (span.steps - count % span.steps) % span.steps;
    target = 0;
    at.delayed.pending = false;
    requantised = true;
  } else {
    if (at.delayed.pending) PlayDelayedStep(span, frame);
    firstWait =
        at.lastStepCount == -1 && settings.clockMode == kArpStepReset && at.stepResetPending;
  }

  // With one step the target never changes, yet each count is a new step.
  const bool changed =
      target != at.step || at.lastStepCount == -1 || requantised || span.steps == 1;
  const int oldStep = at.step, oldCount = at.lastStepCount;
  at.lastStepCount = count;
  SetStep(span, target);
  if (mPattern.IsEmpty() || firstWait || (!changed && !at.restartPending)) return;

  const bool restart = at.restartPending || oldCount == -1 || requantised;
  at.restartPending = false;
  const bool joined = !restart && settings.stepJoin[std::max(oldStep, 0) % span.steps] &&
                      settings.stepGate[target] > 0.001;
  if (restart) {
    mPattern.ResetPosition(settings.type);
  } else {
    mPattern.Advance(span.type, at.random);
  }

  const double lateness = std::clamp(mRoot->speedRandom + mRoot->speedRandomMod, 0.0, 1.0);
  if (lateness > 0.001 && !restart) return DelayStep(lateness, joined);
  if (!joined) ReleaseForNext(span, frame);
  PlayStep(span, frame, !joined);
}

// Up to 0.2 s late, and more for steps slower than one a second.
void Arpeggiator::DelayStep(double lateness, bool joined) {
  const double most = lateness * ((1 - std::clamp<double>(settings.rate, 0, 1)) * 4.8 + 0.2);
  auto& delayed = mPosition.delayed;
  delayed.pending = true;
  delayed.joined = joined;
  delayed.countdown = int(int(most * state.sampleRate) * mPosition.random.Draw());
}

void Arpeggiator::PlayDelayedStep(const Span& span, int frame) {
  mPosition.delayed.pending = false;
  if (!mPosition.delayed.joined) ReleaseForNext(span, frame);
  PlayStep(span, frame, !mPosition.delayed.joined);
}

// ---- "KeyRes": steps run from the last key press

void Arpeggiator::RunFree(const Span& span) {
  Position& at = mPosition;
  for (int frame = span.first; frame < span.last; ++frame) {
    double length = 1;
    if (span.swing > 0.001) length = 1 + (at.step % 2 == 0 ? 0.3 : -0.3) * span.swing;
    const double stepLength = length * at.speedScale;
    at.stepPhase += span.rate / state.sampleRate;
    const bool newStep = at.stepPhase >= stepLength || at.restartPending;
    if (newStep) {
      const bool forced = at.restartPending;
      at.restartPending = false;
      if (at.stepPhase >= stepLength) at.stepPhase -= stepLength;
      if (mPattern.IsEmpty()) {
        SetStep(span, (at.step + 1) % span.steps);
      } else {
        const bool joined = !forced && settings.stepJoin[std::max(at.step, 0) % kArpSteps];
        if (!joined) ReleaseForNext(span, frame);
        if (forced) {
          mPattern.ResetPosition(settings.type);
        } else {
          AdvanceStep(span);
        }
        PlayStep(span, frame, !joined);
      }
    }
    EndGate(frame, span.swing > 0.001 ? at.stepPhase / stepLength : at.stepPhase, true);
    WritePulse(frame, newStep, span.rate);
  }
}

// ---- "KeySt": a step for each key press

void Arpeggiator::RunKeyStep(const Span& span) {
  Position& at = mPosition;
  const bool newStep = at.restartPending && !mPattern.IsEmpty();
  if (newStep) {
    at.restartPending = false;
    ReleaseForNext(span, span.first);
    AdvanceStep(span);
    PlayStep(span, span.first, true);
  }
  const int step = std::max(at.step, 0) % kArpSteps;
  const double gate = settings.stepGate[step];
  const bool ends = !mPattern.IsEmpty() && !settings.stepJoin[step] && gate < kFullGate;
  for (int frame = span.first; frame < span.last; ++frame) {
    at.stepPhase += span.rate / state.sampleRate;
    if (ends && gate < at.stepPhase) ReleaseNotes(frame);
    WritePulse(frame, newStep && frame == span.first, span.rate);
  }
}

// ---- "StepTrig": a rising signal steps, a falling one ends the note

void Arpeggiator::RunTriggered(const Span& span) {
  Position& at = mPosition;
  for (int frame = span.first; frame < span.last; ++frame) {
    const bool wasHigh = at.triggerHigh;
    if (HearsTrigger()) at.triggerHigh = IsTriggerHigh(frame, wasHigh);
    const bool starts = at.restartPending || at.stepResetPending;
    const bool newStep = (at.triggerHigh && !wasHigh) || (starts && !IsTriggered());
    if (newStep) {
      at.deafFrames = mRoot->triggerPause;
      at.restartPending = at.stepResetPending = false;
      if (!mPattern.IsEmpty()) ReleaseForNext(span, frame);
      AdvanceStep(span);
      if (starts) mPattern.ResetPosition(span.type);
      if (!mPattern.IsEmpty()) {
        at.stepPhase = 0;
        PlayStep(span, frame, true);
      }
    } else if (wasHigh && !at.triggerHigh && !mPattern.IsEmpty()) {
      ReleaseNotes(frame);
    }
    at.stepPhase += span.rate / state.sampleRate;
    EndGate(frame, at.stepPhase, false);
    WritePulse(frame, newStep, span.rate);
  }
}

// ---- "Unlocked": the signal selects the step

void Arpeggiator::RunDirect(const Span& span) {
  Position& at = mPosition;
  for (int frame = span.first; frame < span.last; ++frame) {
    const int target = HearsTrigger() ? DirectStep(frame) : at.step;
    const bool newStep = target != at.step;
    const bool starts = at.restartPending || at.stepResetPending;
    if (newStep || starts) {
      at.deafFrames = mRoot->triggerPause;
      at.restartPending = at.stepResetPending = false;
      if (!mPattern.IsEmpty() && !IsLegato()) ReleaseNotes(frame);
      SetStep(span, target);
      if (!mPattern.IsEmpty()) {
        at.stepPhase = 0;
        starts ? mPattern.ResetPosition(span.type) : mPattern.Advance(span.type, at.random);
        PlayStep(span, frame, true);
      }
    }
    at.stepPhase += span.rate / state.sampleRate;
    EndGate(frame, at.stepPhase, false);
    WritePulse(frame, newStep, span.rate);
  }
}

}  // namespace zarvine
