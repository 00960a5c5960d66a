#pragma once

#include <cmath>

namespace zarvine {

// MIDI controllers that engines understand.
enum MidiController : int {
  kModWheel = 1,
  kBreath = 2,
  kDataEntryMsb = 6,
  kDataEntryLsb = 38,
  kSustainPedal = 64,
  kTimbre = 74,
  kRpnLsb = 100,
  kRpnMsb = 101,
  kAllSoundOff = 120,
  kResetControllers = 121,
  kAllNotesOff = 123
};

constexpr double kMidiTop = 127;  // the highest value of a data byte

inline bool IsPedalDown(int value) { return value >= 64; }
// Cheap wheels rest a little off. `position`: -1 or 0 to 1.
inline bool IsWheelAway(double position) { return std::abs(position) > 0.02; }

}  // namespace zarvine
