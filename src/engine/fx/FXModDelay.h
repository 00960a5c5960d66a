#pragma once

#include <array>

#include "dsp/SoftInput.h"
#include "engine/fx/DelayLine.h"
#include "engine/fx/FXBase.h"
#include "engine/fx/VoltageBlocker.h"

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
  void JoinSoftly() override { mRested = true; }

 protected:
  enum class Kind { Phaser, Flanger, Chorus };
  explicit FXModDelay(Kind kind);

  void Render(double* left, double* right, int frames) override;
  void ClearSound() override;

 private:
  double Centre() const;
  double Swing() const;
  struct Turn {  // by an angle
    double sine, cosine;
  };
  double Angle() const;
  int LongestPiece() const;
  void RenderSteady(double* left, double* right, int frames);  // nothing but the LFO moves
  void RenderGliding(double* left, double* right, int frames);
  bool HasFeedback() const { return mKind != Kind::Chorus; }
  bool HasTwoVoices() const { return mVoices == 2 && mPairs == mWantedPairs; }
  void ReadVoices(double centre, double swing, Turn lfo, double& left, double& right) const;
  void RenderPiece(double* left, double* right, int frames, Turn lfo, Turn step);

  // Two voices of a chorus, one on either side at nearly the same place of the LFO's cycle. A last
  // odd one stands in the middle.
  struct Pair {
    double gain = 0, apart = 1;  // 0..1
    bool operator==(const Pair&) const = default;
  };
  static constexpr int kPairs = 4;
  using Pairs = std::array<Pair, kPairs>;
  static Pairs PairsOf(int voices);

  const Kind mKind;
  double mSampleRate = 44100;
  double mRateHz = 0.5, mDepth = 0, mFeedback = 0, mFeedbackNow = 0;
  double mChorusDelayMs = 10;
  // Samples around which the delay swings, and how far, gliding to Centre() and Swing().
  double mCentre = 0, mSwing = 0;
  double mAngle = 0;  // of the LFO
  const Turn mAhead;  // of the right side's LFO
  int mVoices = 2;
  Pairs mPairs = PairsOf(mVoices), mWantedPairs = mPairs;
  DelayLine mLeft, mRight;
  SoftInput mInputs[2];
  VoltageBlocker mBlocker;
  bool mRested = false;  // what comes in doesn't join what the lines end with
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
