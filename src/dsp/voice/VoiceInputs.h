#pragma once

#include "dsp/FrameMath.h"
#include "dsp/SpectralBlend.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

// What a voice hears of other oscillators and of the sidechain: FM, AM and blends. `spectral` holds
// a record for each source.
class VoiceInputs {
 public:
  void StartNote() {
    mHasRead = false, mIsNew = true;
    for (SmoothedControl& share : mBlendShares) share.Reset();
    for (BlendMode& mode : mBlendModes) mode = {};
  }

  // The sound that others blend into doesn't go on where the last one was.
  void TakeOtherSound(SpectralBlendState* spectral);

  // Once per span: what there is to hear.
  void Prepare(const OscillatorState& state, VoiceSpan& span, SpectralBlendState* spectral);
  // FM and AM, before the wave is drawn.
  void Read(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames);
  // Everything that changes the drawn wave.
  void Apply(const OscillatorState& state, const VoiceSpan& span, VoiceFrames& frames,
             SpectralBlendState* spectral);

 private:
  bool mHasRead = false;
  bool mIsNew = true;  // what the spectral blends hold belongs to an older note
  double mDfm[2] = {}, mAfm[2] = {}, mAm[2] = {};  // smoothed, left and right
  unsigned mSpectralRunning = 0;                   // a bit for each source
  SmoothedControl mBlendShares[kOscillators];      // 1 while the source sounds, else 0
  struct BlendMode {
    double value = SmoothedControl::kUnset;  // unset: the first of a note
    double target = 0, step = 0;
    int framesLeft = 0;
  };
  BlendMode mBlendModes[kOscillators];
};

}  // namespace zarvine
