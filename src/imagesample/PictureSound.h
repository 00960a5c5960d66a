#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "dsp/Fft.h"
#include "imagesample/EnergyField.h"
#include "media/ImageSampleSettings.h"

namespace zarvine {

// Plays an energy field from left to right: each enabled note is a sine as loud as its row, or the
// whole picture is a spectrum that goes by in frames. It works in pieces. One thread at a time.
class PictureSound {
 public:
  // False: nothing to hear, and a sentence in `error`. The field has to stay as it is until the
  // sound is complete or stopped.
  bool Begin(const EnergyField& field, const ImageSampleSettings& settings, std::string& error);
  bool Step(const EnergyField& field, int64_t until);  // to a steady time; true when it's complete
  bool IsUnderWay() const { return mStage != Stage::None; }
  void Stop() { mStage = Stage::None; }
  void Clear();  // the samples, too
  const std::vector<float>& Samples() const { return mSamples; }

  int Partials() const { return int(mPartials.size()); }
  int Frames() const { return mFrameCount; }

 private:
  enum class Stage { None, Envelopes, Partials, Frames, Level, Gain };
  struct Partial {
    double hz;
    float row;
  };
  struct Sine {  // turns by a step each sample
    double sine, cosine, stepSine, stepCosine;
  };
  struct Bin {
    float row, phase, turn;  // where it reads the picture, radians, radians each frame
  };

  bool FindPartials(const EnergyField& field, const ImageSampleSettings& settings);
  void FindBins(const EnergyField& field, const ImageSampleSettings& settings);
  float BinLevel(float energy) const;
  void ReadEnvelope(const EnergyField& field, const Partial& partial);
  void LevelColumns(int columns);
  void AddPartials(int from, int to, int columns);
  void AddFrame(const EnergyField& field);
  void FadeAndMeasure(int from, int to);

  Stage mStage = Stage::None;
  int mNext = 0;  // partial, sample or frame of the stage
  std::vector<float> mSamples;
  int mRate = 44100, mFade = 1;
  float mFieldScale = 1, mContrast = 1;

  std::vector<Partial> mPartials;
  std::vector<Sine> mSines;
  std::vector<float> mEnvelopes;  // a row of all partials for each column of the field

  static constexpr int kFrame = 4096, kHop = 256;
  const Fft mFft{kFrame};
  int mFirstBin = 1, mFrameCount = 0;
  std::vector<Bin> mBins;
  std::vector<float> mWindow, mWindowSum;
  std::array<float, kFrame> mReal{}, mImaginary{};
  float mTargetRms = 0;

  float mDcInput = 0, mDcOutput = 0;
  float mPeak = 0;
};

}  // namespace zarvine
