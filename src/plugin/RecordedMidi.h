#pragma once

#include <atomic>
#include <cstdint>

#include "framework/core/IMidiMsg.h"
#include "framework/core/Relaxed.h"
#include "framework/core/SpscRing.h"

namespace zarvine {

struct RecordedMidiEvent {
  iplug::IMidiMsg message;
  double beat = 0;             // on a clock that runs on through loops
  double position = 0;         // in the arrangement
  double before = 0;           // of a wheel: where it stood, -1 or 0 to 1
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
