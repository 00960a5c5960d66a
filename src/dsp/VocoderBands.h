#pragma once

#include <cstddef>

#include "dsp/HotLoops.h"
#include "dsp/ZeroPages.h"

namespace zarvine {

constexpr int kMinVocoderBands = 4;
constexpr int kMaxVocoderBands = 110;

// Four neighbouring bands, worked on at once.
constexpr int kBandLanes = 4;
using BandLanes = double __attribute__((vector_size(kBandLanes * sizeof(double))));
constexpr int kBandGroups = (kMaxVocoderBands + kBandLanes - 1) / kBandLanes;

// y = b0 x + z1; z1 = z2 - a1 y; z2 = -b0 x - a2 y
struct BandFilters {
  BandLanes b0[kBandGroups], a1[kBandGroups], a2[kBandGroups];
  BandLanes z1[2][kBandGroups], z2[2][kBandGroups];  // by channel

  ZARVINE_KERNEL void Step(int channel, int group, double x, BandLanes& y) {
    const BandLanes in = b0[group] * x;
    y = in + z1[channel][group];
    z1[channel][group] = z2[channel][group] - a1[group] * y;
    z2[channel][group] = -in - a2[group] * y;
  }
  void Silence();
};

// Band-pass filters at equal steps of pitch from 100 Hz to 12 kHz, each for a left and a right
// channel: what the two sides of the vocoder share. Memory full of zeros is a valid start too.
class VocoderBands {
 public:
  // The bands are laid out anew at their next use.
  void SetBandCount(int count);
  int BandCount() const { return mBandCount; }

  // Moves all bands by `factor`. Cheap while nothing changes. True after a leap: what rang in the
  // old bands would burst out of the new ones, so they have fallen silent.
  bool Tune(double factor, double sampleRate);

  double Centre(int band) const { return mCentres[band]; }  // Hz, at factor 1
  double Q() const { return mQ; }

 protected:
  bool IsConfiguredFor(double sampleRate) const;
  void Configure(double sampleRate);  // in silence
  int Groups() const { return (mBandCount + kBandLanes - 1) / kBandLanes; }

  int mBandCount;
  bool mConfigured;
  double mSampleRate, mQ;
  double mFactor;  // 0: not set yet
  double mCentres[kMaxVocoderBands];
  BandFilters mFilters;
};

// How loud each band of the modulator is at every frame of a block.
class VocoderEnvelopes {
 public:
  // Not on the audio thread. Memory that no vocoder uses costs nothing.
  void Resize(int frames);
  int Frames() const { return mFrames; }

  // Lays the frames of the next blocks side by side: few bands use little memory.
  void SetGroups(int groups) { mGroups = groups; }
  // As many values as there are groups.
  BandLanes* At(int frame, int channel) {
    return static_cast<BandLanes*>(mPages.Data()) + (frame * 2 + channel) * mGroups;
  }
  const BandLanes* At(int frame, int channel) const {
    return const_cast<VocoderEnvelopes*>(this)->At(frame, channel);
  }
  double Level(int frame, int channel, int band) const {
    return At(frame, channel)[band / kBandLanes][band % kBandLanes];
  }

 private:
  int mFrames = 0, mGroups = kBandGroups;
  ZeroPages mPages;
};

}  // namespace zarvine
