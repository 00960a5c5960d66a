#pragma once

#include <cstdint>

#include "dsp/FrameMath.h"

namespace zarvine {

struct SlotValues;
class VoiceModulation;

// Reduces rate and resolution. The channels are held together, so they are processed together.
struct VoiceCrusher {
  double amount = 0;        // 0..1
  SmoothedControl mix;      // on its way there
  double smoothing = 0;     // of the low-pass before it; 0: none
  SmoothedControl follows;  // the same on its way; 1: none
  double rate = 1;          // frames to hold a value, counted at 48 kHz above that rate
  double frame = 1;         // of those that one frame lasts
  double jitter = 0;        // 0..1
  double levels = 0;        // per unit; 0: not quantised
  double holdCount = 0;
  double held[2] = {}, lowPass[2] = {};
  uint32_t random = 1;

  void Reset() {
    mix.Reset();
    holdCount = 0;
    held[0] = held[1] = lowPass[0] = lowPass[1] = 0;
  }
  void Update(const SlotValues& params, const VoiceModulation& modulation, double sampleRate);
  void Process(double* left, double* right, int count);
};

}  // namespace zarvine
