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

  iplug::Relaxed<bool> countingIn = false;  // the metronome, before a recording
  iplug::Relaxed<double> countInBeat = 0;   // that the recording will start at
  iplug::Relaxed<bool> micTrackArmed = false;
  iplug::Relaxed<int> recordingTrack = -1;  // -1 none
  iplug::Relaxed<int> numerator = 4, denominator = 4;  // the project's time signature
  iplug::Relaxed<bool> hasContent = false;  // the project holds something that plays

  // Where a note belongs that is played `offset` frames into the coming block.
  double BeatAt(int offset) const {
    if (playing) return beatClock + offset * beatsPerFrame;
    return countingIn ? countInBeat : position;
  }
};

}  // namespace zarvine
