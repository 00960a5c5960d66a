#pragma once

#include <array>
#include <string>

#include "plugin/arrangement/ClipCrossfades.h"
#include "sequencer/view/ClipWaveforms.h"
#include "sequencer/view/SeqLayout.h"

namespace zarvine {

// Layout units that can be read however small the window is drawn.
inline float SmallestText(const IGraphics& g) { return 6.5f / std::max(g.DrawScale(), 0.1f); }

constexpr int kShownMeters = 32;
using MeterLevels = std::array<float, kShownMeters>;  // of the first tracks; 1 is full scale

// Paints the arrangement's window in three passes, one above the other, so that the first can be
// kept as a picture while it plays. Changes nothing but what it paints on.
class SeqPainter {
 public:
  SeqPainter(IGraphics& graphics, const SeqLayout& layout, const ArrangementEditor& editor,
             const SeqFeedback& shown, ClipWaveforms& clipWaveforms)
      : g(graphics), at(layout), edit(editor), feedback(shown), waveforms(clipWaveforms) {}

  void DrawArrangement();                      // what stays until something is edited
  void DrawMoving(const MeterLevels& levels);  // playhead, time, meters, lit buttons ...
  void DrawTools();                            // of what is selected, and the marquee

 private:
  // ---- Bars: PaintBars.cpp
  void DrawToolbar();
  void DrawPlayButton();
  void DrawVelocityStrip();
  void DrawBottomBar();
  void DrawBarButton(int index, const IRECT& r, const std::string& label, bool lit = false);
  void DrawScrollBars();

  // ---- Time: PaintTime.cpp
  void DrawRuler();
  void DrawRegions(const IRECT& strip);
  void DrawBarNumbers(const IRECT& strip);
  void DrawBeatNumbers();  // of the note editor
  void DrawRulerLoop(float offset);
  void DrawTimelineGrid(const IRECT& r);
  void DrawTimeDisplay();
  void DrawPlayhead();
  void DrawStepCursor();
  void DrawCursor(float beat, const IColor& colour, float width, float thickness, bool outlined);
  void DrawQueuedJumpMarker();

  // ---- Tracks: PaintTracks.cpp
  void DrawTracks();
  bool IsChosen(int track) const;  // the keys play it
  void DrawHeader(int track);
  void DrawLevel(int track, const IRECT& header);
  void DrawLevelTick(int track, const IRECT& header);
  void DrawHeaderButtons(int track, const IRECT& header);
  void DrawRow(int track);
  void DrawRowButtons();
  void DrawLinkRows(int track);
  void DrawLinkButton(const IRECT& row, bool links, int track);
  void DrawAudioHeader();
  void DrawTrackMeter(int track, float level);

  // ---- Items: PaintItems.cpp, ItemTools: PaintTools.cpp
  void DrawItem(const SeqItem& item, int track, bool selected, const IRECT& row);
  void DrawItemNotes(const SeqItem& item, int track, const IRECT& body, const IRECT& seen);
  // `onPlate`: notes or a waveform lie beneath.
  void DrawItemLabel(const std::string& text, const std::string& shortText, const IRECT& r,
                     bool onPlate = false);
  void DrawMovedItems();
  bool IsMovedAway(int track, int item) const;
  void DrawClipCrossfades(int track);
  void DrawFadeCurve(const FadeWindow& window, const IRECT& band);
  void DrawItemTools();
  void DrawClipHandleIcon(const IRECT& r, bool stretch);
  void DrawMarquee();
  void DrawNoteReadout();

  // ---- Automation: PaintLanes.cpp
  void DrawLanes(int track);
  void DrawLaneHeader(int track, int lane, const IRECT& header);
  void DrawSmallButton(const IRECT& r, const char* label, const IColor& fill,
                       const IColor& outline);
  std::string CurveLabel(int track, int lane) const;  // "" unless points are selected
  void DrawLane(int track, int lane, const IRECT& r);
  void DrawCurve(const AutomationLane& lane, const IRECT& r, const IColor& colour);
  void DrawCurveHandles(int track, int lane, const IRECT& r);
  void DrawPoints(int track, int lane, const IRECT& r);
  void DrawLaneValues(int track);

  // ---- Notes: PaintNotes.cpp
  void DrawNoteEditor();
  void DrawKeys();

  // ---- For all: SeqPainter.cpp
  IText Text(float size, const IColor& colour = {255, 255, 255, 255}) const;  // never below 8
  void DrawBox(const IRECT& r, const IColor& fill, const IColor& outline, float thickness = 1);
  void DrawRoundBox(const IRECT& r, const IColor& fill, const IColor& outline, float radius,
                    float thickness = 1);
  void DrawToolbarButton(const IRECT& r, const std::string& label, bool lit = false);
  // Smaller where it doesn't fit; `inset` on all sides.
  void DrawFittedLabel(const std::string& text, const IRECT& r, float size,
                       Align align = Align::Centre, float inset = 4);
  void Clip(const IRECT& r) { g.PathClipRegion(r.IsEmpty() ? IRECT{} : r); }
  IRECT Timeline() const {
    return {at.TimelineLeft(), at.contentRect.T, at.TimelineRight(), at.contentRect.B};
  }
  const SeqTrack& TrackOf(int track) const { return edit.tracks[size_t(track)]; }

  IGraphics& g;
  const SeqLayout& at;
  const ArrangementEditor& edit;
  const SeqFeedback& feedback;
  ClipWaveforms& waveforms;
};

inline const IColor kSeqWhite{255, 255, 255, 255};
inline const IColor kSeqPlayhead{255, 0, 245, 255};
inline const IColor kSeqStepCursor{255, 255, 180, 50};

}  // namespace zarvine
