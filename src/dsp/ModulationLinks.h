#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

#include "dsp/Slots.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

constexpr double kLinkThreshold = 1e-7;  // a smaller depth is no link
constexpr double kSilentSource = 1e-4;   // a source up to it moves nothing
constexpr int kMacroLinks = 4;           // LFOs that can move one macro

// How far each source moves each parameter of an oscillator; 0 is no link. The editor writes them
// and then marks the routes dirty.
struct OscLinkDepths {
  iplug::Relaxed<double> own[kOwnModSources][kModulationSlots];
  iplug::Relaxed<double> shared[kSharedModSources][kModulationSlots];

  bool IsMovedByNotes(int slot) const;  // by a source that differs from note to note
};

// Parameters that sound doesn't follow from frame to frame take new values of their links every
// kStepFrames of the clock, so that the buffer's size doesn't matter.
constexpr int kStepFrames = 256;

// Wheels, pressure and new notes are heard gliding for so many frames, the velocity of legato notes
// longest.
constexpr int kPlayerGlides = 24 * kStepFrames;

struct SlotList {
  int count = 0;
  uint8_t slots[kModulationSlots];

  void Add(int slot) { slots[count++] = uint8_t(slot); }
  const uint8_t* begin() const { return slots; }
  const uint8_t* end() const { return slots + count; }
};

// What sources of one kind add to each parameter together.
class ModulationSum {
 public:
  double operator[](int slot) const { return mOffsets[slot]; }
  void Clear();
  // `depths`: how far the source moves each parameter; `linked` are those that it moves at all.
  void Add(double value, const SlotList& linked, const iplug::Relaxed<double>* depths);

 private:
  iplug::Relaxed<double> mOffsets[kModulationSlots];
  bool mIsClear = true;
};

// The links that exist, found from either end.
struct ModulationRoutes {
  SlotList own[kOwnModSources], shared[kSharedModSources];

  // Per parameter, a bit for each linked source whose value moves from sample to sample.
  uint8_t macros[kModulationSlots] = {};
  uint8_t lfos[kModulationSlots] = {};
  uint8_t oscs[kModulationSlots] = {};
  bool IsPerSample(int slot) const { return macros[slot] | lfos[slot] | oscs[slot]; }
  uint8_t linkedOscs = 0;    // a bit for each whose sound moves something
  uint8_t followedOscs = 0;  // ... from sample to sample
  bool movesBlend = false;   // something moves how this oscillator blends into others

  // Linked parameters that take a new value only every kStepFrames, and what moves them.
  SlotList stepped;
  bool movesSteps = false;   // sources that always move
  bool playerSteps = false;  // those of the player
  uint8_t macroSteps = 0;    // a bit for each macro

  // Linked parameters that voices follow from frame to frame, and a number that differs when one of
  // these links comes or goes.
  SlotList followed;
  uint64_t followedLinks = 0;

  // The order in which LFOs play: those that move another one's start phase come before it, which
  // follows them from frame to frame (a bit each). In a circle some take steps.
  std::array<uint8_t, kLfos> lfoOrder{0, 1, 2, 3};
  uint8_t phaseSources[kLfos] = {};

  void Rebuild(const OscLinkDepths& depths);

 private:
  void OrderLfos();
  void FindUses();
};

// An LFO, of any oscillator, that moves a macro.
struct MacroLink {
  int source = -1;  // oscillator
  double depth = 0;
  double contribution = 0;  // already in the macro's modulation for this block
};

// The links of one oscillator and the present values of their sources.
struct Modulation {
  OscLinkDepths depths;
  iplug::Relaxed<bool> routesDirty = true;
  ModulationRoutes routes;

  iplug::Relaxed<double> macro[kMacros];  // -1..1
  uint8_t glidingMacros = 0;              // a bit for each that somebody has just turned
  double macroModulation[kMacros] = {};   // the LFOs' and arpeggiators' share, for this block
  MacroLink macroLinks[kMacros][kMacroLinks];
  iplug::Relaxed<double> pitchBend;  // -1..1, as it arrived
  double appliedPitchBend = 0;       // as the pitch follows it, in steps
  iplug::Relaxed<double> modWheel, velocity, aftertouch, keytrack, breath;  // 0..1
  iplug::Relaxed<double> flipFlop = 1.0;  // +1 or -1, alternates from note to note
  iplug::Relaxed<double> modWheelRatio = 1.0;
  iplug::Relaxed<double> osc[kOscillators];  // how loud each oscillator is, smoothed

  // What the sources that all voices of an engine share add up to. They have one value for each
  // block.
  ModulationSum macroSum, lfoSum, arpSum;

  // The player's sources, from kSharedPitchBend on.
  std::array<double, kPlayerSources> PlayerValues() const {
    return {pitchBend, modWheel, velocity, aftertouch, keytrack, flipFlop, breath};
  }

  // What the player moves within a block. Audio thread.
  void Play(int source, double value, int frame);  // kSharedPitchBend to kSharedBreath
  void FollowHand(int source, int frame);          // what it moves glides for a while
  // Pitch bend and modulation wheel: what else moves one leaves the player's own where it stands.
  void MoveWheel(int source, double value);
  void ReturnWheel(int source);
  void SetOwnWheel(int source, double value) { mOwnWheels[source - kSharedPitchBend] = value; }
  double OwnWheel(int source) const { return mOwnWheels[source - kSharedPitchBend]; }
  void GoTo(int frame);       // the sources have their values of that frame
  void EndBlock(int frames);  // frames count from the next one on
  double PlayerValue(int source, int frame) const;
  std::array<double, kPlayerSources> PlayerValues(int frame) const;
  struct PlayerChange {
    int frame, source;
    double before, value;
  };
  std::vector<PlayerChange> playerChanges;  // of this block and later ones, by frame
  size_t played = 0;                        // of them
  bool playerMoves = false;                 // until somebody has seen it
  int now = 0;                              // frame of the block

  void RebuildRoutes();
  // The wheels, pressure and breath that have just moved: a bit each, from kSharedPitchBend on.
  unsigned MovingHands() const;
  bool IsTurned(int slot) const;  // by them, or by such a macro
  // What all sources together add to a parameter, in knob travel.
  double Offset(int slot) const;
  double SharedOffset(int slot) const;  // the part of the player and of other oscillators

 private:
  iplug::Relaxed<double>& Player(int source);
  void Change(int source, double value, int frame);

  double mOwnWheels[2] = {};
  std::array<int, kPlayerSources> mGlides{};  // frames for which each source is heard gliding
};

}  // namespace zarvine
