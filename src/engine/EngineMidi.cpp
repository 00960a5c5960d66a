// What an engine does with MIDI before it reaches the voices, and what it remembers of the keys.
#include <algorithm>

#include "engine/LinkedKeys.h"
#include "engine/MidiControllers.h"
#include "engine/ZarvineDSP.h"

namespace zarvine {

using iplug::IMidiMsg;

namespace {

void RemoveFromOrder(NoteTables& notes, int key) {
  const auto begin = notes.heldOrder.begin(), end = begin + notes.heldCount;
  notes.heldCount = int(std::remove(begin, end, uint8_t(key)) - begin);
}

// The newest held key, or -1.
int NewestHeld(const NoteTables& notes) {
  return notes.heldCount > 0 ? notes.heldOrder[notes.heldCount - 1] : -1;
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

  if (mHoldsBackNoteOffs && message.IsNoteOff() && !mChordKeys[key] &&
      mHeldBack.size() < mHeldBack.capacity()) {
    mHeldBack.push_back(message);
    return;
  }
  const bool isPedal = IsController(message, kSustainPedal);
  const bool isOn = params.IsOn(kSlotOscOn);
  if (isPedal && !(arp.on && isOn)) arpeggiator.SetSustain(IsPedalDown(message.data2));
  if (!isOn) {
    if (HandleRpn(message)) return;  // bend ranges hold on when it is on again
    // When the oscillator is on again it must know the pedal, and how hard keys are pressed. Nobody
    // reads the queue meanwhile.
    if (isPedal) {
      queue.Clear();
      message.offset = 0;
      if (!arp.on) QueueMidiMessage(message);
    }
    if (message.Kind() == IMidiMsg::kChannelPressure) {
      TakeSources(message);
      RememberControls(message);
    }
    return;
  }
  if (message.IsNoteOn() && !IsInSplit(key)) return;  // the split may move before the note's end
  TakeSources(message);
  if (IsController(message, kAllNotesOff) || IsController(message, kAllSoundOff)) {
    arpeggiator.SetSustain(false);
    ClearNoteState();
    if (IsController(message, kAllSoundOff)) QueueMidiMessage(message);
    return;
  }
  if (message.IsNoteOn()) TakeNoteOn(key, route.sourceKey, message.offset);
  if (message.IsNoteOff()) {
    TakeNoteOff(key);
    modulation.playerMoves |= notes.heldCount > 0;  // a single voice returns to a held key
  }

  if (arp.on) {
    arpeggiator.QueueInput(message, route.sequenced, route.keepPattern);
    // It plays notes of its own: the pedal holds the chord, not its steps.
    if (isNote || isPedal) return;
  }
  QueueMidiMessage(message);
}

bool ZarvineDSP::IsInSplit(int key) const {
  return !params.IsOn(kSlotSplitOn) ||
         (key >= params[kSlotSplitLow] && key <= params[kSlotSplitHigh]);
}

// Modulation sources that MIDI moves.
void ZarvineDSP::TakeSources(const IMidiMsg& message) {
  const auto play = [&](int source, double value) {
    modulation.Play(source, value, message.offset);
  };
  if (message.IsNoteOn()) {
    play(kSharedVelocity, message.data2 / kMidiTop);
    play(kSharedKeytrack, message.data1 / kMidiTop);
    if (!arp.on) play(kSharedFlipFlop, -modulation.PlayerValue(kSharedFlipFlop, message.offset));
    mLfoRestarts.NoteOn(lfos, message.offset);
  } else if (message.Kind() == IMidiMsg::kPolyPressure) {
    play(kSharedAftertouch, message.data2 / kMidiTop);
  } else if (message.Kind() == IMidiMsg::kChannelPressure) {
    play(kSharedAftertouch, message.data1 / kMidiTop);
  } else if (IsController(message, kBreath)) {
    play(kSharedBreath, message.data2 / kMidiTop);
  } else if (message.Kind() == IMidiMsg::kPitchBend) {
    modulation.FollowHand(kSharedPitchBend, message.offset);  // of one channel's notes
  }
}

void ZarvineDSP::TakeNoteOn(int key, int sourceKey, int offset) {
  const size_t k = size_t(key);
  const bool legato = params.IsOn(kSlotLegato);
  const int now = notes.noteClock + offset;
  if (!legato && !arp.on) {
    const bool joinsChord = params.IsOn(kSlotSmartGlide) && notes.activeKeyMap < 0;
    mChordGlide.NoteOn(key, now, sampleRate, joinsChord);
  }

  if (!arp.on) {
    notes.arrivals[k].Push(
        {legato && notes.AnotherKeyHeld(key), notes.FollowsOther(key, now, sampleRate)});
  }
  notes.noteOnTime[k] = now;
  RemoveFromOrder(notes, key);
  notes.heldOrder[notes.heldCount++] = uint8_t(key);
  notes.held[k] = true;
  notes.pendingTie[k] = false;
  if (IsKey(sourceKey)) notes.lane[k] = int8_t(sourceKey);
  if (arp.on) return;

  if (IsKey(sourceKey)) notes.laneQueue[k].Push(int8_t(sourceKey));
  LinkedNote linked;
  if (notes.activeKeyMap >= 0) {
    LinkedKeyMap& map = notes.linkedKeyMaps[notes.activeKeyMap];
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
      notes.linkedQueue[previous].Push({-1, -1, true});
      notes.lastKey = previous;
    }
  }
  if (previous >= 0 && wasHeld && (legato || activeVoices == 1)) {
    notes.pendingTie[previous] = true;
  }
}

// ---- Notes that the plug-in links

bool ZarvineDSP::ApplyLinkedNoteMask(const std::array<bool, kKeys>& sounding,
                                     const std::array<bool, kKeys>& chord) {
  mChordKeys = chord;
  mHoldsBackNoteOffs = arp.on || params.IsOn(kSlotLegato);
  if (!params.IsOn(kSlotOscOn) || arp.on) return mHoldsBackNoteOffs;

  KeyList held, next;
  for (int key = 0; key < kKeys; ++key) {
    if (!IsInSplit(key)) continue;
    if (sounding[key] && notes.held[key]) held.Add(key);
    if (chord[key]) next.Add(key);
  }
  int focus = -1;
  for (int i = 0; i < notes.heldCount; ++i) {
    const int key = notes.heldOrder[i];
    if (held.Contains(key)) focus = key;  // the newest one stays
  }
  UpdateLinkedKeyMap(notes, held, next, focus, params.IsOn(kSlotSmartGlide));
  mChordGlide.SetChords(held, next);
  return mHoldsBackNoteOffs;
}

void ZarvineDSP::EndLinkedNotes() {
  mHoldsBackNoteOffs = false;
  mChordKeys.fill(false);
  notes.activeKeyMap = -1;
  for (const IMidiMsg& message : mHeldBack) ProcessMidiMsg(message);
  mHeldBack.clear();
}

void ZarvineDSP::FollowArpeggiator(ZarvineDSP& root, bool copyRunning) {
  arpeggiator.FollowRoot(root.arpeggiator, copyRunning);
  UpdatePolyMode();
}

void ZarvineDSP::TakeOwnArpSteps() {
  arpeggiator.LeadItself();
  for (int slot = kSlotArpRate; slot < kSlotFxOn; ++slot) SetArpParam(slot, params[slot]);
}

}  // namespace zarvine
