#pragma once

#include <array>
#include <cstdint>

#include "dsp/FixedQueue.h"
#include "dsp/KeyPitches.h"
#include "dsp/LinkedKeyMap.h"
#include "dsp/Slots.h"

namespace zarvine {

class Voice;

struct LinkedNote {
  int8_t record = -1;     // index into NoteTables::linkedKeyMaps
  int8_t sourceKey = -1;  // the key it glides from
  bool tie = false;
};
constexpr int kLinkedKeyMaps = 16;

// What a key found when it went down. Its voice starts later, when others may be up already.
struct KeyArrival {
  bool tied = false;          // legato: another key was held
  bool followsOther = false;  // another key was held that is no part of its chord
};

// What an engine knows of its keys, and what it leaves there for the voice that plays the next note
// of a key. Audio thread, under the engine lock.
struct NoteTables : KeyPitches {
  template <typename T>
  using PerKey = std::array<T, kKeys>;

  // Keys as they are held.
  PerKey<bool> held{};
  PerKey<bool> pendingTie{};               // a monophonic oscillator returns to this key
  PerKey<int8_t> lane;                     // key of the message that made this note, -1 none
  std::array<uint8_t, kKeys> heldOrder{};  // oldest first
  int heldCount = 0;
  int lastKey = -1;

  // For the next voice that starts a note on a key, which takes the front entry.
  PerKey<FixedQueue<int8_t, 16>> laneQueue;
  PerKey<FixedQueue<KeyArrival, 16>> arrivals;
  PerKey<FixedQueue<LinkedNote, 16>> linkedQueue;
  std::array<LinkedKeyMap, kLinkedKeyMaps> linkedKeyMaps{};
  int activeKeyMap = -1;

  // Glides between notes. Pitches in Hz, -1 unknown.
  double glideSourcePitch = -1;  // of the note played last
  PerKey<int> noteOnTime{};      // by noteClock
  int noteClock = 0;             // frames, up to this block

  // Written by the voices.
  PerKey<Voice*> voice{};         // that took the key last
  const Voice* newest = nullptr;  // that started a note last
  int nextLane = 0;               // for notes without a lane of their own
  int pingPongNotes = 0;          // sample notes started, for "Sample Ping Pong"

  NoteTables() { lane.fill(-1); }

  bool AnotherKeyHeld(int key) const {
    for (int i = 0; i < heldCount; ++i)
      if (heldOrder[i] != key) return true;
    return false;
  }
  // Whether another key was held longer than a chord takes, at a time of the note clock.
  bool FollowsOther(int key, int time, double sampleRate) const {
    for (int i = 0; i < heldCount; ++i) {
      const int other = heldOrder[i];
      if (other != key && time - noteOnTime[other] > kChordSeconds * sampleRate) return true;
    }
    return false;
  }
};

}  // namespace zarvine
