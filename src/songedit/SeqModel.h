#pragma once

#include <set>
#include <string>
#include <utility>
#include <vector>

#include "songedit/SeqTrack.h"

namespace zarvine {

enum SeqEditTool { kToolSelect, kToolEdit, kToolErase };

struct ItemRef {
  int track = -1, item = -1;
  auto operator<=>(const ItemRef&) const = default;
};

struct SeqRange {
  float start = 0, end = 0;  // beats

  float Length() const { return end - start; }
  bool operator==(const SeqRange&) const = default;
};

// Which part of the time and the tracks is in view.
struct SeqZoom {
  float zoomX = 1;       // 1..128 times the whole arrangement, or the item in the note editor
  float scrollBeat = 0;  // at the left edge
  float laneZoom = 1;    // height of rows, 0.75..8; in the note editor to 4
  float scrollY = 0;     // pixels
};

// The arrangement as it is edited, with all that is selected in it: plain data and questions about
// it. Positions are beats, that is quarter notes. Drawing reads this; ArrangementEditor and
// gestures write it.
struct SeqModel {
  // ---- The working copy of the project
  std::vector<SeqTrack> tracks;
  float lengthBeats = 16;
  float loopStart = 0, loopEnd = 0;
  int timeSigNumerator = 4, timeSigDenominator = 4;
  std::vector<SeqRegion> regions;  // by start

  // ---- Selection; -1 none
  int activeTrack = -1, activeItem = -1, activeNote = -1;
  std::vector<ItemRef> selectedItems;  // in the order of selection
  std::vector<int> selectedNotes;      // of the active item
  int selectedTrackMask = 1;           // a bit for each oscillator's track
  int lastTouchedTrack = -1;           // by its header
  bool selectingTracks = false;        // taps on headers add to the selection
  SeqEditTool editTool = kToolEdit;
  int activeLaneTrack = -1, activeLaneIndex = -1;  // whose points are edited
  std::set<int> selectedPoints;                    // of that lane
  bool laneDrawMode = false;

  // ---- Where things happen
  float cursorBeat = 0;   // the play position
  float locateBeat = 0;   // where a stop returns to
  float editCursor = -1;  // where points are pasted; -1 at the start
  float noteCursor = -1;  // where notes are pasted, from the start of the item; -1 none
  float stepCursor = 0;   // of step recording; in the note editor from the start of the item
  bool playing = false, recording = false, stepRecording = false;
  bool preCountPending = false;  // a bar is counted in, then it records
  int activeRegion = -1;         // chosen to play next, or playing
  int queuedRegion = -1;         // the transport will jump there
  float snapBeats = 0.25f;       // of recorded notes; 0 none
  int snapKind = 0;              // 0 straight, 1 dotted, 2 triplet
  bool snapFollowsBar = false;

  // ---- View
  bool noteEditorOpen = false;  // shows the active item
  SeqZoom zoom;

  // ---- Questions
  bool IsTrack(int track) const { return track >= 0 && track < int(tracks.size()); }
  bool IsAudioTrack(int track) const { return IsTrack(track) && tracks[size_t(track)].isAudio; }
  static bool IsOscTrack(int track) { return track >= 0 && track < kGlobalTrack; }
  const SeqItem* Find(ItemRef ref) const;  // null: there is none
  SeqItem* Find(ItemRef ref) { return const_cast<SeqItem*>(std::as_const(*this).Find(ref)); }
  SeqItem* ActiveItem() { return Find({activeTrack, activeItem}); }
  const SeqItem* ActiveItem() const { return Find({activeTrack, activeItem}); }
  AutomationLane* ActiveLane();  // null: none is edited
  const AutomationLane* ActiveLane() const { return const_cast<SeqModel*>(this)->ActiveLane(); }
  bool IsItemSelected(int track, int item) const;  // or active
  bool IsPointSelected(int track, int lane, int point) const;
  int SelectedOscTrackCount() const;
  std::vector<ItemRef> ItemsToEdit() const;  // the selected ones and the active one, in order
  std::vector<int> NotesToEdit() const;      // likewise, of the active item

  bool HasLoop() const { return loopStart < loopEnd; }
  // The active region, or else the loop, or else all: what is played and recorded.
  SeqRange PlayedRange() const;
  SeqRange RangeAfter(SeqRange played) const;  // a region leads into the loop
  float BarLengthBeats() const {
    return 4.0f * float(timeSigNumerator) / float(timeSigDenominator);
  }
  float BeatUnitLength() const { return 4.0f / float(timeSigDenominator); }
  float ShownLength() const;  // of the arrangement, or of the item in the note editor
  float VisibleBeatSpan() const { return ShownLength() / zoom.zoomX; }
  void ScrollToBeat(float beat);       // unless it is in view
  float GridStep() const;              // that edits snap to
  float LastGridBeat() const;          // the latest where a step has room
  float GridBeatAt(float beat) const;  // where the step begins that the beat lies in
  float MajorGridStep() const;         // that the ruler numbers

  // ---- Selecting
  void SelectItem(int track, int item);  // adds it and makes it the active one
  void DeselectItem(int track, int item);
  void SelectNote(int note);
  void DeselectNote(int note);
  void SetActiveLane(int track, int lane);
  void ClearPointState();  // no lane is edited

  // ---- Points of the active lane: PointEdits.cpp. The points stay sorted and apart, and the same
  // ones stay selected.
  void SortActiveLanePoints();
  void ReplaceOrInsertLanePoint(const AutomationPoint& point);  // and selects it
};

// The nearest step of a grid that begins at `origin`. Swing, 0..1, moves every second step later.
double SnapBeatWithSwing(double beat, double grid, double swing, double origin, bool noSwing);

std::string NoteName(int pitch);  // "C4" for 60

}  // namespace zarvine
