#pragma once

#include "framework/core/Relaxed.h"

namespace zarvine {

// Where the arrangement plays. The audio thread writes it once a block, any thread reads it.
struct Transport {
  iplug::Relaxed<bool> playing = false;
  iplug::Relaxed<double> position = 0;   // beats
  iplug::Relaxed<double> beatClock = 0;  // beats since the last start or jump
};

}  // namespace zarvine
