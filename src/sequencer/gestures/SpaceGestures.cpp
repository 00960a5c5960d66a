#include "sequencer/gestures/SpaceGestures.h"

#include <algorithm>
#include <cmath>

#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/gestures/ViewGestures.h"

namespace zarvine {

namespace {

constexpr float kShortestNote = 0.001f;  // beats

// A span without a width touches what is there, too.
bool Touches(SeqRange span, float start, float end) {
  if (span.start == span.end) return start <= span.start && span.start <= end;
  return span.start < end && span.end > start;
}

}  // namespace

// ---- LaneTap

LaneTap::LaneTap(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press), mBeat(Layout().XToBeat(press.x)) {
  const int track = Layout().TrackAtY(press.y);
  const bool isOnRow = mEdit.IsTrack(track) && Layout().IsOnTimeline(press.x) &&
                       press.y < Layout().TrackTop(track) + Layout().TrackBaseHeight();
  if (isOnRow && track != kGlobalTrack) mTrack = track;
}

Gesture::Next LaneTap::Drag(float x, float y, const IMouseMod&) {
  if (!IsAway(x, y)) return nullptr;
  if (IsHeld(kHeldOnEmptySpace)) return std::make_unique<Marquee>(mView, mPress);
  return std::make_unique<Pan>(mView, mPress);
}

Gesture::Next LaneTap::Idle() {
  return IsHeld(kHeldOnEmptySpace) ? std::make_unique<Marquee>(mView, mPress) : nullptr;
}

void LaneTap::Release(float x, float y, const IMouseMod&) {
  if (!mEdit.IsTrack(mTrack)) return;
  mEdit.SelectTrack(mTrack, false, false);
  if (mEdit.IsAudioTrack(mTrack)) {
    mView.menus.ShowAudioLaneMenu(mTrack, mBeat, x, y);
  } else {
    mView.feedback.hoverLeftEdge = false;
    mEdit.PlaceMidiItem(mTrack, mBeat);
    Layout().ScrollToActiveItem();
  }
}

// ---- GridTap

GridTap::GridTap(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press), mPitch(Layout().PitchAtY(press.y)), mBeat(Layout().XToBeat(press.x)) {}

Gesture::Next GridTap::Drag(float x, float y, const IMouseMod&) {
  if (!IsAway(x, y)) return nullptr;
  if (IsHeld(kHeldOnEmptySpace)) return std::make_unique<Marquee>(mView, mPress);
  return std::make_unique<Pan>(mView, mPress);
}

Gesture::Next GridTap::Idle() {
  return IsHeld(kHeldOnEmptySpace) ? std::make_unique<Marquee>(mView, mPress) : nullptr;
}

void GridTap::Release(float, float, const IMouseMod&) {
  if (!mEdit.BeforeEdit()) return;
  SeqItem* item = mEdit.ActiveItem();
  if (!item || !mEdit.noteEditorOpen) return;
  const float grid = mEdit.GridStep(), swing = mEdit.MasterSwingAmount();
  const auto snap = [=](float beat) {
    return float(SnapBeatWithSwing(beat, grid, swing, 0, false));
  };
  const float start = std::clamp(snap(mBeat), 0.0f, std::max(item->length - grid, 0.0f));
  const float length = std::min({item->length - start, grid, snap(start + grid) - start});
  if (length <= kShortestNote) return;
  // A tap just before a note is nearer to where that begins: two there would look like one.
  std::vector<SeqNote>& notes = item->notes;
  const auto there = std::find_if(notes.begin(), notes.end(), [&](const SeqNote& note) {
    return note.pitch == mPitch && std::fabs(note.start - start) < kShortestNote;
  });
  mEdit.activeNote = int(there - notes.begin());
  if (there == notes.end()) notes.push_back({start, length, mPitch, kKeyVelocity, mPitch});
  mEdit.selectedNotes = {mEdit.activeNote};
  mEdit.noteCursor = start;
  if (mEdit.stepRecording) mEdit.stepCursor = start;
  mEdit.FinishNoteEdit();
  mView.HearNote(mPitch, kKeyVelocity);
}

// ---- Marquee

Marquee::Marquee(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press), mBeat(Layout().XToBeat(press.x)), mRow(press.y + mEdit.zoom.scrollY) {
  if (!mEdit.noteEditorOpen) mEdit.ClearPointState();
  if (!press.mod.S && !press.mod.C) return;
  mItems = mEdit.ItemsToEdit();
  mNotes = mEdit.NotesToEdit();
}

Gesture::Next Marquee::Drag(float x, float y, const IMouseMod&) {
  const float beat = Layout().XToBeat(x), top = mRow - mEdit.zoom.scrollY;
  const SeqRange beats{std::min(beat, mBeat), std::max(beat, mBeat)};
  Shown().marquee = {Layout().BeatToX(beats.start), std::min(top, y), Layout().BeatToX(beats.end),
                     std::max(top, y)};
  mEdit.noteEditorOpen ? SelectNotes(beats) : SelectItems(beats);
  mEdit.TellWindow();
  return nullptr;
}

void Marquee::SelectItems(SeqRange beats) {
  mEdit.selectedItems = mItems;
  const IRECT& frame = Shown().marquee;
  for (int t = 0; t < int(mEdit.tracks.size()); ++t) {
    const float top = Layout().TrackTop(t);
    if (top > frame.B || top + Layout().TrackBaseHeight() < frame.T) continue;
    const std::vector<SeqItem>& items = mEdit.tracks[size_t(t)].items;
    for (int i = 0; i < int(items.size()); ++i) {
      const SeqItem& item = items[size_t(i)];
      const ItemRef ref{t, i};
      const bool isKnown = std::find(mItems.begin(), mItems.end(), ref) != mItems.end();
      if (!isKnown && Touches(beats, item.start, item.start + item.length)) {
        mEdit.selectedItems.push_back(ref);
      }
    }
  }
  const ItemRef first = mEdit.selectedItems.empty() ? ItemRef{} : mEdit.selectedItems.front();
  mEdit.activeTrack = first.track;
  mEdit.activeItem = first.item;
}

void Marquee::SelectNotes(SeqRange beats) {
  const SeqItem* item = mEdit.ActiveItem();
  if (!item) return;
  mEdit.selectedNotes = mNotes;
  const int highest = Layout().PitchAtY(Shown().marquee.T);
  const int lowest = Layout().PitchAtY(Shown().marquee.B);
  for (int i = 0; i < int(item->notes.size()); ++i) {
    const SeqNote& note = item->notes[size_t(i)];
    const bool isKnown = std::find(mNotes.begin(), mNotes.end(), i) != mNotes.end();
    if (isKnown || note.start >= item->length || note.pitch < lowest || note.pitch > highest) {
      continue;
    }
    const float end = std::min(note.start + note.length, item->length);
    if (Touches(beats, note.start, end)) mEdit.selectedNotes.push_back(i);
  }
  mEdit.activeNote = mEdit.selectedNotes.empty() ? -1 : mEdit.selectedNotes.front();
}

}  // namespace zarvine
