#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "framework/core/IMidiMsg.h"
#include "framework/core/Relaxed.h"
#include "framework/core/SpscRing.h"

namespace zarvine {

// While a track records a wheel, its lane doesn't pull at the hand: for some time after each move,
// and as long as the pitch is bent.
constexpr double kHandStays = 0.35;  // seconds

using WheelPlaces = std::array<float, 9>;  // on each track: -1 or 0 to 1

struct RecordedMidiEvent {
  iplug::IMidiMsg message;
  double beat = 0;             // on a clock that runs on through loops
  double position = 0;         // in the arrangement
  WheelPlaces before{};        // of a wheel
  int32_t trackMask = 0;       // 0..7 the oscillators' tracks, 8 the global one
  bool playing = false;        // the arrangement ran
  bool leadsIntoLoop = false;  // see Transport
};

// What is played live, on its way into the arrangement. The holder of the engine lock writes, the
// arrangement's editor reads without it. A full ring drops what comes.
class RecordedMidi {
 public:
  // ---- Under the engine lock
  void Write(const RecordedMidiEvent& event) { mRing.Push({event, mTake}); }
  void Discard() { ++mTake; }  // nobody wants what is still unread

  // ---- UI thread. False: nothing is left.
  bool Read(RecordedMidiEvent& event) {
    for (Entry entry; mRing.Pop(entry);) {
      if (entry.take != mTake) continue;
      event = entry.event;
      return true;
    }
    return false;
  }

  // Written by the editor.
  iplug::Relaxed<int> armedTracks = 0;     // that record moves of wheels, as in `trackMask`
  iplug::Relaxed<bool> recording = false;  // the sequencer records, also into its selected tracks
  iplug::Relaxed<int> noteTracks = -1;     // those tracks

 private:
  struct Entry {
    RecordedMidiEvent event;
    int take = 0;
  };
  iplug::SpscRing<Entry, 2048> mRing;
  std::atomic<int> mTake{0};
};

}  // namespace zarvine
