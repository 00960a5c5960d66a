// Live keys become notes of the tracks that record.
#include <algorithm>
#include <cmath>

#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr float kSameNote = 0.01f;        // beats
constexpr float kSameBeat = 1e-4f;        // beats
constexpr float kOverlap = 0.01f;         // beats
constexpr double kLongestBlock = 0.5;     // beats that a key may lie after the end of a loop
constexpr float kFreeItemLength = 0.25f;  // beats, the least where nothing snaps
constexpr float kFinestSnap = 1 / 32.0f;
constexpr double kEarly = 0.03;     // seconds that a hand may be before the first beat
constexpr double kTogether = 0.05;  // seconds in which a hand lets go of a chord

}  // namespace

void SeqRecorder::DrainRecordedEvents() {
  for (RecordedMidiEvent event; mEdit.plugin.recordedMidi.Read(event);) {
    const bool records = mEdit.recording || mEdit.preCountPending;
    if (!event.message.IsNoteOn() && !event.message.IsNoteOff()) {
      TakeWheel(event);
    } else if (records && (event.playing || mEdit.playing || mEdit.preCountPending)) {
      TakeNote(event);
    } else if (event.message.IsNoteOn() && !event.playing) {
      mStepKeys.push_back(event);
      mStepTicks = 0;
    }
  }
}

void SeqRecorder::TakeNote(const RecordedMidiEvent& event) {
  const int channel = event.message.Channel(), pitch = event.message.data1;
  std::erase_if(heldRecordNotes, [&](const HeldNote& note) {
    const bool ends =
        note.channel == channel && note.pitch == pitch && (note.trackMask & event.trackMask);
    if (ends && mEdit.recording) FinishRecordedNote(note, event.beat);
    return ends;
  });
  if (!event.message.IsNoteOn() || event.trackMask <= 0 || GoOnWithNote(event)) return;
  HeldNote note;
  note.channel = channel;
  note.pitch = pitch;
  note.velocity = event.message.data2;
  note.trackMask = event.trackMask & 0xff;
  note.playedBeat = event.beat;
  OpenNote(note, RangeAround(event), event.position);
}

// A key that is held while one take ends and the next one begins is pressed anew for that.
bool SeqRecorder::GoOnWithNote(const RecordedMidiEvent& event) {
  const auto note = std::find_if(mCutNotes.begin(), mCutNotes.end(), [&](const HeldNote& cut) {
    return cut.channel == event.message.Channel() && cut.pitch == event.message.data1 &&
           cut.trackMask == (event.trackMask & 0xff) && event.beat >= cut.playedBeat &&
           event.beat < cut.lastBeat;
  });
  if (note == mCutNotes.end()) return false;
  for (int track = 0; track < kGlobalTrack; ++track) {
    if (!(note->trackMask >> track & 1)) continue;
    const SeqItem* item = FindNote(track, *note).item;
    if (!item) return false;
    recordingItem[size_t(track)] = int(item - mEdit.tracks[size_t(track)].items.data());
  }
  heldRecordNotes.push_back(*note);
  return true;
}

// What played when the key was pressed: since then a region may have gone on to the loop.
SeqRange SeqRecorder::RangeAround(const RecordedMidiEvent& event) const {
  const bool hasGoneOn = event.leadsIntoLoop && mEdit.activeRegion < 0;
  return hasGoneOn ? mLastRange : mEdit.PlayedRange();
}

// The range, or where the position lies a little after its end, the next one: then the position
// moves to there.
SeqRange SeqRecorder::PlaceInRange(SeqRange range, double& position) const {
  position = std::max(position, 0.0);
  const double after = position - range.end;
  if (after < 0) return range;
  if (after >= kLongestBlock) return {0, mEdit.lengthBeats};
  const SeqRange next = mEdit.RangeAfter(range);
  position = next.start + std::fmod(after, next.Length());
  return next;
}

void SeqRecorder::OpenNote(HeldNote note, SeqRange range, double position) {
  note.range = PlaceInRange(range, position);
  note.start = float(position);
  note.lastBeat = note.playedBeat + note.range.end - position;
  if (mEdit.snapBeats > 0) {
    note.snapBeats = std::max(mEdit.snapBeats, kFinestSnap);
    const double origin = position < note.range.start ? 0 : note.range.start;
    if (!mEdit.preCountPending) {
      note.start = float(SnapBeatWithSwing(position, note.snapBeats, mEdit.MasterSwingAmount(),
                                           origin, mEdit.snapKind != 0));
    }
  }
  const double early = note.snapBeats > 0 ? kSameBeat : BeatsIn(kEarly);
  if (note.start > note.range.end - early) {  // it belongs to the next round
    note.range = mEdit.RangeAfter(note.range);
    note.start = note.range.start;
    note.lastBeat += note.range.Length();
  }
  if (heldRecordNotes.empty()) mLetGo = {};
  // It may glide from keys that are still held: they overlap, wherever both snap to.
  for (HeldNote& held : heldRecordNotes) {
    if (!(held.trackMask & note.trackMask)) continue;
    held.reach = std::max(held.reach, note.start + kOverlap);
    held.nextBeat = note.playedBeat;
  }
  heldRecordNotes.push_back(note);
  if (mEdit.recording) WriteNote(note, note.snapBeats > 0 ? note.snapBeats : kFreeItemLength);
}

void SeqRecorder::WriteNote(const HeldNote& held, float length) {
  for (int track = 0; track < kGlobalTrack; ++track) {
    if (!(held.trackMask >> track & 1)) continue;
    NotePlace place = FindNote(track, held);
    if (!place.note) {
      place.item = &RecordingItemAt(track, held.start);
      place.note = &place.item->notes.emplace_back();
      place.note->start = std::max(held.start - place.item->start, 0.0f);
    }
    SeqNote& note = *place.note;
    note.pitch = note.sourcePitch = held.pitch;
    note.velocity = held.velocity;
    // An arpeggiator doesn't glide, and would play both keys at that step.
    const bool isArp = mEdit.plugin.ParamValue(ParamIndex::Block(track, kSlotArpOn)) >= 0.5;
    const float least = held.isReplaced && isArp ? 0 : held.reach - held.start;
    note.length = std::min(std::max(length, least), held.range.end - held.start);
    // The item may reach over the next one, or the note would end too early.
    place.item->length = std::max(place.item->length, note.start + note.length);
  }
  recordingChanged = true;
}

// Looks through all items for where a held note was written: they may lie over each other.
SeqRecorder::NotePlace SeqRecorder::FindNote(int track, const HeldNote& held) const {
  for (SeqItem& item : mEdit.tracks[size_t(track)].items) {
    for (SeqNote& note : item.notes) {
      const float start = item.start + note.start;
      if (note.pitch == held.pitch && std::fabs(start - held.start) < kSameNote) {
        return {&item, &note};
      }
    }
  }
  return {};
}

void SeqRecorder::FinishRecordedNote(HeldNote note, double endBeat) {
  note.isReplaced = endBeat <= note.nextBeat;
  float length = std::max(float(endBeat - note.playedBeat), note.ShortestLength());
  if (note.snapBeats > 0) {
    const auto lengthTo = [&](float end) {
      const double step = SnapBeatWithSwing(end, note.snapBeats, mEdit.MasterSwingAmount(),
                                            note.range.start, mEdit.snapKind != 0);
      return float(step) - note.start;
    };
    const float shortest = std::min(lengthTo(note.start + note.snapBeats), note.snapBeats);
    length = EndWithChord(note, endBeat, std::max(lengthTo(note.start + length), shortest));
  }
  WriteNote(note, length);
  for (int track = 0; track < kGlobalTrack; ++track) {
    if (note.trackMask >> track & 1) KeepStrokesApart(track, note);
  }
}

// Of keys that are let go together, the one that was pressed last ends last: a legato oscillator
// would fall back to another one for a whole step.
float SeqRecorder::EndWithChord(const HeldNote& note, double endBeat, float length) {
  const double start = note.lastBeat - (note.range.end - note.start);  // on the clock
  const float others = float(mLetGo.endBeat - start);
  if (note.playedBeat >= mLetGo.beat || endBeat > mLetGo.beat + BeatsIn(kTogether)) {
    mLetGo.beat = endBeat;
  } else if (note.playedBeat < mLetGo.pressedBeat) {
    return std::min(length, others);
  } else {
    length = std::max(length, others);
  }
  mLetGo.pressedBeat = note.playedBeat;
  mLetGo.endBeat = start + length;
  return length;
}

// A note that reaches over its key's next stroke would swallow that: by a hair for a glide, or by a
// step, as the one has snapped to a later beat and the other to an earlier one.
void SeqRecorder::KeepStrokesApart(int track, const HeldNote& held) {
  SeqNote& written = *FindNote(track, held).note;
  const float most = held.snapBeats + 2 * kOverlap;
  const auto part = [most](SeqNote& first, float overlap) {
    const bool isSameStroke = overlap > first.length - kSameNote;
    if (overlap > 0 && overlap < most && !isSameStroke) first.length -= overlap;
  };
  for (SeqItem& item : mEdit.tracks[size_t(track)].items) {
    for (SeqNote& other : item.notes) {
      if (&other == &written || other.pitch != held.pitch) continue;
      const float start = item.start + other.start;
      start < held.start ? part(other, start + other.length - held.start)
                         : part(written, held.start + written.length - start);
    }
  }
}

void SeqRecorder::FinishNotesAtLoopEnd() {
  const double clock = mEdit.plugin.transport.beatClock;
  std::erase_if(heldRecordNotes, [&](const HeldNote& note) {
    if (clock < note.lastBeat - kSameBeat) return false;
    FinishRecordedNote(note, note.lastBeat);
    return true;
  });
}

void SeqRecorder::FinishAllNotes(double endBeat) {
  for (const HeldNote& note : heldRecordNotes)
    FinishRecordedNote(note, std::min(endBeat, note.lastBeat));
  heldRecordNotes.clear();
}

// ---- Items that are recorded to

// Shows what is being recorded up to now.
void SeqRecorder::GrowToCursor() {
  bool grew = false;
  const double clock = mEdit.plugin.transport.beatClock;
  for (const HeldNote& note : heldRecordNotes) {
    const float length = float(clock - note.playedBeat);
    if (length > note.ShortestLength()) WriteNote(note, length);
  }
  for (int track = 0; track < kGlobalTrack; ++track) {
    const int index = recordingItem[size_t(track)];
    SeqItem* item = mEdit.Find({track, index});
    if (!item) continue;
    const float length = std::min(mEdit.cursorBeat - item->start, RoomFor(track, index));
    grew |= length > item->length;
    item->length = std::max(item->length, length);
  }
  if (grew) mEdit.TellWindow();
}

// The loop began again since the last tick: what was recorded up to there goes to the loop's end.
void SeqRecorder::FillRound() {
  for (int track = 0; track < kGlobalTrack; ++track) {
    const int index = recordingItem[size_t(track)];
    SeqItem* item = mEdit.Find({track, index});
    if (!item || item->start + item->length < mLastCursor - kSameBeat) continue;
    item->length = RoomFor(track, index);
  }
}

// A recording ends where a step of the snap does.
void SeqRecorder::RoundItems() {
  const float snap = mEdit.snapBeats;
  for (int track = 0; track < kGlobalTrack; ++track) {
    const int index = recordingItem[size_t(track)];
    SeqItem* item = mEdit.Find({track, index});
    if (!item || !(snap > 0)) continue;
    const float rounded = std::ceil(item->length / snap - kSameBeat) * snap;
    item->length = std::min(std::max(rounded, snap), RoomFor(track, index));
  }
}

SeqItem& SeqRecorder::RecordingItemAt(int track, float beat) {
  const std::vector<SeqItem>& items = mEdit.tracks[size_t(track)].items;
  int& current = recordingItem[size_t(track)];
  const SeqItem* item = mEdit.Find({track, current});
  const bool goesOn = item && item->start <= beat + kSameBeat &&
                      beat < item->start + RoomFor(track, current) + kSameBeat;
  if (!goesOn) {
    const auto covers = [&](const SeqItem& other) {
      return other.start <= beat + kSameBeat && beat < other.start + other.length;
    };
    const auto found = std::find_if(items.begin(), items.end(), covers);
    current = found == items.end() ? NewRecordingItem(track, beat) : int(found - items.begin());
  }
  return mEdit.tracks[size_t(track)].items[size_t(current)];
}

int SeqRecorder::NewRecordingItem(int track, float beat) {
  std::vector<SeqItem>& items = mEdit.tracks[size_t(track)].items;
  const float snap = mEdit.snapBeats > 0 ? mEdit.snapBeats : kFreeItemLength;
  SeqItem item;
  item.length = snap;
  item.start = mEdit.snapBeats > 0 ? std::floor(beat / snap + kSameBeat) * snap : beat;
  for (const SeqItem& other : items) {
    const float end = other.start + other.length;
    if (end <= beat + kSameBeat) item.start = std::max(item.start, end);
  }
  items.push_back(item);
  const int index = int(items.size()) - 1;
  items.back().length = std::min(std::max(snap, mEdit.BarLengthBeats()), RoomFor(track, index));
  if (track == mEdit.activeTrack) mEdit.SelectItem(track, index);
  return index;
}

float SeqRecorder::RoomFor(int track, int index) const {
  const std::vector<SeqItem>& items = mEdit.tracks[size_t(track)].items;
  const SeqItem& item = items[size_t(index)];
  const float rangeEnd = mEdit.PlayedRange().end;
  float end = item.start < rangeEnd ? rangeEnd : mEdit.lengthBeats;
  for (const SeqItem& other : items) {
    if (other.start > item.start + kSameBeat) end = std::min(end, other.start);
  }
  return std::max(end, item.start + item.length) - item.start;
}

}  // namespace zarvine
