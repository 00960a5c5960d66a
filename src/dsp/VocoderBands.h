#pragma once

#include <cstddef>
#include <vector>

namespace zarvine {

constexpr int kMaxVocoderBands = 110;
constexpr int kMinVocoderBands = 4;
constexpr int kVocoderBandSlots = 112;  // a whole number of vectors

// Band-pass filters at equal steps of pitch from 100 Hz to 12 kHz, each for a left and a right
// channel: what the two sides of the vocoder share.
class VocoderBands {
 public:
  int bandCount = 8;

  // The filters are laid out anew at the next use.
  void SetBandCount(int count);

  // Lays the bands out when their count or the rate (by more than 1 Hz) changed, and moves them by
  // `factor`. The states stay.
  void Tune(double factor, double newSampleRate);

  double Centre(int band) const { return mCentres[band]; }  // Hz, before the factor
  double Q() const { return mQ; }

 protected:
  void Configure(double newSampleRate);
  void ClearStates();

  bool mConfigured = false;
  bool mCleared = false;  // the states hold anything before the first ClearStates
  double mSampleRate = 44100;
  double mQ = 1;
  double mFactor = 1;
  double mCentres[kVocoderBandSlots];
  // y = b0 x + z1; z1 = z2 - a1 y; z2 = -b0 x - a2 y
  alignas(64) double mB0[kVocoderBandSlots];
  alignas(64) double mA1[kVocoderBandSlots];
  alignas(64) double mA2[kVocoderBandSlots];
  alignas(64) double mZ1[2][kVocoderBandSlots];
  alignas(64) double mZ2[2][kVocoderBandSlots];
};

// How loud each band of the modulator is at every frame of a block.
class VocoderEnvelopes {
 public:
  void Resize(int frames);  // allocates when it grows
  int Frames() const { return mFrames; }
  double* Frame(int frame, int channel) {
    return &mLevels[(size_t(frame) * 2 + size_t(channel)) * kVocoderBandSlots];
  }
  const double* Frame(int frame, int channel) const {
    return const_cast<VocoderEnvelopes*>(this)->Frame(frame, channel);
  }

 private:
  int mFrames = 0;
  std::vector<double> mLevels;
};

}  // namespace zarvine
