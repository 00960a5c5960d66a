#pragma once

namespace zarvine {

// What a "90DEG" filter leaves of a sine. A sine has one harmonic only, so the steepest filter
// comes down to its gain there, which no filter on the signal could reach without ringing.
class SteepSineGain {
 public:
  SteepSineGain(double sampleRate, int filterType) : mSampleRate(sampleRate), mType(filterType) {}

  // Cheap while nothing changes. Frequency and cutoff in Hz, resonance 0..0.99.
  double At(double frequency, double cutoff, double resonance) {
    if (frequency != mFrequency || cutoff != mCutoff || resonance != mResonance) {
      mFrequency = frequency;
      mCutoff = cutoff;
      mResonance = resonance;
      mGain = Compute();
    }
    return mGain;
  }

 private:
  double Compute() const;

  double mSampleRate;
  int mType;
  double mFrequency = -1, mCutoff = 0, mResonance = 0, mGain = 1;
};

}  // namespace zarvine
