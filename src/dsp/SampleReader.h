#pragma once

#include <algorithm>

#include "dsp/SoundCopies.h"

namespace zarvine {

struct StretchCache;

// A view of decoded audio that reads between its frames. Copied freely, owns nothing; the frames
// must outlive it. Never allocates.
//   SampleReader reader{left, right, frames, sampleRate, reverse};
//   y = reader.Read(reader.left, position);
struct SampleReader {
  const float* left = nullptr;   // null: no sample
  const float* right = nullptr;  // null: mono
  int frames = 0;
  double sampleRate = 0;  // Hz
  bool reverse = false;   // positions count from the end
  // For a view that is passed faster than it was recorded; see SoundCopies.
  const SoundCopies *leftCopies = nullptr, *rightCopies = nullptr;
  int softness = 0;  // above 0 the copies are there

  // The channel at a frame position; 0 outside 0 <= x < frames.
  float Read(const float* channel, double x) const;
  bool Covers(double x) const {
    const double frame = reverse ? frames - 1 - x : x;
    return frame >= 0 && frame < frames;
  }

  // Plays the view at its own pitch while moving through it `speed` times as fast. The caller
  // keeps one cache per playing item and calls this for every output frame with the time in
  // source frames since the item's start, the time until the next call, and the source frame at
  // which the item starts. A jump in time restarts the stretch at the new place.
  static void ReadStretched(StretchCache& cache, const SampleReader& view, double time,
                            double timeStep, double offset, double speed, float& left,
                            float& right);

  // Where the cache's next grain should start so that it joins the previous one; `ideal` is where
  // time alone would put it.
  static double FindGrainStart(const StretchCache& cache, double ideal, bool& onTransient);

  // Frame of the strongest onset between two positions, or -1.
  static double FindTransient(const SampleReader& view, double from, double to);

  bool operator==(const SampleReader&) const = default;
};

inline float SampleReader::Read(const float* channel, double x) const {
  if (reverse) x = frames - 1 - x;
  if (!channel || !(x >= 0 && x < frames)) return 0;
  if (softness > 0) {
    const SoundCopies& copies = channel == left ? *leftCopies : *rightCopies;
    return float(ReadSound(copies.PieceAt(softness, x, false), x));
  }
  const int i = int(x), first = i - kSincBefore;
  if (first >= 0 && first + kSincFrames <= frames) return float(ReadSound(channel + first, x - i));
  float around[kSincFrames];  // at an end, which goes on as it is
  for (int k = 0; k < kSincFrames; ++k) around[k] = channel[std::clamp(first + k, 0, frames - 1)];
  return float(ReadSound(around, x - i));
}

}  // namespace zarvine
