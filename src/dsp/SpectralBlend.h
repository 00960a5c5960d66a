#pragma once

#include "dsp/BlendModes.h"
#include "dsp/Fft.h"
#include "dsp/NoteTail.h"

namespace zarvine {

constexpr int kSpectralFrame = 512;
constexpr int kSpectralHop = 128;
constexpr int kSpectralBins = kSpectralFrame / 2 + 1;

// Tables of the frequency analysis. Call Get once before audio starts, so that the audio thread
// never builds them.
struct SpectralTables {
  Fft fft{kSpectralFrame};
  float window[kSpectralFrame];
  float magnitudeScale[kSpectralBins];  // brings a full-scale partial to 1

  static const SpectralTables& Get();
};

// Where another sound begins in what a blend takes in: the old one runs out under it.
class SpectralSeam {
 public:
  // The last inputs lie in rings before `next`, `filled` of them. A sound that just goes on keeps
  // doing so.
  void Begin(const float* leftRing, const float* rightRing, int next, int filled, double left,
             double right);
  void Lead(double& left, double& right);

 private:
  FadeOut mOld;
  int mFramesLeft = 0;
};

// Blends one oscillator's signal into another's by the magnitudes of their frequencies. A voice
// keeps one record for each oscillator that can reach it and feeds it frame by frame; the result
// comes 512 samples late, together with the equally late "Fold" blend to crossfade from.
// About 12 KB each; memory filled with zeros is a valid fresh record, so the records of voices
// that never blend can stay untouched pages.
struct SpectralBlendState {
  float carrierLeft[kSpectralFrame];  // the last 512 inputs
  float carrierRight[kSpectralFrame];
  float modLeft[kSpectralFrame];
  float modRight[kSpectralFrame];
  float outLeft[kSpectralFrame];  // frames overlap and add up here
  float outRight[kSpectralFrame];
  int writePos;
  int readPos;
  int hopCount;
  int filled;   // inputs so far, until all is under way
  bool primed;  // a frame has been written to the outputs
  bool joins;   // what comes next may not go on where the last inputs ended
  SpectralSeam carrierSeam, modSeam;
  bool started = false;  // the fields above are valid

  // Starts afresh with the next sample.
  void Reset() { started = false; }
  // Other sounds begin: their first step would come out 512 samples later, where nothing hides it.
  void TakeOtherSound() { joins = true; }

  void Process(double carrierLeft, double carrierRight, double modLeft, double modRight, int mode,
               double& wetLeft, double& wetRight, double& foldLeft, double& foldRight);

 private:
  void ComputeFrame(int channel, int mode, bool overwrite);
};

}  // namespace zarvine
