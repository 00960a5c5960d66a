#pragma once

#include <array>
#include <cstdint>

#include "dsp/FixedQueue.h"
#include "dsp/Slots.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

// What a step of the arpeggiator tells the voice that will play its note.
struct ArpNoteInfo {
  double noteOffset = 0;  // semitones
  int64_t phraseId = 0;   // 0: played live
};

// The part of an oscillator's arpeggiator that voices see. The arpeggiator keeps it up to date.
struct ArpeggiatorNotes {
  iplug::Relaxed<bool> on = false;
  bool playsChords = false;  // all held notes at once
  int linkGroup = -1;        // oscillators of one group play the same notes; -1 alone
  double noteOffset = 0;     // semitones, of the current step
  // Length, note, velocity and step, as modulation sources and for the editor; 0 while off.
  iplug::Relaxed<double> outputs[4] = {};
  std::array<bool, kKeys> held{};  // keys held by the player
  int heldCount = 0;
  int heldUntil = 0;  // frame of the block at which the last key was let go
  std::array<FixedQueue<ArpNoteInfo, 16>, kKeys> keyNoteInfo;  // a voice takes the front entry
};

}  // namespace zarvine
