#pragma once

#include "engine/ModSources.h"
#include "ui/shell/ControlTags.h"

namespace zarvine {

// The sources of a player's hands and breath, as handles at the bottom of the window.
struct PerformanceSource {
  int id;  // see ModSourceId
  const char* label;
  float width;
  int stripTag;  // above the keyboard; in the panel they have kTagPerformanceSource + place
};
constexpr PerformanceSource kPerformanceSources[] = {
    {kSourcePitchBend, "Pitch Bend", 105, kTagSourcePitchBend},
    {kSourceModWheel, "Mod Wheel", 105, kTagSourceModWheel},
    {kSourceVelocity, "Velocity", 90, kTagSourceVelocity},
    {kSourceAftertouch, "Aftertouch", 110, kTagSourceAftertouch},
    {kSourceKeytrack, "Keytrack", 100, kTagSourceKeytrack},
    {kSourceFlipFlop, "Flip Flop", 100, kTagSourceFlipFlop},
    {kSourceBreath, "Breath", 100, kTagSourceBreath},
    {kSourceOscillators, "OSC1-8", 95, kTagSourceOscillators}};

}  // namespace zarvine
