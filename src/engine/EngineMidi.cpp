// What an engine does with MIDI before it reaches the voices, and what it remembers of the keys.
#include <algorithm>

#include "engine/LinkedKeys.h"
#include "engine/MidiControllers.h"
#include "engine/ZarvineDSP.h"

namespace zarvine {

using iplug::IMidiMsg;

namespace {

bool IsKey(int key) { return key >= 0 && key < kKeys; }

void RemoveFromOrder(NoteTables& notes, int key) {
  const auto begin = notes.heldOrder.begin(), end = begin + notes.heldCount;
  notes.heldCount = int(std::remove(begin, end, uint8_t(key)) - begin);
}

// The newest held key, or -1.
int NewestHeld(const NoteTables& notes) {
  return notes.heldCount > 0 ? notes.heldOrder[size_t(notes.heldCount - 1)] : -1;
}

bool IsController(const IMidiMsg& message, int controller) {
  return message.Kind() == IMidiMsg::kController && message.data1 == controller;
}

}  // namespace

void ZarvineDSP::ProcessMidiMsg(const IMidiMsg& raw, const NoteRoute& route) {
  IMidiMsg message = raw;
  message.data1 &= 0x7F;
  message.data2 &= 0x7F;
  const bool isNote = message.IsNoteOn() || message.IsNoteOff();
  const int key = message.data1;

  if (mLinking && mHoldsBackNoteOffs && message.IsNoteOff() && !mChordKeys[size_t(key)] &&
      mHeldBack.size() < mHeldBack.capacity()) {
    mHeldBack.push_back(message);
    return;
  }
  const bool isPedal = IsController(message, kSustainPedal);
  const bool isOn = params.IsOn(kSlotOscOn);
  if (isPedal && !(arp.on && isOn)) arpeggiator.SetSustain(message.data2 > 63);
  if (!isOn) {
    if (HandleRpn(message)) return;  // bend ranges hold on when it is on again
    // Nobody reads the queue meanwhile; when the oscillator is on again it must know the pedal.
    if (isPedal) {
      queue.Clear();
      message.offset = 0;
      QueueMidiMessage(message);
    }
    return;
  }
  if (message.IsNoteOn() && !IsInSplit(key)) return;  // the split may move before the note's end
  TakeSources(message);
  if (IsController(message, kAllNotesOff) || IsController(message, kAllSoundOff)) {
    arpeggiator.SetSustain(false);
    ClearNoteState();
    return;
  }
  if (message.IsNoteOn()) TakeNoteOn(key, route.sourceKey);
  if (message.IsNoteOff()) TakeNoteOff(key);

  if (arp.on) {
    arpeggiator.QueueInput(message, route.sequenced, route.keepPattern);
    if (isNote) return;  // the arpeggiator plays notes of its own
  }
  QueueMidiMessage(message);
}

bool ZarvineDSP::IsInSplit(int key) const {
  return !params.IsOn(kSlotSplitOn) ||
         (key >= params[kSlotSplitLow] && key <= params[kSlotSplitHigh]);
}

// Modulation sources that MIDI moves.
void ZarvineDSP::TakeSources(const IMidiMsg& message) {
  if (message.IsNoteOn()) {
    modulation.velocity = message.data2 / 127.0;
    modulation.keytrack = message.data1 / 127.0;
    if (!arp.on) modulation.flipFlop = -modulation.flipFlop;
    mLfoRestarts.NoteOn(lfos, message.offset);
  } else if (message.Kind() == IMidiMsg::kPolyPressure) {
    modulation.aftertouch = message.data2 / 127.0;
  } else if (message.Kind() == IMidiMsg::kChannelPressure) {
    modulation.aftertouch = message.data1 / 127.0;
  } else if (IsController(message, kBreath)) {
    modulation.breath = message.data2 / 127.0;
  }
}

void ZarvineDSP::TakeNoteOn(int key, int sourceKey) {
  const size_t k = size_t(key);
  const bool legato = params.IsOn(kSlotLegato);
  notes.noteOnTime[k] = notes.noteClock;
  if (!legato && !arp.on) {
    const bool joinsChord = params.IsOn(kSlotSmartGlide) && notes.activeKeyMap < 0;
    mChordGlide.NoteOn(key, notes.noteClock, sampleRate, joinsChord);
  }

  if (!arp.on) notes.tieQueue[k].Push(legato && notes.AnotherKeyHeld(key));
  RemoveFromOrder(notes, key);
  notes.heldOrder[size_t(notes.heldCount++)] = uint8_t(key);
  notes.held[k] = true;
  notes.pendingTie[k] = false;
  if (IsKey(sourceKey)) notes.lane[k] = int8_t(sourceKey);
  if (arp.on) return;

  if (IsKey(sourceKey)) notes.laneQueue[k].Push(int8_t(sourceKey));
  LinkedNote linked;
  if (notes.activeKeyMap >= 0) {
    LinkedKeyMap& map = notes.linkedKeyMaps[size_t(notes.activeKeyMap)];
    linked = {int8_t(notes.activeKeyMap), int8_t(map.targetKey[k]), false};
    ++map.useCount;
  }
  notes.linkedQueue[k].Push(linked);
  notes.lastKey = key;
}

void ZarvineDSP::TakeNoteOff(int key) {
  const size_t k = size_t(key);
  const bool legato = params.IsOn(kSlotLegato);
  const bool wasHeld = notes.held[k];
  if (!legato && !arp.on) mChordGlide.NoteOff(key);
  notes.held[k] = notes.pendingTie[k] = false;
  notes.lane[k] = -1;
  RemoveFromOrder(notes, key);
  const int previous = NewestHeld(notes);

  if (!arp.on && previous < 0) {
    if (notes.lastKey == key) notes.lastKey = -1;
  } else if (!arp.on) {
    // The allocator lets a monophonic oscillator return to the key still held: as one note.
    const bool returns = legatoAllocator ? notes.lastKey == key
                                         : activeVoices == 1 && !arpeggiator.IsSustainDown() &&
                                               notes.lastKey != previous;
    if (returns) {
      notes.linkedQueue[size_t(previous)].Push({-1, -1, true});
      notes.lastKey = previous;
    }
  }
  if (previous >= 0 && wasHeld && (legato || activeVoices == 1)) {
    notes.pendingTie[size_t(previous)] = true;
  }
}

// ---- Notes that the plug-in links

bool ZarvineDSP::ApplyLinkedNoteMask(const std::array<bool, kKeys>& sounding,
                                     const std::array<bool, kKeys>& chord) {
  mLinking = true;
  mChordKeys = chord;
  mHoldsBackNoteOffs = arp.on || params.IsOn(kSlotLegato);
  if (!params.IsOn(kSlotOscOn) || arp.on) return mHoldsBackNoteOffs;

  KeyList held, next;
  for (int key = 0; key < kKeys; ++key) {
    if (!IsInSplit(key)) continue;
    if (sounding[size_t(key)] && notes.held[size_t(key)]) held.Add(key);
    if (chord[size_t(key)]) next.Add(key);
  }
  int focus = -1;
  for (int i = 0; i < notes.heldCount; ++i) {
    const int key = notes.heldOrder[size_t(i)];
    if (held.Contains(key)) focus = key;  // the newest one stays
  }
  UpdateLinkedKeyMap(notes, held, next, focus, params.IsOn(kSlotSmartGlide));
  mChordGlide.SetChords(held, next);
  return mHoldsBackNoteOffs;
}

void ZarvineDSP::EndLinkedNotes() {
  mLinking = mHoldsBackNoteOffs = false;
  mChordKeys.fill(false);
  notes.activeKeyMap = -1;
  for (const IMidiMsg& message : mHeldBack) ProcessMidiMsg(message);
  mHeldBack.clear();
}

}  // namespace zarvine
