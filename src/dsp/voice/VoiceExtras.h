#pragma once

#include "dsp/CarrierBandBank.h"
#include "dsp/OscillatorState.h"
#include "dsp/SpectralBlend.h"
#include "dsp/voice/VoiceSample.h"

namespace zarvine {

// What only some notes need, by voice. It lives in zeroed memory that costs nothing until it is
// used; each kind lies together, so that a chord begins on few new pages.
struct VoiceExtras {
  double steps[kVoices][kModulationSlots];  // what links add to ModulationRoutes::stepped
  UnisonSpread spreads[kVoices];
  SampleHead sampleHeads[kVoices][kMaxUnison];
  CarrierBandBank carriers[kVoices];
  SpectralBlendState spectral[kVoices][kOscillators];  // by source
};

}  // namespace zarvine
