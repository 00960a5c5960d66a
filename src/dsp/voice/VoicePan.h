#pragma once

#include "dsp/FrameMath.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

// Turns the stereo image of a voice, up to an eighth of a circle either way.
class VoicePan {
 public:
  void StartNote() { *this = {}; }
  // Fills in panned, panCosine and panSine. `pan` is the knob's value.
  void Run(double pan, const VoiceSpan& span, VoiceFrames& frames);

 private:
  SmoothedControl mPosition;  // -1..1
};

}  // namespace zarvine
