#pragma once

#include "engine/fx/DelayLine.h"
#include "engine/fx/FXBase.h"

namespace zarvine {

// A short delay whose length an LFO moves: the kind decides whether it is a phaser, a flanger or a
// chorus.
class FXModDelay : public FXBase {
 public:
  enum Param { kRate, kDepth, kFeedback, kMix };  // phaser and flanger: Hz, %, %, %
  enum ChorusParam { kChorusRate, kChorusDepth, kChorusDelay, kChorusVoices, kChorusMix };

  void Init(double sampleRate) override;
  void SetParam(int index, double value) override;
  void Prepare() override;

 protected:
  enum class Kind { Phaser, Flanger, Chorus };
  explicit FXModDelay(Kind kind);

  void Render(double* left, double* right, int frames) override;
  void Clear() override;

 private:
  double Centre() const;

  const Kind mKind;
  double mSampleRate = 44100;
  double mRateHz = 0.5, mDepth = 0, mFeedback = 0, mMix = 0;
  double mChorusDelayMs = 10;
  double mCentre = 0;  // samples around which the delay swings, gliding to Centre()
  double mAngle = 0;   // of the LFO
  DelayLine mLeft, mRight;
};

class FXPhaser : public FXModDelay {
 public:
  FXPhaser() : FXModDelay(Kind::Phaser) {}
};

class FXFlanger : public FXModDelay {
 public:
  FXFlanger() : FXModDelay(Kind::Flanger) {}
};

class FXChorus : public FXModDelay {
 public:
  FXChorus() : FXModDelay(Kind::Chorus) {}
};

}  // namespace zarvine
