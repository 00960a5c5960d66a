#pragma once

#include "framework/core/Relaxed.h"

namespace zarvine {

// Where the arrangement plays and whether it records, for every thread to see.
struct Transport {
  // Written by the audio thread, once a block.
  iplug::Relaxed<bool> playing = false;
  iplug::Relaxed<double> position = 0;   // beats
  iplug::Relaxed<double> beatClock = 0;  // beats since the last start or jump

  iplug::Relaxed<bool> micTrackArmed = false;
  iplug::Relaxed<int> recordingTrack = -1;  // -1 none
};

}  // namespace zarvine
