// What the help explains at a point.
#include "sequencer/view/SeqLayout.h"

namespace zarvine {

namespace {

// The ids of the texts (ui/shell/ElementHints.cpp).
enum SeqElement : int {
  // Also used inside the search for "nothing here, go on", so it must stay apart from the ids.
  kNoElement = -1,
  kDone = 52000,
  kBack,
  kPlay,
  kStop,
  kLength,
  kClear,
  kRec,
  kStep,
  kMirrorItems,
  kMirrorNotes,
  kVelocity,
  kCopy,
  kPaste,
  kJoin,
  kImport,
  kRender,
  kCancelRender,
  kSelect,
  // The names without a value count on from the one before. kSelect is 52017, so this one skips a
  // number; a name put in between would shift those after it up to the next given value.
  kErase = 52019,
  kTimelineScroll = 52025,
  kVerticalScroll,
  kAddAudioTrack,
  kLinkTracks,
  kUnlinkTracks,
  kMute,
  kSolo,
  kEnvelopes,
  kArm,
  kDeleteAudioTrack,
  kLevel,
  kOscTrack,
  kGlobal,
  kMicArm,
  kMicHeader,
  kAudioTrack,
  kLaneTarget,
  kAddLane,
  kDeleteLane,
  kCurve,
  kDraw,
  kPoint,
  kCurveHandle,
  kLane,
  kDrawnLane,
  kDeletePoints,
  kReverse,
  kResample,
  kSlide,
  kSplit,
  kUnlinkItems,
  kDeleteItems,
  kDeleteNotes,
  kLengthHandle,
  kStretch,
  kMidiItem,
  kClip,
  kMicClip,
  kMidiRow,
  kAudioRow,
  kMicRow,
  kNote,
  kNoteEdge,
  kNoteGrid,
  kNoteKeys,
  kPlayhead,
  kNoteRuler,
  kRuler,
  kRegion,
  kAddRegion,
  kRemoveLoop,
  kArrangement,
  kNoteEditor,
  kSwitchOn,
  kCoveredItems,
};

// One question about one point. It keeps references to the layout, the editor and the feedback, so
// it must not outlive them. Where things overlap, the order of the tests decides, from the
// particular to the general.
class HitTest {
 public:
  HitTest(const SeqLayout& layout, const ArrangementEditor& edit, const SeqFeedback& feedback,
          float x, float y)
      : at(layout), edit(edit), feedback(feedback), inNotes(edit.noteEditorOpen), x(x), y(y) {}

  // Outside the area there is no element at all; inside it, a point that hits nothing particular
  // gets the general text of the view that is open.
  int Find() const {
    if (!Is(at.areaRect)) return kNoElement;
    int found = OnBars();
    if (found == kNoElement && Is(at.contentRect)) found = InContent();
    if (found != kNoElement) return found;
    return inNotes ? kNoteEditor : kArrangement;
  }

 private:
  struct Button {
    const IRECT& rect;
    int element;  // kNoElement: not there now
  };

  bool Is(const IRECT& r) const { return r.Contains(x, y); }

  // The first match in the list wins. An entry with kNoElement is passed over even if the point is
  // in it, so one further on can still be found.
  int FirstOf(std::initializer_list<Button> buttons) const {
    for (const Button& button : buttons) {
      if (button.element != kNoElement && Is(button.rect)) return button.element;
    }
    return kNoElement;
  }

  // Where a button changes its meaning, the state at this moment picks the id: the render button
  // is kCancelRender while rendering. If nothing can be joined, that button isn't there and the
  // search goes on.
  int OnBars() const {
    return FirstOf({{at.doneButtonRect, inNotes ? kBack : kDone},
                    {at.playButtonRect, edit.playing ? kStop : kPlay},
                    {at.velocityStripRect, inNotes ? kVelocity : kNoElement},
                    {at.clearButtonRect, kClear},
                    {at.lengthButtonRect, kLength},
                    {at.mirrorButtonRect, inNotes ? kMirrorNotes : kMirrorItems},
                    {at.stepButtonRect, kStep},
                    {at.recButtonRect, kRec},
                    {at.selectButtonRect, kSelect},
                    {at.eraseButtonRect, kErase},
                    {at.copyButtonRect, kCopy},
                    {at.pasteButtonRect, kPaste},
                    {at.joinButtonRect, edit.CanJoin() ? kJoin : kNoElement},
                    {at.renderButtonRect, feedback.rendering ? kCancelRender : kRender},
                    {at.importButtonRect, kImport},
                    {at.hScrollTrackRect, kTimelineScroll},
                    {at.vScrollTrackRect, kVerticalScroll}});
  }

  // The button that deletes points is tried first and without regard to the ruler. The playhead
  // comes before the ruler, or else the ruler would win wherever the two overlap.
  int InContent() const {
    const bool belowRuler = Is(at.ContentRectBelowRuler());
    int found = FirstOf({{at.deletePointsRect, kDeletePoints}});
    if (found == kNoElement && belowRuler) found = OnButtons();
    if (found == kNoElement && IsOnPlayhead()) found = kPlayhead;
    if (found == kNoElement && Is(at.rulerRect)) found = OnRuler();
    if (found != kNoElement || !belowRuler) return found;
    return inNotes ? InNotes() : InTracks();
  }

  int OnButtons() const {
    if (at.IsOnAddAudioTrackButton(x, y)) return kAddAudioTrack;
    if (at.IsPointInLinkFooter(x, y)) return kUnlinkTracks;
    if (Is(at.linkButtonRect)) return kLinkTracks;
    // While a lane is active, the buttons for items and notes below don't answer, even if the
    // point is in their rectangles.
    if (edit.ActiveLane()) return kNoElement;
    return FirstOf({{at.reverseButtonRect, kReverse},
                    {at.resampleButtonRect, kResample},
                    {at.slideButtonRect, kSlide},
                    {at.splitButtonRect, kSplit},
                    {at.unlinkItemsButtonRect, kUnlinkItems},
                    {at.deleteButtonRect, inNotes ? kDeleteNotes : kDeleteItems}});
  }

  bool IsOnPlayhead() const {
    // The note editor has a cursor of its own, so the beat has to come from there.
    const float px = at.BeatToX(inNotes ? at.NoteCursorBeat() : edit.cursorBeat);
    // Without the test for the timeline, a playhead scrolled out of view could still be hit near
    // the edge. No upper bound for the top is needed, as Find has already checked contentRect.
    return at.IsOnTimeline(px) && std::fabs(x - px) <= at.ScaleUI(16) &&
           y <= at.contentRect.T + at.ScaleUI(22);
  }

  int OnRuler() const {
    // The buttons and regions below are only looked for in the arrangement.
    if (inNotes) return kNoteRuler;
    const int button =
        FirstOf({{at.addRegionButtonRect, kAddRegion}, {at.removeLoopButtonRect, kRemoveLoop}});
    if (button != kNoElement) return button;
    return at.RegionAtX(x, y) >= 0 ? kRegion : kRuler;
  }

  int InNotes() const {
    // The edge is asked for only once its note is hit, and it wins over the body. Notes are also
    // tried before the keys.
    if (const SeqNoteTarget* note = at.NoteAt(x, y)) return Is(note->edge) ? kNoteEdge : kNote;
    return x < at.TimelineLeft() ? kNoteKeys : kNoteGrid;
  }

  // The levels and header buttons come first, since the test for the header would otherwise answer
  // for everything left of the timeline.
  int InTracks() const {
    for (const LevelTarget& level : at.levelTargets) {
      if (Is(level.hit)) return kLevel;
    }
    for (const HeaderButtonTarget& button : at.headerButtonTargets) {
      if (Is(button.rect)) return OnHeaderButton(button);
    }
    const int track = at.TrackAtY(y);
    if (x < at.TimelineLeft()) {
      return OfKind(track, kOscTrack, kGlobal, kMicHeader, kAudioTrack);
    }
    // While a lane is being drawn it answers as a whole, before its points and handles. The draw
    // mode alone isn't enough: a lane must be active and its track must show its lanes.
    if (edit.laneDrawMode && edit.ActiveLane() &&
        edit.tracks[size_t(edit.activeLaneTrack)].lanesShown &&
        Is(at.LaneRect(edit.activeLaneTrack, edit.activeLaneIndex))) {
      return kDrawnLane;
    }
    if (at.PointAt(x, y)) return kPoint;
    if (at.CurveHandleAt(x, y)) return kCurveHandle;
    const int handle =
        FirstOf({{at.lengthHandleRect, kLengthHandle}, {at.stretchHandleRect, kStretch}});
    if (handle != kNoElement) return handle;
    if (at.SwitchOnAt(x, y)) return kSwitchOn;
    if (at.CoveredItemsAt(x, y)) return kCoveredItems;
    if (const ItemTarget* item = at.ItemAt(x, y)) {
      // The edge counts only on a selected item; on others it belongs to the body.
      if (Is(item->edge) && edit.IsItemSelected(item->track, item->item)) return kStretch;
      return OfKind(item->track, kMidiItem, kMidiItem, kMicClip, kClip);
    }
    if (track < 0) return kNoElement;
    // Measured from the lower end of the track's main row. With a top of 100 and a row of 60, y =
    // 150 gives -10 and is in the row; y = 170 gives 10 and is on a lane if the lanes are higher
    // than that.
    const float row = y - at.TrackTop(track) - at.TrackBaseHeight();
    if (row < 0) return OfKind(track, kMidiRow, kGlobal, kMicRow, kAudioRow);
    return row < at.LanesHeight(track) ? kLane : kNoElement;
  }

  int OnHeaderButton(const HeaderButtonTarget& button) const {
    switch (button.kind) {
      case kHeaderMute:
        return kMute;
      case kHeaderSolo:
        return kSolo;
      case kHeaderEnvelopes:
        return kEnvelopes;
      case kHeaderArm:
        // The same kind of button has three meanings: it arms oscillator, global and microphone
        // tracks, but on audio tracks it deletes the track.
        return OfKind(button.track, kArm, kArm, kMicArm, kDeleteAudioTrack);
      case kLaneSelect:
        return kLaneTarget;
      case kLaneAdd:
        return kAddLane;
      case kLaneDelete:
        return kDeleteLane;
      case kLaneCurve:
        return kCurve;
      case kLaneDraw:
        return kDraw;
    }
    return kNoElement;
  }

  // Picks one of four ids by the track's index: below kGlobalTrack the first, at it the second, at
  // kMicTrack the third, and the last for the rest. Negative indices are sorted out first, or they
  // would count as oscillators.
  int OfKind(int track, int oscillator, int global, int mic, int audio) const {
    if (track < 0) return kNoElement;
    if (track < kGlobalTrack) return oscillator;
    if (track == kGlobalTrack) return global;
    return track == kMicTrack ? mic : audio;
  }

  const SeqLayout& at;
  const ArrangementEditor& edit;
  const SeqFeedback& feedback;
  const bool inNotes;
  const float x, y;
};

}  // namespace

int HitTestElement(const SeqLayout& layout, const ArrangementEditor& edit,
                   const SeqFeedback& feedback, float x, float y) {
  return HitTest(layout, edit, feedback, x, y).Find();
}

}  // namespace zarvine
