#pragma once

#include <string>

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

// A source as the tables know it.
struct ModSource {
  int oscillator = -1;  // that it belongs to; -1: all share it
  int row = -1;         // OwnModSource or SharedModSource; -1: in no table

  bool IsShared() const { return oscillator < 0 && row >= 0; }
  bool IsOwn() const { return oscillator >= 0; }
};
ModSource FindModSource(int source);
int SharedSourceId(int row);
int OwnSourceId(int oscillator, int row);

// A link as the parameter that it moves knows it.
struct ModLinkEntry {
  int source;    // ModSourceId
  double depth;  // -1..1
};

std::string ModSourceName(int source);  // "LFO 2 (OSC 1)"
std::string ModSourceCode(int source);  // two letters

}  // namespace zarvine
