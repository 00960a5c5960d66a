#include "engine/ArpClock.h"

#include <algorithm>
#include <cmath>

#include "dsp/SyncDivisionTable.h"

namespace zarvine {
namespace {

constexpr int kFollowFrames = 256;                         // spans may have any length
constexpr double kRateSeconds = 0.08;                      // in which the rate follows changes
constexpr double kPhaseSeconds = 0.45;                     // in which the phase catches up
constexpr double kStepRounding = 1e-6;                     // a place so near to a step is that step
constexpr double kFrameRounding = 1e-3;                    // the rate is never quite exact
constexpr double kJumpForward = 0.25, kJumpBack = -0.005;  // seconds; more is a jump of the song

}  // namespace

void ArpTransportClock::SetAnchor(double newPhase, double newRate, double songSeconds) {
  phase = mAnchorPhase = newPhase;
  mSmoothedRate = mLastRate = rate = newRate;
  mLastSongTime = mAnchorTime = songSeconds;
  mInitialised = true;
  mFramesLeft = kFollowFrames;
}

void ArpTransportClock::Follow(double beatPosition, double tempo, double stepsPerSecond,
                               bool sync) {
  const double songTime = 60 / UsableTempo(tempo) * beatPosition;
  const double target = std::max(stepsPerSecond, 0.0);
  double goal = std::max(target * songTime, 0.0);
  if (std::abs(goal - std::round(goal)) < kStepRounding) goal = std::round(goal);
  const double passed = songTime - mLastSongTime;
  const bool jumps = !(passed >= kJumpBack && passed <= kJumpForward);
  if (!mInitialised || jumps) return SetAnchor(goal, target, songTime);
  if (!IsDue()) return;
  mFramesLeft = kFollowFrames;
  if (std::abs(target - mLastRate) > 1e-9) {
    mAnchorPhase = phase;
    mLastRate = target;
    mAnchorTime = songTime;
  }
  mSmoothedRate += (1 - std::exp(-std::max(passed, 0.0) / kRateSeconds)) * (target - mSmoothedRate);
  mLastSongTime = songTime;
  // With sync the phase locks to the song's pairs of steps, which swing needs; without, to whole
  // steps from where the rate last changed.
  const double grid = sync ? 2 : 1;
  const double error =
      (sync ? target * songTime : target * (songTime - mAnchorTime) + mAnchorPhase) - phase;
  const double correction = error - grid * std::round(error / grid);
  rate = std::max(correction / kPhaseSeconds + mSmoothedRate, 0.0);
}

double StepPulse::Next(bool newStep, double sampleRate, double stepsPerSecond) {
  mPending += newStep;
  if (mPending > 0) {
    if (mValue > 0.5) {
      mSamplesLeft = 0;
    } else {
      --mPending;
      const double frames = 0.5 * sampleRate / std::max(stepsPerSecond, 0.1);
      mSamplesLeft = std::max(1, int(frames + kFrameRounding));
    }
  }
  mValue = mSamplesLeft >= 1 ? 1 : 0;
  if (mSamplesLeft >= 1) --mSamplesLeft;
  return mValue;
}

}  // namespace zarvine
