#pragma once

#include <cstddef>
#include <cstdint>

#include "dsp/DcBlocker.h"
#include "dsp/FrameMath.h"
#include "dsp/ZeroPages.h"
#include "engine/fx/FXBase.h"

namespace zarvine {

// Eight combs and four allpasses a side, behind four diffusers. Random LFOs move the combs' lengths
// so that no ringing stands still.
class FXReverb : public FXBase {
 public:
  enum Param {
    kDecay,  // s
    kSize,   // 0.1..5
    kMix,    // %
    kDamp,   // %
    kType,
    kPreDelay,   // ms
    kDiffusion,  // %
    kModSpeed,   // 0..100
    kModDepth,   // %
    kWidth,      // %
    kTab         // which page the controls show; no sound
  };
  enum Type { kHall, kRoom, kPlate, kSpring, kShimmer };

  FXReverb() { FXReverb::Init(44100); }
  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;
  void Prepare() override;
  void PlayAlong(const FXBase& leader) override { mLeader = static_cast<const FXReverb*>(&leader); }

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  static constexpr int kLfos = 8;
  static constexpr int kCombs = 2 * kLfos;  // eight left ones, eight right ones
  static constexpr int kAllpasses = 4, kDiffusers = 4;
  static constexpr int kBlock = 64;  // frames

  // A part of mMemory. All rings are written at the same position.
  struct Ring {
    size_t start = 0;
    int64_t mask = 0;   // slots in use - 1
    double length = 0;  // samples
  };
  using Signal = double[kBlock];
  // Samples by which each LFO moves the combs in a block.
  struct Swing {
    Signal moves[kLfos];
    double turn;  // how far they may leave the way from the first to the last
  };

  template <typename F>
  void ForEachRing(F&& use);
  double* Slots(const Ring& ring) const {
    return static_cast<double*>(mMemory.Data()) + ring.start;
  }
  void Reserve();
  void SetLengths(double size, int type);
  void Update();

  bool HasMoved() const;
  bool IsRoomOver() const;
  bool IsRoomFading() const;
  int FramesToNextFade() const;
  void FadeRoom(Signal (&wet)[2], int frames);
  void RenderBlock(double* left, double* right, int frames);
  void Diffuse(const double* left, const double* right, Signal& out, int frames);
  void Modulate(Swing& swing, int frames);
  void ReadComb(int comb, const Swing& swing, Signal& out, int frames) const;
  void RunCombs(const Signal (&in)[2], const Swing& swing, Signal (&out)[2], int frames);
  void RunAllpasses(int side, Signal& signal, int frames);
  void Spring(int side, Signal& signal, int frames);
  void Shimmer(Signal (&signal)[2], int frames);
  int FindLag(int64_t at, int piece) const;

  double mSampleRate = 0;
  double mDecay = 2, mSize = 1, mDamp = 0.5;
  int mType = kHall;
  // The room that sounds. Before it becomes another one it fades out.
  double mRoomSize = 1;  // mSize may be a little off
  int mRoomType = kHall;
  double mRoomGain = 1;
  double mPreDelayMs = 0, mDiffusion = 0.5, mModSpeed = 0.5, mModDepth = 0.1, mWidth = 1;
  SmoothedControl mHeardWidth;

  // Derived from the settings, when they have changed.
  bool mStale = true;
  double mSizeFactor = 1, mFeedback = 0, mWantedPreDelay = 1, mLfoStep = 0, mLfoFollow = 0;
  int mLongestBlock = kBlock;  // frames that no comb answers within

  double mPreDelay = 1, mOldPreDelay = 1;  // frames
  double mPreDelayRise = 1;                // 0..1, while it takes over from the old one

  DcBlocker mBlockers[2];  // combs would raise a constant part up to 70 times
  ZeroPages mMemory;
  int64_t mPosition = 0;  // frames since the rings were cleared
  Ring mPreDelayRing, mDiffusers[kDiffusers], mCombs[kCombs];
  Ring mAllpasses[2][kAllpasses], mShifters[2];
  double mCombFilter[kCombs] = {};
  double mSpringLow[2] = {}, mSpringHigh[2] = {};
  // How far the shimmer's readers are behind the sound, and where the newer one began.
  int mOldLag = 0, mNewLag = 0, mFirstLag = 0;  // frames
  int mShiftLeft = 0;                           // frames until the next one takes over
  const FXReverb* mLeader = nullptr;            // tells where, when pedals take turns

  // Each LFO takes a new random target once a cycle, one after the other.
  double mLfoPhase = 0;
  int mLfoNext = 0;
  double mLfoTarget[kLfos] = {}, mLfoSmooth1[kLfos] = {}, mLfoSmooth2[kLfos] = {};
  static constexpr uint32_t kSeed = 123456789;
  uint32_t mRandom = kSeed;
};

}  // namespace zarvine
