#pragma once

#include <vector>

#include "songedit/ArrangementEditor.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

constexpr float kRulerHeight = 60;

// How beats, tracks and pitches lie in the window, and the areas that it is parted into. Layout
// units; beats in the note editor count from the start of the item. Absent rectangles aren't there.
class SeqGeometry {
 public:
  explicit SeqGeometry(ArrangementEditor& edit) : mEdit(edit) {}

  // After each change of the arrangement, the view or the size. Scroll positions that have become
  // too large are brought back.
  void LayoutAreas(const IRECT& area);

  // ---- Areas
  IRECT areaRect;  // the whole window
  IRECT titleRect, doneButtonRect, playButtonRect, lengthButtonRect, clearButtonRect, recButtonRect,
      stepButtonRect, mirrorButtonRect;
  IRECT velocityStripRect;  // in the note editor, in place of REC and CLEAR
  IRECT contentRect;        // ruler, headers and tracks
  IRECT rulerRect;          // right of the headers
  IRECT bottomBarRect, selectButtonRect, eraseButtonRect, copyButtonRect, pasteButtonRect,
      joinButtonRect, importButtonRect, renderButtonRect;
  IRECT vScrollTrackRect, vScrollThumbRect, hScrollTrackRect, hScrollThumbRect;
  float contentHeight = 0;  // of all tracks or pitches, with the ruler
  float scrollYMax = 0;

  // ---- Scale: narrow windows show everything smaller
  float ScaleUI(float size) const { return size * mScale; }
  float ScaleUIAtLeast(float size, float minimum) const { return std::max(size * mScale, minimum); }

  // ---- Time
  float TimelineLeft() const { return contentRect.L + HeaderWidth(); }
  float TimelineRight() const { return std::max(contentRect.R, TimelineLeft() + 1); }
  float HeaderWidth() const { return ScaleUI(mEdit.noteEditorOpen ? 132 : 172); }
  float PixelsPerBeat() const;
  float BeatToX(float beat) const;
  float XToBeat(float x) const;
  bool IsOnTimeline(float x) const { return x >= TimelineLeft() && x <= TimelineRight(); }
  int RegionAtX(float x, float y) const;  // on the upper half of the ruler; -1 none

  // ---- Tracks, on the screen
  IRECT ContentRectBelowRuler() const;
  float TrackBaseHeight() const;  // without lanes
  float LaneHeight() const;
  float TrackHeight(int track) const;
  float TracksContentHeight() const;
  const std::vector<int>& DisplayTrackOrder() const { return mOrder; }
  float TrackTop(int track) const;
  float TracksBottom() const;  // below the last one
  float AudioHeaderTop() const { return ScrolledTop() + mAudioHeaderTop; }
  float AudioHeaderHeight() const { return ScaleUI(28); }
  static constexpr int kAudioHeader = -2;
  int TrackAtY(float y) const;              // -1 none
  bool IsLastOfLinkGroup(int track) const;  // carries the footer with UNLINK
  bool IsLinkPromptTrack(int track) const;  // LINK is offered below it
  float LinkFooterHeight(int track) const { return IsLastOfLinkGroup(track) ? ScaleUI(26) : 0; }
  float LanesHeight(int track) const;  // of those that are shown

  // ---- Headers
  IRECT HeaderRect(int track) const;                           // without lanes
  IRECT TrackButtonRect(const IRECT& header, int kind) const;  // SeqHeaderButtonKind, 0..3
  IRECT TrackMeterRect(const IRECT& header) const;
  IRECT TrackLevelKnobRect(const IRECT& header, float level) const;
  IRECT TrackLevelSliderRect(const IRECT& header, float level) const;
  IRECT TrackCloseButtonRect(const IRECT& header) const;
  IRECT LaneButtonRect(const IRECT& header, bool left) const;

  // ---- Lanes
  IRECT LaneRect(int track, int lane = -1) const;  // on the timeline; -1 the chosen one
  float LaneValueToY(const IRECT& lane, float value) const;
  float LaneYToValue(const IRECT& lane, float y) const;  // 0..1
  struct PointRange {
    int first = 0, end = 0;
  };
  PointRange LaneVisibleRange(const AutomationLane& lane) const;  // with a neighbour on each side
  bool IsLanePointVisible(int track, int lane, int point) const;

  // ---- Pitches of the note editor
  float NoteRowHeight() const { return ScaleUI(36) * mEdit.zoom.laneZoom; }
  float PitchTop(int pitch) const;
  int PitchAtY(float y) const;   // 0..127
  float NoteCursorBeat() const;  // from the start of the item; follows playback

  // ---- Scroll and zoom. Call LayoutAreas afterwards, that is ArrangementEditor::TellWindow.
  void ZoomAroundX(float zoom, float x);  // the beat at x stays there
  void SetLaneZoom(float zoom, float y);  // the row at y stays there
  void FitTracksToHeight();
  void ScrollToActiveItem();
  void ScrollToTrack(int track);  // down, if at all
  void ScrollToNotes();           // of the item that the note editor has opened
  bool laneZoomTouched = false;   // by the user: then no fitting changes it
  float MaxLaneZoom() const { return mEdit.noteEditorOpen ? 4 : 8; }

 protected:
  ArrangementEditor& mEdit;

 private:
  void LayoutToolbar();
  void LayoutBottomBar();
  void OrderTracks();
  void ClampHorizontalScroll();
  void LayoutScrollBars();
  float ScrolledTop() const { return contentRect.T + kRulerHeight - mEdit.zoom.scrollY; }

  float mScale = 1;
  std::vector<int> mOrder;   // of the tracks, from the top
  std::vector<float> mTops;  // of each track, from the top of the first
  float mAudioHeaderTop = 0;
};

}  // namespace zarvine
