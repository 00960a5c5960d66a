#pragma once

#include "dsp/Slots.h"

namespace zarvine {

// Everything that can move a parameter, in one numbering for the editor. The tables of links number
// shared sources (SharedModSource) and those of an oscillator (OwnModSource) apart.
enum ModSourceId : int {
  kNoSource = -1,
  kSourceMacro = 0,  // 8
  kSourcePitchBend = 8,
  kSourceModWheel,
  kSourceVelocity,
  kSourceAftertouch,
  kSourceKeytrack,
  kSourceLfo,       // 4 for each oscillator
  kSourceArp = 45,  // length, note and velocity for each oscillator
  kSourceFlipFlop = 69,
  kSourceBreath,
  kSourceOscillator,        // 8
  kSourceOscillators = 79,  // stands for all eight: opens a menu, is in no table
  kSourceArpStep,           // one for each oscillator
  kModSourceIds = 88
};
static_assert(kSourceArp == kSourceLfo + kOscillators * kLfos);
static_assert(kSourceArpStep + kOscillators == kModSourceIds);

}  // namespace zarvine
