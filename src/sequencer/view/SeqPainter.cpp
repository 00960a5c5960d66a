#include "sequencer/view/SeqPainter.h"

#include <algorithm>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

void SeqPainter::DrawArrangement() {
  DrawBox(at.areaRect, {255, 12, 16, 26}, {255, 60, 70, 95}, 1.5f);
  DrawToolbar();
  if (edit.noteEditorOpen) {
    DrawNoteEditor();
  } else {
    DrawRuler();
    DrawTracks();
  }
  g.PathClipRegion();
  DrawScrollBars();
}

void SeqPainter::DrawMoving(const MeterLevels& levels) {
  if (!edit.noteEditorOpen) {
    DrawTimeDisplay();
    for (int track : at.DisplayTrackOrder()) {
      DrawTrackMeter(track, track < kShownMeters ? levels[size_t(track)] : 0);
      if (TrackOf(track).lanesShown) DrawLaneValues(track);
    }
  }
  DrawStepCursor();
  DrawPlayhead();
  DrawQueuedJumpMarker();
  g.PathClipRegion();
  DrawBottomBar();  // lights up for a moment, and counts while something is rendered
}

void SeqPainter::DrawTools() {
  DrawItemTools();
  DrawMarquee();
  DrawNoteReadout();
  g.PathClipRegion();
}

IText SeqPainter::Text(float size, const IColor& colour) const {
  return Bold(std::max(at.ScaleUIAtLeast(size, 8), SmallestText(g)), colour);
}

void SeqPainter::DrawBox(const IRECT& r, const IColor& fill, const IColor& outline,
                         float thickness) {
  g.FillRect(fill, r);
  g.DrawRect(outline, r, thickness);
}

void SeqPainter::DrawRoundBox(const IRECT& r, const IColor& fill, const IColor& outline,
                              float radius, float thickness) {
  g.FillRoundRect(fill, r, radius);
  g.DrawRoundRect(outline, r, radius, thickness);
}

void SeqPainter::DrawToolbarButton(const IRECT& r, const std::string& label, bool lit) {
  if (r.IsEmpty()) return;
  if (lit) {
    DrawBox(r, {255, 40, 108, 145}, {255, 100, 195, 230}, 1.2f);
  } else {
    DrawBox(r, {255, 34, 40, 58}, {255, 95, 110, 140}, 1.2f);
  }
  DrawFittedLabel(label, r, 16.5f);
}

void SeqPainter::DrawFittedLabel(const std::string& text, const IRECT& r, float size, Align align,
                                 float inset) {
  const IRECT room = r.Grow(-at.ScaleUI(inset));
  if (text.empty() || room.IsEmpty()) return;
  IText style = Text(size);
  style.align = align;
  const TextSize measured = g.MeasureText(style, text);
  style.size *= std::min({1.0f, room.Height() / std::max(measured.height, 1.0f),
                          room.Width() / std::max(measured.width, 1.0f)});
  g.DrawText(style, text, room);
}

}  // namespace zarvine
