#include "engine/fx/FXReverb.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace zarvine {

namespace {

// Samples at 44.1 kHz and size 1.
constexpr double kCombTuning[] = {1116, 1356, 1422, 1617, 1188, 1277, 1491, 1557};
constexpr double kAllpassTuning[] = {225, 341, 441, 556};
constexpr double kDiffuserTuning = 150;
constexpr double kCombSpread = 23, kAllpassSpread = 37;  // the right side is longer

constexpr double kTypeSize[] = {1.5, 0.8, 1.1, 0.5, 1.6};  // by FXReverb::Type
constexpr double kLeastSize = 0.1, kMostSize = 5;
constexpr double kMostPreDelayMs = 200;
constexpr double kSwing = 35;  // samples that an LFO moves a comb by, at full depth
constexpr double kRightSwing = 1.05;
constexpr double kShortestDelay = 10;
constexpr double kShiftSeconds = 0.04, kShiftCycle = 0.05;

constexpr int kMargin = 64;  // slots beyond a ring's length, for the swing and the reading

// A ring's first slots stand behind its end once more, so that a block can be read from anywhere
// without a look at the end. The rest of the gap keeps rings, all written at the same position,
// from meeting in one line of the cache.
constexpr int kRepeated = 72;
constexpr int kGap = kRepeated + 16;

// The ring `delay` samples before position `at`, between two samples by a straight line.
double ReadBetween(const double* slots, int64_t mask, int64_t at, double delay) {
  const int whole = int(delay) + 1;
  const double a = slots[(at - whole) & mask], b = slots[(at - whole + 1) & mask];
  return a + (b - a) * (whole - delay);
}

// The same for a block, by Catmull-Rom. The delays move slowly: each stretch between the same two
// samples is one plain loop.
void ReadMoving(const double* slots, int64_t mask, int64_t at, const double* delays,
                double* __restrict out, int frames) {
  for (int i = 0; i < frames;) {
    const int whole = int(delays[i]) + 1;
    int end = i + 1;
    while (end < frames && int(delays[end]) + 1 == whole) ++end;
    const double* p = slots + ((at + i - whole - 1) & mask);
    for (; i < end; ++i, ++p) {
      const double f = whole - delays[i];
      out[i] =
          p[1] +
          0.5 * f *
              (p[2] - p[0] +
               f * (2 * p[0] - 5 * p[1] + 4 * p[2] - p[3] + f * (3 * (p[1] - p[2]) + p[3] - p[0])));
    }
  }
}

void Write(double* slots, int64_t mask, int64_t at, const double* in, int frames) {
  const int64_t start = at & mask;
  if (start >= kRepeated && start + frames <= mask + 1) {
    std::copy_n(in, frames, slots + start);
    return;
  }
  for (int i = 0; i < frames; ++i) {
    const int64_t slot = (at + i) & mask;
    slots[slot] = in[i];
    if (slot < kRepeated) slots[slot + mask + 1] = in[i];
  }
}

}  // namespace

void FXReverb::Init(double sampleRate) {
  if (sampleRate <= 0) sampleRate = 44100;
  if (sampleRate != mSampleRate) {
    mSampleRate = sampleRate;
    Reserve();
  }
  Clear();
}

template <typename F>
void FXReverb::ForEachRing(F&& use) {
  use(mPreDelayRing);
  for (Ring& ring : mDiffusers) use(ring);
  for (Ring& ring : mCombs) use(ring);
  for (auto& side : mAllpasses) {
    for (Ring& ring : side) use(ring);
  }
  for (Ring& ring : mShifters) use(ring);
}

// Memory for the largest size at this rate, so that no change of settings allocates.
void FXReverb::Reserve() {
  SetLengths(kMostSize, kShimmer);
  size_t slots = 0;
  ForEachRing([&](Ring& ring) {
    ring.start = slots;
    slots += size_t(ring.mask) + 1 + kGap;
  });
  mMemory = ZeroPages(slots * sizeof(double));
  mPosition = 0;
}

void FXReverb::SetLengths(double size, int type) {
  const double rate = mSampleRate / 44100;
  mSizeFactor = size * (type >= 0 && type <= kShimmer ? kTypeSize[type] : 1);

  const auto set = [](Ring& ring, double length) {
    ring.length = length;
    ring.mask = int64_t(std::bit_ceil(unsigned(length) + kMargin)) - 1;
  };
  set(mPreDelayRing, kMostPreDelayMs * 0.001 * mSampleRate);
  for (int i = 0; i < kDiffusers; ++i) {
    const double whole = std::max(std::floor(rate * kDiffuserTuning * (i + 1) * size), 2.0);
    set(mDiffusers[i], std::min(0.1 * whole + 5, whole - 1));
  }
  for (int c = 0; c < kCombs; ++c) {
    const double length = std::floor(rate * kCombTuning[c % kLfos] * mSizeFactor);
    set(mCombs[c],
        std::max(length, kShortestDelay) + (c < kLfos ? 0 : std::floor(kCombSpread * rate)));
  }
  for (int side = 0; side < 2; ++side) {
    for (int i = 0; i < kAllpasses; ++i) {
      const double length = std::floor(rate * kAllpassTuning[i] * mSizeFactor);
      set(mAllpasses[side][i], std::max(length, 1.0) + side * std::floor(kAllpassSpread * rate));
    }
    set(mShifters[side], kShiftSeconds * mSampleRate);
  }

  // Reading looks two samples further than the delay.
  const double shortest = std::max(mCombs[0].length - kRightSwing * kSwing, kShortestDelay);
  mLongestBlock = std::min(kBlock, int(shortest) - 2);
}

// Costs no more than what was written since the last time.
void FXReverb::Clear() {
  if (mPosition > 0) {
    ForEachRing([&](Ring& ring) {
      const int64_t size = ring.mask + 1;
      std::fill_n(Slots(ring), std::min(mPosition, size), 0.0);
      std::fill_n(Slots(ring) + size, kRepeated, 0.0);
    });
  }
  mPosition = 0;
  mRoomSize = mSize;
  SetLengths(mSize, mType);
  std::fill_n(mCombFilter, kCombs, 0.0);
  for (double* state : {mLfoTarget, mLfoSmooth1, mLfoSmooth2}) std::fill_n(state, kLfos, 0.0);
  for (int side = 0; side < 2; ++side) mSpringLow[side] = mSpringHigh[side] = 0;
  mLfoPhase = mShiftPhase = 0;
  mLfoNext = 0;
  mStale = true;
}

void FXReverb::SetParam(int index, double value) {
  const auto store = [this](double& setting, double to) {
    mStale |= setting != to;
    setting = to;
  };
  switch (index) {
    case kDecay:
      return store(mDecay, value);
    case kDamp:
      return store(mDamp, value / 100);
    case kPreDelay:
      return store(mPreDelayMs, value);
    case kDiffusion:
      return store(mDiffusion, value / 100);
    case kModSpeed:
      return store(mModSpeed, value / 5);
    case kMix:
      mMix = value / 100;
      return;
    case kModDepth:
      mModDepth = value / 100;
      return;
    case kWidth:
      mWidth = value / 100;
      return;
    // Another room: the tail of the old one can't go on in it.
    case kSize:
      mSize = std::clamp(value, kLeastSize, kMostSize);
      if (std::abs(mSize - mRoomSize) > 0.1) Clear();
      return;
    case kType:
      if (std::lround(value) != mType) {
        mType = int(std::lround(value));
        Clear();
      }
      return;
  }
}

void FXReverb::Prepare() {
  mMemory.Touch();
  Update();
}

void FXReverb::Update() {
  if (!mStale) return;
  mStale = false;
  mPreDelay = std::clamp(mPreDelayMs * 0.001 * mSampleRate, 1.0, mPreDelayRing.length);
  mLfoStep = (2 * mModSpeed + 0.1) / mSampleRate;
  mLfoFollow = (0.15 * mModSpeed + 0.05) * 100 / mSampleRate;
  // A comb of middle length falls by 60 dB within the decay time.
  mFeedback = std::min(std::pow(10, -3 * 1350 * mSizeFactor / (44100 * mDecay)), 0.9999);
}

void FXReverb::Render(double* left, double* right, int frames) {
  if (mMix < kLeastMix) return;
  Update();
  for (int done = 0; done < frames;) {
    const int count = std::min(mLongestBlock, frames - done);
    RenderBlock(left + done, right + done, count);
    done += count;
  }
}

void FXReverb::RenderBlock(double* left, double* right, int frames) {
  Signal in[2], wet[2];
  Swing swing;
  Diffuse(left, right, in[0], frames);
  std::copy_n(in[0], frames, in[1]);
  Modulate(swing, frames);
  if (mType == kSpring) {
    for (int side = 0; side < 2; ++side) RunAllpasses(side, in[side], frames);
    RunCombs(in, swing, wet, frames);
    for (int side = 0; side < 2; ++side) Spring(side, wet[side], frames);
  } else {
    RunCombs(in, swing, wet, frames);
    for (int side = 0; side < 2; ++side) RunAllpasses(side, wet[side], frames);
  }
  for (int i = 0; i < frames; ++i) {
    const double middle = (wet[0][i] + wet[1][i]) / 2;
    const double apart = (wet[1][i] - wet[0][i]) / 2 * mWidth;
    wet[0][i] = middle - apart;
    wet[1][i] = middle + apart;
  }
  if (mType == kShimmer) Shimmer(wet, frames);
  for (int i = 0; i < frames; ++i) {
    left[i] = (1 - mMix) * left[i] + mMix * wet[0][i];
    right[i] = (1 - mMix) * right[i] + mMix * wet[1][i];
  }
  mPosition += frames;
}

void FXReverb::Diffuse(const double* left, const double* right, Signal& out, int frames) {
  double* past = Slots(mPreDelayRing);
  for (int i = 0; i < frames; ++i) {
    const int64_t at = mPosition + i;
    past[at & mPreDelayRing.mask] = (left[i] + right[i]) / 2;
    out[i] = 0.015 * ReadBetween(past, mPreDelayRing.mask, at + 1, mPreDelay);
  }
  const double gain = 0.7 * mDiffusion;
  for (const Ring& ring : mDiffusers) {
    double* slots = Slots(ring);
    for (int i = 0; i < frames; ++i) {
      const int64_t at = mPosition + i;
      const double late = ReadBetween(slots, ring.mask, at, ring.length);
      slots[at & ring.mask] = gain * late + out[i];
      out[i] = late - gain * out[i];
    }
  }
}

void FXReverb::Modulate(Swing& swing, int frames) {
  const double depth = mModDepth * kSwing;
  for (int i = 0; i < frames; ++i) {
    mLfoPhase += kLfos * mLfoStep;
    if (mLfoPhase >= 1) {
      mLfoPhase -= 1;
      mLfoNext = (mLfoNext + kLfos - 1) % kLfos;
      mRandom ^= mRandom << 13;
      mRandom ^= mRandom >> 17;
      mRandom ^= mRandom << 5;
      mLfoTarget[mLfoNext] = (mRandom & 0x7fffffff) * 0x1p-30 - 1;
    }
    for (int k = 0; k < kLfos; ++k) {
      mLfoSmooth1[k] += mLfoFollow * (mLfoTarget[k] - mLfoSmooth1[k]);
      mLfoSmooth2[k] += mLfoFollow * (mLfoSmooth1[k] - mLfoSmooth2[k]);
      swing[i][k] = mLfoSmooth2[k] * depth;
    }
  }
}

// No comb answers within a block, so all can be read before any is written.
void FXReverb::RunCombs(const Signal (&in)[2], const Swing& swing, Signal (&out)[2], int frames) {
  Signal signals[kCombs], delays;
  for (Signal& side : out) std::fill_n(side, frames, 0.0);
  for (int c = 0; c < kCombs; ++c) {
    const int side = c / kLfos;
    const int lfo = (c + 3 * side) % kLfos;
    const double depth = side ? kRightSwing : 1;
    for (int i = 0; i < frames; ++i) {
      delays[i] = std::max(mCombs[c].length + depth * swing[i][lfo], kShortestDelay);
    }
    ReadMoving(Slots(mCombs[c]), mCombs[c].mask, mPosition, delays, signals[c], frames);
    for (int i = 0; i < frames; ++i) out[side][i] += signals[c][i];
  }
  // Frame by frame through all of them: a single filter would wait for its own last result.
  for (int i = 0; i < frames; ++i) {
    for (int c = 0; c < kCombs; ++c) {
      mCombFilter[c] = mCombFilter[c] * mDamp + signals[c][i] * (1 - mDamp);
      signals[c][i] = mCombFilter[c] * mFeedback + in[c / kLfos][i];
    }
  }
  for (int c = 0; c < kCombs; ++c) {
    Write(Slots(mCombs[c]), mCombs[c].mask, mPosition, signals[c], frames);
  }
}

void FXReverb::RunAllpasses(int side, Signal& signal, int frames) {
  const double feedback = mType == kSpring ? 0.75 : 0.5;
  for (const Ring& ring : mAllpasses[side]) {
    double* slots = Slots(ring);
    const int64_t length = int64_t(ring.length);
    for (int i = 0; i < frames; ++i) {
      const int64_t at = mPosition + i;
      const double late = slots[(at - length) & ring.mask];
      slots[at & ring.mask] = feedback * late + signal[i];
      signal[i] = late - feedback * signal[i];
    }
  }
}

// A spring passes neither the highest nor the lowest.
void FXReverb::Spring(int side, Signal& signal, int frames) {
  for (int i = 0; i < frames; ++i) {
    mSpringLow[side] += 0.5 * (signal[i] - mSpringLow[side]);
    signal[i] = mSpringLow[side] - mSpringHigh[side];
    mSpringHigh[side] += 0.02 * signal[i];
  }
}

// Mixes in the same sound at another pitch: two readers fall behind the signal in turns, each
// silent while it jumps back.
void FXReverb::Shimmer(Signal (&signal)[2], int frames) {
  const double longest = kShiftSeconds * mSampleRate, step = 1 / (kShiftCycle * mSampleRate);
  for (int i = 0; i < frames; ++i) {
    mShiftPhase += step;
    if (mShiftPhase >= 1) mShiftPhase -= 1;
    const double other = mShiftPhase < 0.5 ? mShiftPhase + 0.5 : mShiftPhase - 0.5;
    const double weight = (1 - std::cos(2 * M_PI * mShiftPhase)) / 2;
    const int64_t at = mPosition + i;
    for (int side = 0; side < 2; ++side) {
      const int64_t mask = mShifters[side].mask;
      double* slots = Slots(mShifters[side]);
      const double shifted = weight * ReadBetween(slots, mask, at, mShiftPhase * longest) +
                             (1 - weight) * ReadBetween(slots, mask, at, other * longest);
      slots[at & mask] = signal[side][i];
      signal[side][i] = 0.6 * signal[side][i] + 0.4 * shifted;
    }
  }
}

}  // namespace zarvine
