#include "engine/fx/FXReverb.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>

#include "dsp/FourByFour.h"
#include "dsp/FrameMath.h"
#include "dsp/ReferenceRate.h"
#include "dsp/SoundReads.h"
#include "dsp/Xorshift.h"
#include "engine/fx/DelayLine.h"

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
constexpr double kRoomFade = 0.01;      // s
constexpr double kPreDelayFade = 0.02;  // s, from one to another
// A new room is silent until its first echoes. While its size is being turned each lasts this long,
// or there would be nothing but beginnings.
constexpr double kLeastRoom = 1;  // s
constexpr double kSwing = 35;     // samples that an LFO moves a comb by, at full depth
constexpr double kRightSwing = 1.05;
constexpr double kShortestDelay = 10;
// The octave above is put together of such pieces. Shorter ones would fit together less in a chord.
constexpr double kShiftSeconds = 0.025;
constexpr int kLongestShift = 2304;  // frames
constexpr double kShiftRoom = 5.2;   // pieces that are looked through for the next one

constexpr double kLeastHz = 7;       // of what enters
constexpr double kMostDamp = 0.999;  // at 1 the combs' filters would hold their last value for ever

constexpr int kMargin = 64;  // slots beyond a ring's length, for the swing and the reading

// A ring's first slots stand behind its end once more, so that a block can be read from anywhere
// without a look at the end. The rest of the gap keeps rings, all written at the same position,
// from meeting in one line of the cache.
constexpr int kRepeated = 72;
constexpr int kGap = kRepeated + 16;

using Lanes = FourDoubles;

ZARVINE_KERNEL Lanes Load(const double* values) {
  Lanes loaded;
  std::memcpy(&loaded, values, sizeof(loaded));
  return loaded;
}

// Between p1 and p2, by Catmull-Rom: a straight line, and how far the signal bends away from it.
template <class V>
ZARVINE_KERNEL V Between(const V& p0, const V& p1, const V& p2, const V& p3, const V& f) {
  const V bend1 = p1 - 0.5 * (p0 + p2), bend2 = p2 - 0.5 * (p1 + p3);
  return p1 + f * (p2 - p1) + (f - f * f) * (bend1 + f * (bend2 - bend1));
}

ZARVINE_KERNEL void Write(double* slots, int64_t mask, int64_t at, const double* in, int frames) {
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

// An allpass whose ring is read `whole` samples back, between two of them by a straight line. It is
// run in pieces that it doesn't answer within.
ZARVINE_KERNEL void RunAllpass(double* slots, int64_t mask, int64_t at, int whole, double fraction,
                               double gain, double* __restrict signal, int frames) {
  const int longest = std::max(1, whole - (fraction > 0));
  for (int done = 0; done < frames;) {
    const int count = std::min(longest, frames - done);
    const double* const past = slots + ((at + done - whole) & mask);
    double in[64];
    const auto run = [&](auto late) {
      for (int i = 0; i < count; ++i) {
        const double x = signal[done + i], old = late(i);
        in[i] = gain * old + x;
        signal[done + i] = old - gain * x;
      }
    };
    if (fraction == 0)
      run([=](int i) { return past[i]; });
    else
      run([=](int i) { return past[i] + (past[i + 1] - past[i]) * fraction; });
    Write(slots, mask, at + done, in, count);
    done += count;
  }
}

}  // namespace

void FXReverb::Init(double sampleRate) {
  if (sampleRate <= 0) sampleRate = 44100;
  if (sampleRate != mSampleRate) {
    mSampleRate = sampleRate;
    Reserve();
  }
  for (DcBlocker& blocker : mBlockers) blocker.SetFrequency(kLeastHz, sampleRate);
  HoldSound(sampleRate);
  Clear();
  mRandom = kSeed;  // a song rendered again sounds the same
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
    // These are read between two samples.
    const double whole =
        std::max(std::floor(kReferenceRate / 44100 * kDiffuserTuning * (i + 1) * size), 2.0);
    set(mDiffusers[i], DelayAtRate(std::min(0.1 * whole + 5, whole - 1), mSampleRate));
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
    set(mShifters[side], kShiftRoom * kShiftSeconds * mSampleRate);
  }

  // Reading looks two samples further than the delay.
  const double shortest = std::max(mCombs[0].length - kRightSwing * kSwing, kShortestDelay);
  mLongestBlock = std::min(kBlock, int(shortest) - 2);
}

// Costs no more than what was written since the last time.
void FXReverb::ClearSound() {
  if (mPosition > 0) {
    ForEachRing([&](Ring& ring) {
      const int64_t size = ring.mask + 1;
      std::fill_n(Slots(ring), std::min(mPosition, size), 0.0);
      std::fill_n(Slots(ring) + size, kRepeated, 0.0);
    });
  }
  mPosition = 0;
  for (DcBlocker& blocker : mBlockers) blocker.Clear();
  mRoomSize = mSize;
  mRoomType = mType;
  mRoomGain = 1;
  SetLengths(mSize, mType);
  std::fill_n(mCombFilter, kCombs, 0.0);
  for (double* state : {mLfoTarget, mLfoSmooth1, mLfoSmooth2}) std::fill_n(state, kLfos, 0.0);
  for (int side = 0; side < 2; ++side) mSpringLow[side] = mSpringHigh[side] = 0;
  mLfoPhase = 0;
  mOldLag = mNewLag = mFirstLag = mShiftLeft = 0;
  mLfoNext = 0;
  mHeardWidth.Reset();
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
      return store(mDamp, std::min(value / 100, kMostDamp));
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
    case kSize:
      mSize = std::clamp(value, kLeastSize, kMostSize);
      return;
    case kType:
      mType = int(std::lround(value));
      return;
  }
}

bool FXReverb::HasMoved() const { return mType != mRoomType || std::abs(mSize - mRoomSize) > 0.1; }

bool FXReverb::IsRoomOver() const {
  return mType != mRoomType || double(mPosition) >= kLeastRoom * mSampleRate;
}

// The next room and the next pre-delay begin at their own frames, however many come at once.
int FXReverb::FramesToNextFade() const {
  const auto whole = [](double frames) { return std::max(1, int(frames)); };
  int frames = kBlock;
  if (mPreDelayRise < 1) frames = whole((1 - mPreDelayRise) * kPreDelayFade * mSampleRate);
  if (IsRoomFading()) return std::min(frames, whole(mRoomGain * kRoomFade * mSampleRate));
  if (!HasMoved()) return frames;
  return std::min(frames, whole(std::ceil(kLeastRoom * mSampleRate) - double(mPosition)));
}

bool FXReverb::IsRoomFading() const { return mRoomGain < 1 || (HasMoved() && IsRoomOver()); }

// The tail of the old room can't go on in another one.
void FXReverb::FadeRoom(Signal (&wet)[2], int frames) {
  const double step = 1 / (kRoomFade * mSampleRate);
  for (int i = 0; i < frames; ++i) {
    mRoomGain = std::max(0.0, mRoomGain - step);
    const double gain = Smoothstep(mRoomGain);
    wet[0][i] *= gain;
    wet[1][i] *= gain;
  }
}

void FXReverb::Prepare() {
  mMemory.Touch();
  Update();
}

void FXReverb::Update() {
  if (!mStale) return;
  mStale = false;
  mWantedPreDelay = std::clamp(DelayAtRate(mPreDelayMs * 0.001 * kReferenceRate, mSampleRate), 1.0,
                               mPreDelayRing.length);
  if (mPosition == 0) {
    mPreDelay = mWantedPreDelay;
    mPreDelayRise = 1;
  }
  mLfoStep = (2 * mModSpeed + 0.1) / mSampleRate;
  mLfoFollow = (0.15 * mModSpeed + 0.05) * 100 / mSampleRate;
  // A comb of middle length falls by 60 dB within the decay time.
  mFeedback = std::min(std::pow(10, -3 * 1350 * mSizeFactor / (44100 * mDecay)), 0.9999);
}

void FXReverb::Render(double* left, double* right, int frames) {
  if (mMix < kLeastMix) return;
  int done = FramesToSound(left, right, frames);
  while (done < frames) {
    if (mRoomGain == 0 || (mPosition == 0 && HasMoved())) ClearSound();
    Update();
    const int count = std::min({mLongestBlock, frames - done, FramesToNextFade()});
    RenderBlock(left + done, right + done, count);
    done += count;
  }
}

ZARVINE_HOT void FXReverb::RenderBlock(double* left, double* right, int frames) {
  Signal in[2], wet[2];
  Swing swing;
  Diffuse(left, right, in[0], frames);
  std::copy_n(in[0], frames, in[1]);
  Modulate(swing, frames);
  if (mRoomType == kSpring) {
    for (int side = 0; side < 2; ++side) RunAllpasses(side, in[side], frames);
    RunCombs(in, swing, wet, frames);
    for (int side = 0; side < 2; ++side) Spring(side, wet[side], frames);
  } else {
    RunCombs(in, swing, wet, frames);
    for (int side = 0; side < 2; ++side) RunAllpasses(side, wet[side], frames);
  }
  Signal width;
  mHeardWidth.Follow(mWidth, kGainPart, width, frames);
  for (int i = 0; i < frames; ++i) {
    const double middle = (wet[0][i] + wet[1][i]) / 2;
    const double apart = (wet[1][i] - wet[0][i]) / 2 * width[i];
    wet[0][i] = middle - apart;
    wet[1][i] = middle + apart;
  }
  if (mRoomType == kShimmer) Shimmer(wet, frames);
  if (IsRoomFading()) FadeRoom(wet, frames);
  for (int i = 0; i < frames; ++i) {
    left[i] = (1 - mMix) * left[i] + mMix * wet[0][i];
    right[i] = (1 - mMix) * right[i] + mMix * wet[1][i];
  }
  mPosition += frames;
}

ZARVINE_HOT void FXReverb::Diffuse(const double* left, const double* right, Signal& out,
                                   int frames) {
  Signal middle;
  for (int i = 0; i < frames; ++i) middle[i] = (left[i] + right[i]) / 2;
  for (DcBlocker& blocker : mBlockers) blocker.Process(middle, frames);
  double* const slots = Slots(mPreDelayRing);
  Write(slots, mPreDelayRing.mask, mPosition, middle, frames);
  const auto read = [&](double delay, Signal& into) {
    const int whole = int(delay) + 1;
    const double fraction = whole - delay;
    const double* const past = slots + ((mPosition + 1 - whole) & mPreDelayRing.mask);
    for (int i = 0; i < frames; ++i) {
      into[i] = 0.015 * (past[i] + (past[i + 1] - past[i]) * fraction);
    }
  };
  if (mPreDelayRise == 1 && mPreDelay != mWantedPreDelay) {
    mOldPreDelay = std::exchange(mPreDelay, mWantedPreDelay);
    mPreDelayRise = 0;
  }
  read(mPreDelay, out);
  if (mPreDelayRise < 1) {
    Signal old;
    read(mOldPreDelay, old);
    const double step = 1 / (kPreDelayFade * mSampleRate);
    for (int i = 0; i < frames; ++i) {
      mPreDelayRise = std::min(1.0, mPreDelayRise + step);
      out[i] = old[i] + (out[i] - old[i]) * mPreDelayRise;
    }
  }
  for (const Ring& ring : mDiffusers) {
    const int back = int(ring.length) + 1;
    RunAllpass(Slots(ring), ring.mask, mPosition, back, back - ring.length, 0.7 * mDiffusion, out,
               frames);
  }
}

ZARVINE_HOT void FXReverb::Modulate(Swing& swing, int frames) {
  const double depth = mModDepth * kSwing;
  double moves[kBlock][kLfos];
  for (int i = 0; i < frames; ++i) {
    mLfoPhase += kLfos * mLfoStep;
    if (mLfoPhase >= 1) {
      mLfoPhase -= 1;
      mLfoNext = (mLfoNext + kLfos - 1) % kLfos;
      mRandom = Xorshift(mRandom);
      mLfoTarget[mLfoNext] = (mRandom & 0x7fffffff) * 0x1p-30 - 1;
    }
    for (int k = 0; k < kLfos; ++k) {
      mLfoSmooth1[k] += mLfoFollow * (mLfoTarget[k] - mLfoSmooth1[k]);
      mLfoSmooth2[k] += mLfoFollow * (mLfoSmooth1[k] - mLfoSmooth2[k]);
      moves[i][k] = mLfoSmooth2[k] * depth;
    }
  }
  for (int i = 0; i < frames; i += 4)  // what lies beyond the last frame doesn't matter
    for (int k = 0; k < kLfos; k += 4) {
      Lanes four[4];
#pragma GCC unroll 4
      for (int j = 0; j < 4; ++j) four[j] = Load(&moves[i + j][k]);
      Transpose(four);
#pragma GCC unroll 4
      for (int j = 0; j < 4; ++j) std::memcpy(&swing.moves[k + j][i], &four[j], sizeof(Lanes));
    }
  // One that turns back within the block was slow all the time and can't have gone far.
  const double way = mLfoFollow * frames;
  swing.turn = 4 * way * way * depth;
}

// A comb moves so slowly that a block mostly lies between the same two samples: then neighbours are
// read together. Otherwise each frame looks for its own place, which takes three times as long.
ZARVINE_KERNEL void FXReverb::ReadComb(int comb, const Swing& swing, Signal& out,
                                       int frames) const {
  const Ring& ring = mCombs[comb];
  const int side = comb / kLfos, lfo = (comb + 3 * side) % kLfos;
  const double depth = side ? kRightSwing : 1;
  const Signal& moves = swing.moves[lfo];
  const auto past = [&](int64_t at, int whole) {
    return Slots(ring) + ((at - whole - 1) & ring.mask);
  };
  const auto [least, most] = std::minmax(moves[0], moves[frames - 1]);
  const double shortest = ring.length + depth * (least - swing.turn);
  const int whole = int(shortest) + 1;
  if (shortest >= kShortestDelay && ring.length + depth * (most + swing.turn) < whole) {
    const double* p = past(mPosition, whole);
    for (int i = 0; i < frames; i += 4, p += 4) {
      const Lanes read = Between(Load(p), Load(p + 1), Load(p + 2), Load(p + 3),
                                 (whole - ring.length) - depth * Load(moves + i));
      std::memcpy(out + i, &read, sizeof(read));
    }
    return;
  }
  for (int i = 0; i < frames; i += 4) {
    using Ints = int __attribute__((vector_size(16)));
    const Lanes moved = ring.length + depth * Load(moves + i);
    const Lanes delays = moved > kShortestDelay ? moved : Lanes{} + kShortestDelay;
    const Ints wholes = __builtin_convertvector(delays, Ints) + 1;
    Lanes around[4];
#pragma GCC unroll 4
    for (int j = 0; j < 4; ++j) around[j] = Load(past(mPosition + i + j, wholes[j]));
    Transpose(around);
    const Lanes read = Between(around[0], around[1], around[2], around[3],
                               __builtin_convertvector(wholes, Lanes) - delays);
    std::memcpy(out + i, &read, sizeof(read));
  }
}

// No comb answers within a block, so all can be read before any is written.
ZARVINE_HOT void FXReverb::RunCombs(const Signal (&in)[2], const Swing& swing, Signal (&out)[2],
                                    int frames) {
  Signal signals[kCombs];
  for (Signal& side : out) std::fill_n(side, frames, 0.0);
  for (int c = 0; c < kCombs; ++c) {
    const int side = c / kLfos;
    ReadComb(c, swing, signals[c], frames);
    for (int i = 0; i < frames; ++i) out[side][i] += signals[c][i];
  }
  // Frame by frame through all of them: a single filter would wait for its own last result.
  const double damp = mDamp, feedback = mFeedback;
  int done = 0;
  Lanes filters[kCombs / 4];
  std::memcpy(filters, mCombFilter, sizeof(filters));
  for (; done + 4 <= frames; done += 4)
#pragma GCC unroll 4
    for (int group = 0; group < kCombs / 4; ++group) {
      Lanes four[4];
#pragma GCC unroll 4
      for (int j = 0; j < 4; ++j) four[j] = Load(&signals[4 * group + j][done]);
      Transpose(four);
#pragma GCC unroll 4
      for (Lanes& frame : four) frame = filters[group] = filters[group] * damp + frame * (1 - damp);
      Transpose(four);
      const Lanes added = Load(&in[4 * group / kLfos][done]);
#pragma GCC unroll 4
      for (int j = 0; j < 4; ++j) {
        four[j] = four[j] * feedback + added;
        std::memcpy(&signals[4 * group + j][done], &four[j], sizeof(Lanes));
      }
    }
  std::memcpy(mCombFilter, filters, sizeof(filters));
  for (int i = done; i < frames; ++i) {
    for (int c = 0; c < kCombs; ++c) {
      mCombFilter[c] = mCombFilter[c] * damp + signals[c][i] * (1 - damp);
      signals[c][i] = mCombFilter[c] * feedback + in[c / kLfos][i];
    }
  }
  for (int c = 0; c < kCombs; ++c) {
    Write(Slots(mCombs[c]), mCombs[c].mask, mPosition, signals[c], frames);
  }
}

ZARVINE_HOT void FXReverb::RunAllpasses(int side, Signal& signal, int frames) {
  const double feedback = mRoomType == kSpring ? 0.75 : 0.5;
  for (const Ring& ring : mAllpasses[side])
    RunAllpass(Slots(ring), ring.mask, mPosition, int(ring.length), 0, feedback, signal, frames);
}

// A spring passes neither the highest nor the lowest.
void FXReverb::Spring(int side, Signal& signal, int frames) {
  for (int i = 0; i < frames; ++i) {
    mSpringLow[side] += 0.5 * (signal[i] - mSpringLow[side]);
    signal[i] = mSpringLow[side] - mSpringHigh[side];
    mSpringHigh[side] += 0.02 * signal[i];
  }
}

// Mixes in the octave above. A reader runs after the sound at twice its speed, and before it
// catches up another one takes over farther back.
void FXReverb::Shimmer(Signal (&signal)[2], int frames) {
  const int piece = std::min(int(kShiftSeconds * mSampleRate), kLongestShift);
  for (int i = 0; i < frames; ++i) {
    const int64_t at = mPosition + i;
    if (mShiftLeft == 0) {
      mOldLag = mNewLag;
      mNewLag = mFirstLag = mLeader ? mLeader->mFirstLag : FindLag(at, piece);
      mShiftLeft = piece;
    }
    const double old = Smoothstep(double(mShiftLeft--) / piece);
    for (int side = 0; side < 2; ++side) {
      double* const slots = Slots(mShifters[side]);
      const int64_t mask = mShifters[side].mask;
      // Smoothed: what lies too high for an octave above would come back as a wrong note.
      const auto read = [=](int64_t place) {
        return (slots[(place - 1) & mask] + 2 * slots[place & mask] + slots[(place + 1) & mask]) /
               4;
      };
      const double shifted = old * read(at - mOldLag) + (1 - old) * read(at - mNewLag);
      slots[at & mask] = signal[side][i];
      signal[side][i] = 0.6 * signal[side][i] + 0.36 * shifted;
    }
    --mOldLag;
    --mNewLag;
  }
}

// How far back the wave is the same as where the last reader stands. Both sides jump together.
int FXReverb::FindLag(int64_t at, int piece) const {
  constexpr int kMore = 16;
  float wanted[2 * kLongestShift + kMore], heard[5 * kLongestShift];
  const auto copy = [&](int64_t from, int count, float* to) {
    const double *const left = Slots(mShifters[0]), *const right = Slots(mShifters[1]);
    for (int i = 0; i < count; ++i) {
      const int64_t slot = (from + i) & mShifters[0].mask;
      to[i] = float(left[slot] + right[slot]);
    }
  };
  // A reader lives for two pieces. What is compared lies around both places.
  const int reach = piece + piece / 16 + 1, farthest = 2 * piece + 2 + 2 * reach;
  copy(at - mNewLag - piece, 2 * piece + kMore, wanted);
  copy(at - farthest - piece, 2 * reach + 2 * piece + kMore, heard);
  return farthest - int(FindWave(wanted, 0, heard, reach, 2 * piece));
}

}  // namespace zarvine
