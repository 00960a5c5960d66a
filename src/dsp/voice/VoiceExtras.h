#pragma once

#include "dsp/CarrierBandBank.h"
#include "dsp/SpectralBlend.h"
#include "dsp/voice/VoiceSample.h"

namespace zarvine {

// What only some notes need. It lives in zeroed memory that costs nothing until it is used.
struct VoiceExtras {
  UnisonSpread spread;
  double steps[kModulationSlots];  // what links add to ModulationRoutes::stepped
  SampleHead sampleHeads[kMaxUnison];
  CarrierBandBank carrier;
  SpectralBlendState spectral[kOscillators];  // by source
};

}  // namespace zarvine
