#pragma once

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"
#include "dsp/SoundReads.h"

namespace zarvine {

// Two places to read and how far the second one has faded in.
struct SplicePositions {
  double oldPos;
  double newPos;
  double weight;  // 0..1
};

// Plays a sample at one pitch while its position moves at another speed: it reads on at the pitch
// and splices over to the wanted position every 20 ms, where the waveforms agree. A voice keeps
// one per read head and calls, for every frame:
//   const SplicePositions at = stretch.Step(ideal, pitchStep, timeStep, sampleRate, framesAt);
//   y = read(at.oldPos) * (1 - at.weight) + read(at.newPos) * at.weight;
// framesAt(first, count, buffer) gives the sample's frames from `first` on, also beyond its ends:
// where they lie, or else written into the buffer.
struct SpliceStretch {
  double stagger = 0;  // part of a grain, so that heads which start together search in turn
  bool active = false;
  double progress = 0;   // source frames read since the grain began
  double oldBase = 0;    // start of the previous grain
  double newBase = 0;    // start of the current grain
  double lastIdeal = 0;  // where the next call is expected
  double lastPitchStep = 0;

  // ideal: wanted source position; pitchStep: source frames per output frame at the wanted pitch,
  // negative backwards; timeStep: advance of `ideal` per call; sampleRate: of the source.
  template <class FramesAt>
  SplicePositions Step(double ideal, double pitchStep, double timeStep, double sampleRate,
                       const FramesAt& framesAt);

  // Many frames at once. FramesLeft returns how many from here on need no new grain and read
  // nothing but this piece; Glide plays up to that many, each added to `out` with its gain.
  // `ideal` are their wanted positions.
  int FramesLeft(double ideal, double pitchStep, double sampleRate, const SoundPiece& sound) const;
  void Glide(const SoundPiece& sound, double sampleRate, const double* ideal, const double* gains,
             int frames, double* out);

 private:
  static constexpr int kLongestGrain = 8192;  // frames
  static double GrainLength(double sampleRate) {
    return std::clamp(0.02 * sampleRate, 16.0, double(kLongestGrain));
  }

  template <class FramesAt>
  static double FindGrainStart(double target, double continuation, double length, double direction,
                               const FramesAt& framesAt);
};

template <class FramesAt>
SplicePositions SpliceStretch::Step(double ideal, double pitchStep, double timeStep,
                                    double sampleRate, const FramesAt& framesAt) {
  const double length = GrainLength(sampleRate);
  const double direction = pitchStep < 0 ? -1 : 1;
  const bool runsOn = active && (pitchStep < 0) == (lastPitchStep < 0) &&
                      std::fabs(ideal - lastIdeal) <= std::max(4 * std::fabs(timeStep), 8.0);
  if (!runsOn) {
    active = true;
    progress = stagger * length;
    newBase = ideal - progress * direction;
    oldBase = newBase - length * direction;
  } else if (progress >= length) {
    progress -= length;
    oldBase = newBase;
    newBase = FindGrainStart(ideal - progress * direction, oldBase + length * direction, length,
                             direction, framesAt);
  }
  const double x = std::clamp(progress / length, 0.0, 1.0);
  const SplicePositions at = {oldBase + (progress + length) * direction,
                              newBase + progress * direction, Smoothstep(x)};
  lastIdeal = ideal + timeStep;
  lastPitchStep = pitchStep;
  progress += std::fabs(pitchStep);
  return at;
}

// The place around `target` whose waveform is most like the one at `continuation`.
template <class FramesAt>
double SpliceStretch::FindGrainStart(double target, double continuation, double length,
                                     double direction, const FramesAt& framesAt) {
  if (!std::isfinite(target + continuation)) return target;
  constexpr int kMore = 12;  // frames are compared eight at a time
  float wantedBuffer[kLongestGrain + kMore], soundBuffer[9 * kLongestGrain / 4 + kMore];
  const double back = direction < 0 ? length : 0, around = length * 17 / 32 + 1;
  const int wantedFirst = int(std::floor(continuation - back));
  const int soundFirst = int(std::floor(target - around - back));
  const float* const wanted = framesAt(wantedFirst, int(length) + 2, wantedBuffer);
  const float* const sound = framesAt(soundFirst, int(length + 2 * around) + kMore, soundBuffer);
  return soundFirst + FindWave(wanted, continuation - wantedFirst, sound, target - soundFirst,
                               length * direction);
}

}  // namespace zarvine
