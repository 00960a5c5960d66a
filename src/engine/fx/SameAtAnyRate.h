#pragma once

#include <array>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "engine/fx/FxNodePedals.h"

namespace zarvine {

// A pedal that sounds the same at any sample rate. What simple filters and the reading between two
// samples take of the treble depends on how far samples lie apart: so at 96 kHz two pedals play at
// 48, each of them every other sample.
class SameAtAnyRate : public FXBase {
 public:
  using Make = std::function<std::unique_ptr<FXBase>()>;
  explicit SameAtAnyRate(Make make) : mMake(std::move(make)) { mPedals.push_back(mMake()); }

  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;
  void Prepare() override;
  void SetTempo(double bpm, bool playing) override;
  void SetSwing(double amount) override;
  void TakePreset() override;
  void SetOversampling(int factor) override;
  void LetMixSwing(bool swings) override;
  bool HoldsOldSound() const override { return mPedals[0]->HoldsOldSound(); }
  void ForgetOldSound() override;
  void JoinSoftly() override;

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  void TakeTurns(double* left, double* right, int frames);

  Make mMake;
  std::vector<std::unique_ptr<FXBase>> mPedals;
  int mNext = 0;  // whose turn it is
  // For pedals that are made later.
  std::array<double, kMostPedalParams> mSettings{};
  unsigned mIsSet = 0;  // a bit each
  int mOversampling = 2;
};

}  // namespace zarvine
