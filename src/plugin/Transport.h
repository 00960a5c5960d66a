#pragma once

#include "framework/core/Relaxed.h"

namespace zarvine {

// Where the arrangement plays and whether it records, for every thread to see.
struct Transport {
  // Written by the audio thread, once a block.
  iplug::Relaxed<bool> playing = false;
  iplug::Relaxed<double> position = 0;   // beats
  iplug::Relaxed<double> beatClock = 0;  // beats since the last start or jump
  iplug::Relaxed<double> beatsPerFrame = 0;
  iplug::Relaxed<double> queuedJump = -1;      // the beat that it will jump to, -1 none
  iplug::Relaxed<bool> leadsIntoLoop = false;  // what plays is not the loop yet, but ends in it

  iplug::Relaxed<bool> countingIn = false;  // the metronome, before a recording
  iplug::Relaxed<double> countInBeat = 0;   // that the recording will start at
  iplug::Relaxed<bool> micTrackArmed = false;
  iplug::Relaxed<int> numerator = 4, denominator = 4;  // the project's time signature
  iplug::Relaxed<bool> hasContent = false;             // the project holds something that plays

  // Where a note belongs that is played `offset` frames into the coming block: on the clock that
  // runs on through loops, and in the arrangement, where it may lie a little after a loop's end.
  double BeatAt(int offset) const { return PlaceAt(beatClock, offset); }
  double PositionAt(int offset) const { return PlaceAt(position, offset); }

 private:
  double PlaceAt(double start, int offset) const {
    if (playing) return start + offset * beatsPerFrame;
    return countingIn ? countInBeat : position;
  }
};

}  // namespace zarvine
