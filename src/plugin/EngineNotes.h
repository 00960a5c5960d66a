#pragma once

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

  void Send(int oscillator, const iplug::IMidiMsg& message, const NoteRoute& route) override {
    Engine(oscillator).ProcessMidiMsg(message, route);
  }

  void Record(const iplug::IMidiMsg& message, bool legato) override {
    if (!legato && message.IsNoteOff()) return Record(message, -1);  // nobody plays it any more
    int tracks = mRecording.noteTracks;
    for (int o = 0; o < kOscillators; ++o) tracks &= ~((IsLegato(o) != legato) << o);
    if (tracks || !legato) Record(message, tracks);
  }
  void Record(const iplug::IMidiMsg& message, int tracks, const WheelPlaces& before = {}) {
    mRecording.Write({message, mTransport.BeatAt(message.offset),
                      mTransport.PositionAt(message.offset), before, tracks, mTransport.playing,
                      mTransport.leadsIntoLoop});
  }

  bool IsLegato(int oscillator) const override {
    return mEngines[oscillator].params.IsOn(kSlotLegato);
  }
  bool IsHeld(int oscillator, int note) const override {
    const ZarvineDSP& engine = mEngines[oscillator];
    return engine.params.IsOn(kSlotOscOn) && engine.notes.held[note];
  }

  void BeginExchange(int oscillator, const KeySet& sounding, const KeySet& next) override {
    Engine(oscillator).ApplyLinkedNoteMask(ToArray(sounding), ToArray(next));
  }
  void EndExchange() override {
    for (ZarvineDSP& engine : mEngines) engine.EndLinkedNotes();
  }

 private:
  ZarvineDSP& Engine(int oscillator) { return mEngines[oscillator]; }
  static std::array<bool, kKeys> ToArray(const KeySet& keys) {
    std::array<bool, kKeys> flags;
    for (size_t key = 0; key < kKeys; ++key) flags[key] = keys[key];
    return flags;
  }

  std::array<ZarvineDSP, kOscillators>& mEngines;
  RecordedMidi& mRecording;
  const Transport& mTransport;
};

}  // namespace zarvine
