// From which pitch a note glides to its own.
#include <cmath>

#include "dsp/KeyPitch.h"
#include "dsp/voice/Voice.h"

namespace zarvine {

namespace {

// The pitch at which a key sounds now, or else would.
double SoundingPitch(const OscillatorState& state, int key) {
  const Voice* best = nullptr;
  for (const Voice& voice : state.ActiveVoices()) {
    if (voice.lastTriggeredKey != key || voice.closingFadeCount == -1) continue;
    if (best && (voice.IsReleased() != best->IsReleased() ? voice.IsReleased()
                                                          : voice.startTime <= best->startTime))
      continue;
    best = &voice;
  }
  double pitch = best ? best->currentFrequency : state.notes.lastPitch[key];
  if (best && !(pitch > 0)) pitch = best->targetFrequency;
  if (!(pitch > 0)) {
    const int snapped = SnapKey(state, key);
    pitch = SemitonesToHz(state, snapped + TuningOffset(state, snapped));
  }
  return std::isfinite(pitch) && pitch > 0 ? pitch : -1;
}

}  // namespace

Voice::LinkedNoteInfo Voice::TakeLinkedNoteInfo() {
  LinkedNoteInfo info;
  LinkedNote entry;
  NoteTables& notes = state.notes;
  if (!IsKey(key) || !notes.linkedQueue[key].Pop(entry)) return info;
  info.tie = entry.tie;
  if (entry.record >= 0 && entry.record < kLinkedKeyMaps) {
    LinkedKeyMap& map = notes.linkedKeyMaps[entry.record];
    if (!map.pitchesKnown) {
      for (int i = 0; i < kKeys; ++i)
        if (map.keys[i]) map.targetPitch[i] = SoundingPitch(state, i);
      map.pitchesKnown = true;
    }
    info.present = true;
    info.glide = map.hasKeys;
    if (entry.sourceKey >= 0) info.glideFrom = map.targetPitch[entry.sourceKey];
    if (map.useCount > 0) --map.useCount;
  }
  return state.arp.on ? LinkedNoteInfo() : info;
}

void Voice::StartGlide(const NoteStart& note) {
  const SlotValues& params = state.params;
  NoteTables& notes = state.notes;
  const bool always = params.IsOn(kSlotAlwaysGlide), legato = params.IsOn(kSlotLegato);
  mGlideHold = 0;
  glidePending = false;
  currentFrequency = glideStartFrequency = targetFrequency;
  if (!always && (state.arp.on ? !legato : legato && !note.tied && !note.strongTie)) return;

  const bool glides = always || (note.linked.present ? note.linked.glide : note.followsOther);
  if (!glides || params[kSlotGlissando] <= 0.001) return;

  double from = notes.glideSourcePitch;
  if (note.linked.present && note.linked.glide) from = note.linked.glideFrom;
  if (params.IsOn(kSlotSmartGlide) && IsKey(key) && notes.glideFrom[key] > 0) {
    from = notes.glideFrom[key];
    notes.glideFrom[key] = -1;
  }
  if (!(from > 0) || std::abs(from - targetFrequency) < 0.01) return;
  currentFrequency = glideStartFrequency = from;
  glidePending = true;
}

}  // namespace zarvine
