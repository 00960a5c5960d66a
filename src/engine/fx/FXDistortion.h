#pragma once

#include "engine/fx/FXBase.h"

namespace zarvine {

class FXDistortion : public FXBase {
 public:
  enum Param { kDrive, kBias, kType, kTone, kVolume, kMix };  // %, the type as below
  enum Type { kSoft, kValve, kHard, kFuzz };

  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  struct Controls {
    double drive = 0, bias = 0, tone = 1, volume = 1, mix = 0;

    bool Follow(const Controls& target);
  };
  struct Channel {
    double tone = 0;                    // low-pass
    double blockerIn = 0, blocker = 0;  // DC blocker
  };
  template <typename Shape>
  void Run(double* left, double* right, int frames, Shape shape);
  template <typename Shape>
  void RunPiece(double* left, double* right, int count, Shape shape);

  Controls mTarget;
  Controls mNow{0, 0, 0.5, 1, 0};  // follows the target within a few samples, against clicks
  double mGain = 1, mGainDrive = 0;
  int mType = kSoft;
  bool mIsNew = false;  // cleared, and nothing has come since
  Channel mChannels[2];
};

}  // namespace zarvine
