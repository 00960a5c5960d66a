#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>

#include "engine/fx/CutFade.h"
#include "engine/fx/FxNodePedals.h"
#include "fxedition/engine/BlockState.h"

namespace fxedition {

// EQ, distortion, filter, delay and reverb.
inline zarvine::FxChainStages InitialStages() {
  return {{zarvine::kPedalEq},
          {zarvine::kPedalDistortion},
          {zarvine::kPedalFilter},
          {zarvine::kPedalDelay},
          {zarvine::kPedalReverb}};
}

// The ten pedals, one of each kind, and the sound's way through those that the user has put in a
// row. Audio thread, unless said otherwise.
class PedalRack {
 public:
  PedalRack();

  // Any thread. Pedals follow one another, stage by stage; the sound fades out and in again within
  // a few milliseconds. What is no pedal, or was there before, is left out.
  void SetOrder(const zarvine::FxChainStages& stages);
  // Any thread, before other settings hold. What rings in pedals that a mix of 0 leaves out, now or
  // then, is not to return once they are turned up again. Both give a parameter's plain value.
  using ReadParam = std::function<double(int)>;
  void ForgetSound(const ReadParam& now, const ReadParam& then);

  // While nothing plays. Falls silent.
  void Init(double sampleRate);

  // `param` counts from kParamFirstPedal, `value` is in the parameter's own unit. `swings`: an LFO
  // moves it.
  void SetParam(int param, double value, bool swings = false);
  void TakePreset();  // the next settings are those of another preset
  bool FadeOut();     // with the next Process; true once nothing is heard
  void Process(double* left, double* right, int frames, const SongTime& time);
  // Instead of Process, while nothing sounds: the next sound begins with empty pedals, at the
  // settings that they have then.
  void Rest();
  bool IsResting() const { return mResting; }
  bool IsInUse(int pedal) const { return mInUse >> pedal & 1; }

 private:
  static constexpr uint32_t kAll = (1 << kPedals) - 1;

  void TakeOrder(uint64_t order);
  double Fade(double* left, double* right, int frames, double step) const;
  bool IsTurnedDown(int pedal) const;
  bool ClearOne(uint32_t pedals);
  void Clear(int pedal);

  std::array<zarvine::FxPedalSlot, kPedals> mPedals;
  // Pedals in their order, four bits each, from 1; 0 ends it.
  std::atomic<uint64_t> mWanted{0};
  uint64_t mOrder = 0;
  uint32_t mInUse = 0;    // a bit each
  uint32_t mSounded = 0;  // since they were empty
  std::atomic<uint32_t> mForget{0};
  bool mResting = true;
  double mFade = 1, mFadeStep = 1;
  bool mFadesOut = false;   // with the next Process
  bool mBreaksOff = false;  // a switch or menu has changed the sound at once
  zarvine::CutFade mCut;    // over that
  double mSampleRate = 48000;
};

}  // namespace fxedition
