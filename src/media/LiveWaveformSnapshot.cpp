/*
 * Draws the newest part of a ring of live sound as a fixed number of points, the last one at the
 * right. CurveReader first settles which frames it may use, then tries to end the curve at a
 * marker so that a repeating sound stands still, and then fills the points from right to left in
 * time, each interpolated or summed up from several frames. Points before the usable frames stay
 * empty.
 */
#include "media/LiveWaveformSnapshot.h"

#include <algorithm>
#include <cmath>

#include "dsp/Interpolation.h"

namespace zarvine {

namespace {

constexpr int kLastPoint = WaveformSnapshot::kPoints - 1;
constexpr double kLeastAnchorZoom = 0.5;  // below it single cycles can't be told apart
constexpr double kSameFrame = 0.00001;    // of a frame: no need to interpolate

class CurveReader {
 public:
  // The start is the latest of the wanted frame, the oldest one the ring still holds, and 0. It is
  // computed from mEnd, which is therefore declared first. A zoom that is zero, negative or not
  // finite gives way to the ring's speed.
  CurveReader(const LiveWaveformRing& ring, uint64_t firstFrame, float zoom)
      : mRing(ring),
        mEnd(int64_t(ring.FramesWritten())),
        mStart(std::max<int64_t>({int64_t(std::min(firstFrame, ring.FramesWritten())),
                                  mEnd - LiveWaveformRing::kFrames, 0})),
        mZoom(zoom > 0 && std::isfinite(zoom) ? std::clamp(zoom, 0.05f, 20.0f) : ring.Speed()) {}

  void Read(WaveformSnapshot& snapshot) {
    snapshot = {};
    snapshot.sampleCount = snapshot.endPosition = mEnd;
    if (mStart >= mEnd) return;
    // Short cycles are drawn smoothly, where a few straight pieces would show.
    const double cycle = mRing.MarkerA() - mRing.MarkerB();
    // Cycles of 32 frames or fewer get the smoother curve in full, those of 64 or more none, and
    // 48 gives half. Anchor needs this value for its margins, so it comes first.
    if (mRing.MarkerB() >= 0 && cycle > 0) mSinc = std::clamp((64 - cycle) / 32, 0.0, 1.0);
    double last = double(mEnd - 1);
    snapshot.anchored = Anchor(last);
    if (!snapshot.anchored) mSinc = 0;
    // In points, not frames, unlike the value set above.
    snapshot.endPosition = std::llrint((last + 1) * mZoom);
    for (int i = 0; i < WaveformSnapshot::kPoints; ++i) {
      const double at = last - (kLastPoint - i) / mZoom;
      if (at >= double(mStart)) snapshot.points[size_t(i)] = PointAt(at);
    }
  }

 private:
  using Point = WaveformSnapshot::Point;

  // Moves the right end to the latest start of a cycle that leaves a full curve.
  bool Anchor(double& last) const {
    if (mZoom < kLeastAnchorZoom) return false;
    // Frames kept free on both sides, so that interpolation near the ends finds real neighbours:
    // the cubic curve reads up to 2 ahead, the smoother one more.
    const double before = mSinc > 0 ? 15 : 0, after = mSinc > 0 ? 16 : 2;
    // The first marker that fits is taken; the second is tried when the first lies too near the
    // end or leaves too little before it.
    for (const double marker : {mRing.MarkerA(), mRing.MarkerB()}) {
      const double first = marker - kLastPoint / mZoom - before;
      if (marker < double(mStart) || marker > last - after || first < double(mStart)) continue;
      last = marker;
      return true;
    }
    return false;
  }

  float Value(int64_t frame) const {
    // Frames beyond the ends repeat the outermost one. The upper 16 bits hold the value: 0 is -1,
    // 32767 is 0 and 65534 is 1.
    const uint32_t packed = mRing.Packed(uint64_t(std::clamp(frame, mStart, mEnd - 1)));
    return float(int(packed >> 16) - 32767) / 32767;
  }

  float Interpolated(int64_t frame, float fraction) const {
    if (fraction < kSameFrame) return Value(frame);
    const float cubic = ReadCubicInterpolated(Value(frame - 1), Value(frame), Value(frame + 1),
                                              Value(frame + 2), fraction);
    if (mSinc <= 0) return cubic;
    float taps[kSincTaps];
    for (int t = 0; t < kSincTaps; ++t) taps[t] = Value(frame + t - kSincCentre);
    const float sinc = ReadSincInterpolated(taps, fraction);
    // The blend can overshoot between frames, so it is held within the range.
    return std::clamp(cubic + float(mSinc) * (sinc - cubic), -1.0f, 1.0f);
  }

  Point PointAt(double at) const {
    const double whole = std::floor(at);
    const float line = Interpolated(int64_t(whole), float(at - whole));
    if (mZoom >= 1 || mSinc > 0) return {line, line};
    // Several frames share the point: a bar where they swing, else the peak that would get lost.
    const auto first = int64_t(std::floor(at - 0.5 / mZoom));
    // At a zoom of 0.25 a point at frame 100 covers 98 to 102.
    const auto last = int64_t(std::ceil(at + 0.5 / mZoom));
    const float from = Value(first), to = Value(last);
    float low = from, high = from;
    for (int64_t frame = first + 1; frame <= last; ++frame) {
      const float value = Value(frame);
      low = std::min(low, value);
      high = std::max(high, value);
    }
    const float swing = high - low;
    // A plain slope from 0 to 0.3 swings no more than its ends differ and stays a line. A bar
    // needs 0.05 beyond that, or a swing above 0.15 that crosses zero.
    if (swing > std::abs(to - from) + 0.05f || (swing > 0.15f && low < 0 && high > 0)) {
      return {low, high};
    }
    if (high > from && high > to) return {high, high};
    if (low < from && low < to) return {low, low};
    return {line, line};
  }

  const LiveWaveformRing& mRing;
  const int64_t mEnd, mStart;
  const double mZoom;  // points a frame
  double mSinc = 0;    // how much of the smoother curve
};

}  // namespace

void ReadSnapshot(const LiveWaveformRing& ring, WaveformSnapshot& snapshot, uint64_t firstFrame,
                  float zoom) {
  // The reader is made inside the call, so its range and markers come from the same steady view as
  // the frames.
  ring.Read([&](const LiveWaveformRing& steady) {
    CurveReader(steady, firstFrame, zoom).Read(snapshot);
  });
}

}  // namespace zarvine
