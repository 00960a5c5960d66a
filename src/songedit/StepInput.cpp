// Keys that are played while the arrangement stands become notes one after the other.
#include <algorithm>
#include <cmath>

#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr float kSameStart = 0.001f;     // beats
constexpr float kShortestStep = 0.001f;  // beats

// Writes the key as a note, or into the one that is there. Returns its index.
int WriteNoteAt(SeqItem& item, const iplug::IMidiMsg& key, float start, float length) {
  const auto known = std::find_if(item.notes.begin(), item.notes.end(), [&](const SeqNote& note) {
    return note.pitch == key.data1 && std::fabs(note.start - start) < kSameStart;
  });
  const int index = int(known - item.notes.begin());
  if (known == item.notes.end()) item.notes.emplace_back();
  SeqNote& note = item.notes[size_t(index)];
  note.start = start;
  note.length = length;
  note.pitch = note.sourcePitch = key.data1;
  note.velocity = key.data2;
  return index;
}

}  // namespace

void SeqRecorder::TakeSteps() {
  const std::vector<RecordedMidiEvent> keys = std::exchange(mStepKeys, {});
  mStepTicks = 0;
  if (keys.empty()) return;
  if (mEdit.stepRecording) {
    WriteStep(keys);
  } else {
    for (const RecordedMidiEvent& key : keys) FillEditedItems(key);
  }
}

void SeqRecorder::FillEditedItems(const RecordedMidiEvent& key) {
  std::erase_if(editedItems, [this](ItemRef ref) { return !mEdit.Find(ref); });
  if (editedItems.empty()) return;
  for (const ItemRef& ref : editedItems) {
    SeqItem& item = *mEdit.Find(ref);
    WriteNoteAt(item, key.message, 0, item.length);
  }
  mEdit.Edited();
}

// All keys start together; then the cursor moves on by a step.
void SeqRecorder::WriteStep(const std::vector<RecordedMidiEvent>& keys) {
  const float grid = mEdit.GridStep();
  float& cursor = mEdit.stepCursor;
  if (mEdit.noteEditorOpen) {
    SeqItem* item = mEdit.ActiveItem();
    if (!item) return;
    if (item->length - cursor <= kShortestStep) cursor = 0;
    const float length = std::min(item->length - cursor, grid);
    mEdit.selectedNotes.clear();
    for (const RecordedMidiEvent& key : keys) {
      mEdit.SelectNote(WriteNoteAt(*item, key.message, cursor, length));
    }
    MoveOn();
    mEdit.noteCursor = cursor;
    mEdit.links.SyncLinkedItemNotes();
  } else {
    int mask = mEdit.selectedTrackMask;
    if (mask == 0) mask = 1 << (SeqModel::IsOscTrack(mEdit.activeTrack) ? mEdit.activeTrack : 0);
    mask = mEdit.links.ArpLeaders(mEdit.links.Closure(mask));
    for (int track = 0; track < kGlobalTrack; ++track) {
      if (!(mask >> track & 1)) continue;
      SeqItem& item = *mEdit.Find(StepItem(track, cursor));
      const float start = cursor - item.start, length = std::min(item.length - start, grid);
      if (length <= kShortestStep) continue;
      for (const RecordedMidiEvent& key : keys) WriteNoteAt(item, key.message, start, length);
    }
    mEdit.links.MergeLinkedTrackItems();
    MoveOn();
  }
  mEdit.Edited();
}

void SeqRecorder::MoveOn() {
  mEdit.stepCursor += mEdit.GridStep();
  if (mEdit.ShownLength() - mEdit.stepCursor <= kShortestStep) mEdit.stepCursor = 0;
  mEdit.ScrollToBeat(mEdit.stepCursor);
}

// The item at a beat, or a new one from there to the end of the bar.
ItemRef SeqRecorder::StepItem(int track, float beat) {
  std::vector<SeqItem>& items = mEdit.tracks[size_t(track)].items;
  for (int i = 0; i < int(items.size()); ++i) {
    const SeqItem& item = items[size_t(i)];
    if (item.start <= beat && beat < item.start + item.length) return {track, i};
  }
  const float bar = mEdit.BarLengthBeats();
  SeqItem item;
  item.start = std::floor(beat / bar) * bar;
  float end = std::min(item.start + bar, mEdit.lengthBeats);
  for (const SeqItem& other : items) {  // there may be one in the same bar
    if (other.start + other.length <= beat)
      item.start = std::max(item.start, other.start + other.length);
    if (other.start > beat) end = std::min(end, other.start);
  }
  item.length = end - item.start;
  items.push_back(item);
  return {track, int(items.size()) - 1};
}

// ---- Undo and redo

// The cursor's beats: of the item in the note editor, of the arrangement otherwise.
int SeqRecorder::CountNotesAt(float beat) const {
  int count = 0;
  const auto add = [&](const SeqItem& item, float start) {
    for (const SeqNote& note : item.notes)
      count += std::fabs(start + note.start - beat) < kSameStart;
  };
  if (mEdit.noteEditorOpen) {
    if (const SeqItem* item = mEdit.ActiveItem()) add(*item, 0);
    return count;
  }
  for (int track = 0; track < kGlobalTrack; ++track) {
    for (const SeqItem& item : mEdit.tracks[size_t(track)].items) add(item, item.start);
  }
  return count;
}

float SeqRecorder::LastStep() const {
  return (mEdit.stepCursor > 0 ? mEdit.stepCursor : mEdit.ShownLength()) - mEdit.GridStep();
}

SeqRecorder::StepNotes SeqRecorder::CountStepNotes() const {
  if (!mEdit.stepRecording) return {};
  return {CountNotesAt(LastStep()), CountNotesAt(mEdit.stepCursor)};
}

void SeqRecorder::FollowRestoredSteps(const StepNotes& before) {
  if (!mEdit.stepRecording) return;
  const StepNotes now = CountStepNotes();
  if (now.last < before.last) {
    mEdit.stepCursor = std::max(LastStep(), 0.0f);
  } else if (now.next > before.next) {
    MoveOn();
  }
  if (mEdit.noteEditorOpen) mEdit.noteCursor = mEdit.stepCursor;
}

}  // namespace zarvine
