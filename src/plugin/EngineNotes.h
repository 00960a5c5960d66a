#pragma once

#include <algorithm>
#include <array>

#include "engine/ZarvineDSP.h"
#include "plugin/HeldKeys.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"

namespace zarvine {

// Brings what is played to the engines and into the recording. Under the engine lock.
class EngineNotes : public NoteTarget {
 public:
  EngineNotes(std::array<ZarvineDSP, kOscillators>& engines, RecordedMidi& recording,
              const Transport& transport)
      : mEngines(engines), mRecording(recording), mTransport(transport) {}

  // Engines sort their messages by frame. None may overtake an earlier one that still waits there,
  // because a block was left out or the editor came between two messages: a note would never end.
  // The arrangement's notes come within the block, each at its frame.
  void Send(int oscillator, const iplug::IMidiMsg& message, const NoteRoute& route) override {
    iplug::IMidiMsg next = message;
    if (!route.sequenced) next.offset = mNewest = std::max(message.offset, mNewest);
    Engine(oscillator).ProcessMidiMsg(next, route);
  }
  void EndBlock(int frames) { mNewest = std::max(mNewest - frames, 0); }

  void Record(const iplug::IMidiMsg& message) override { Record(message, mRecording.noteTracks); }
  void Record(const iplug::IMidiMsg& message, int tracks) {
    mRecording.Write({message, mTransport.BeatAt(message.offset),
                      mTransport.PositionAt(message.offset), tracks, mTransport.playing});
  }

  bool IsLegato(int oscillator) const override {
    return mEngines[size_t(oscillator)].params.IsOn(kSlotLegato);
  }
  bool IsHeld(int oscillator, int note) const override {
    const ZarvineDSP& engine = mEngines[size_t(oscillator)];
    return engine.params.IsOn(kSlotOscOn) && engine.notes.held[size_t(note)];
  }

  void BeginExchange(int oscillator, const KeySet& sounding, const KeySet& next) override {
    Engine(oscillator).ApplyLinkedNoteMask(ToArray(sounding), ToArray(next));
  }
  void EndExchange() override {
    for (ZarvineDSP& engine : mEngines) engine.EndLinkedNotes();
  }

 private:
  ZarvineDSP& Engine(int oscillator) { return mEngines[size_t(oscillator)]; }
  static std::array<bool, kKeys> ToArray(const KeySet& keys) {
    std::array<bool, kKeys> flags;
    for (size_t key = 0; key < kKeys; ++key) flags[key] = keys[key];
    return flags;
  }

  std::array<ZarvineDSP, kOscillators>& mEngines;
  RecordedMidi& mRecording;
  const Transport& mTransport;
  int mNewest = 0;  // frame of the newest message that no block has played
};

}  // namespace zarvine
