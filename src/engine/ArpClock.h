#pragma once

#include <cstdint>

namespace zarvine {

// A step count that follows the song: jumps with it, but smooths small deviations and changes of
// rate, so that steps never stumble.
class ArpTransportClock {
 public:
  // At the start of each span and whenever it IsDue.
  void Follow(double beatPosition, double tempo, double stepsPerSecond, bool sync);
  bool IsDue() const { return mFramesLeft <= 0; }
  void Move(double sampleRate) {  // by a frame
    phase += rate / sampleRate;
    --mFramesLeft;
  }
  void Forget() { *this = ArpTransportClock(); }  // takes the song's place with the next span

  double phase = 0;  // steps since the song's start
  double rate = 0;   // at which it moves: steps per second

 private:
  void SetAnchor(double newPhase, double newRate, double songSeconds);

  int mFramesLeft = 0;  // until it looks where the song is
  double mSmoothedRate = -1, mLastRate = -1;
  double mLastSongTime = 0, mAnchorTime = 0;  // seconds
  double mAnchorPhase = 0;
  bool mInitialised = false;
};

// The "Step" output of an arpeggiator: 1 for half a step after each new one. Steps that come too
// fast queue up, with one frame of 0 between them.
class StepPulse {
 public:
  double Next(bool newStep, double sampleRate, double stepsPerSecond);
  void Clear() { *this = StepPulse(); }
  double Value() const { return mValue; }
  // Frames after which the value may change by itself; kNever without a pulse.
  int FramesLeft() const { return mPending > 0 ? 0 : mValue > 0.5 ? mSamplesLeft : kNever; }
  static constexpr int kNever = 1 << 30;

 private:
  double mValue = 0;
  int mSamplesLeft = 0;
  int64_t mPending = 0;
};

}  // namespace zarvine
