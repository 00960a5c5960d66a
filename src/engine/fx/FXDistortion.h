#pragma once

#include "engine/fx/DriveCurves.h"
#include "engine/fx/FXBase.h"
#include "engine/fx/RecentSound.h"

namespace zarvine {

class FXDistortion : public FXBase {
 public:
  enum Param { kDrive, kBias, kType, kTone, kVolume, kMix };  // %, the type as below
  enum Type { kSoft, kValve, kHard, kFuzz };

  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;
  void TakePreset() override { mJumps = true; }

 protected:
  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  struct Controls {
    double drive = 0, bias = 0, tone = 1, volume = 1, mix = 0;

    bool Follow(const Controls& target, double part);
  };
  struct Channel {
    double driven = 0;                  // the last input of the curve
    double silence = 0, offset = 0;     // its input while nothing sounds, and what it makes of that
    double owed = 0;                    // how much further the sound's mean has yet to move
    double means[2] = {};               // of the curve, on the last two halves of the way there
    double past[2] = {};                // the last two samples of the sound
    double bent = 0, sharp[2] = {};     // what is added, before and after its treble is given back
    double tone = 0;                    // low-pass
    double blockerIn = 0, blocker = 0;  // DC blocker

    void MoveOffset(double to, double more);
  };
  void OweMeans();
  void TakeRecent(const double* left, const double* right, int count);
  void LeaveOut(const double* left, const double* right, int count);
  void Bend(Channel& channel, const double* sound, double* bent, int count) const;
  void RunPiece(double* left, double* right, int count);

  Controls mTarget;
  Controls mNow{0, 0, 0.5, 1, 0};  // follows the target within a few samples, against clicks
  double mGain = 1, mGainDrive = 0;
  double mSampleRate = 48000;
  Bending mBending;     // where the controls are when they have arrived
  bool mJumps = false;  // the controls are at once where they should be
  Channel mChannels[2];
  RecentSound mRecent[2];
  Bending mMeans;        // for which the channels' means are reckoned
  double mFollowed = 1;  // the part of its way that a control goes in this frame
};

}  // namespace zarvine
