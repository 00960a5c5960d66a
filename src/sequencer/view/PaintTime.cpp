// The ruler with its loop and regions, grid lines, and all that marks a place in time.
#include <cmath>

#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "sequencer/view/SeqPainter.h"

namespace zarvine {

namespace {

// Paints what depends on time: the ruler with regions, bar numbers and loop, the grid, and the
// markers for playhead, step cursor and queued jump. The arrangement and the note editor share the
// loop, grid and cursor code. Beats handed to BeatToX count from the start of what is shown, so in
// the note editor the item's start is first taken off a beat of the arrangement. DrawRegions,
// DrawBarNumbers, DrawBeatNumbers and DrawTimelineGrid draw within the clip their caller has set.
const IColor kBarLine{255, 65, 78, 105}, kStepLine{255, 32, 40, 56};
const IColor kRegionColours[] = {{255, 32, 115, 145}, {255, 155, 90, 35}, {255, 115, 65, 155},
                                 {255, 42, 135, 85},  {255, 155, 45, 75}, {255, 55, 95, 175},
                                 {255, 165, 135, 40}, {255, 135, 55, 105}};

}  // namespace

// ---- Ruler

void SeqPainter::DrawRuler() {
  const IRECT& ruler = at.rulerRect;
  // DrawRulerLoop uses the same 30 units, so that the loop fills the lower strip and stays off the
  // regions; change both together.
  const float middle = ruler.T + at.ScaleUI(30);
  Clip(at.contentRect);
  DrawBox(ruler, {255, 18, 24, 36}, {255, 48, 58, 80});
  // Takes the corner where DrawTimeDisplay otherwise puts the time; that one returns early in this
  // mode.
  if (edit.selectingTracks) {
    DrawToolbarButton({at.contentRect.L, ruler.T, ruler.L, ruler.B}, "SELECTING", true);
  }
  g.DrawLine({255, 52, 64, 88}, ruler.L, middle, ruler.R, middle, 1.5f);
  Clip(ruler);
  DrawRegions({ruler.L, ruler.T, ruler.R, middle});
  DrawBarNumbers({ruler.L, middle, ruler.R, ruler.B});
  DrawRulerLoop(0);
}

void SeqPainter::DrawRegions(const IRECT& strip) {
  for (int i = 0; i < int(edit.regions.size()); ++i) {
    const SeqRegion& region = edit.regions[size_t(i)];
    const IRECT r{at.BeatToX(region.start), strip.T + 1, at.BeatToX(region.end), strip.B - 1};
    if (r.IsEmpty() || !r.Intersects(strip)) continue;
    const IColor colour = kRegionColours[size_t(i) % std::size(kRegionColours)];
    const bool isActive = i == edit.activeRegion, isQueued = i == edit.queuedRegion;
    g.FillRect(colour.WithAlpha(isActive ? 225 : 165), r);
    // A queued region that is also active gets the queued outline but keeps the stronger fill.
    if (isQueued) {
      g.DrawRect({255, 255, 225, 70}, r, 2);
    } else if (isActive) {
      g.DrawRect({255, 120, 245, 255}, r, 2);
    } else {
      // The brightest channel in the table is 175, so adding 60 stays within 255; a new colour
      // needs channels of 195 or less.
      g.DrawRect({255, colour.R + 60, colour.G + 60, colour.B + 60}, r, 1);
    }
    const float room = r.Width() - at.ScaleUI(4);
    if (room < at.ScaleUI(8)) continue;
    const std::string label = region.name + (isQueued ? " >" : "");
    IText style = Text(14);
    // Scaled down to fit: a label 80 wide in a room of 60 gets 0.75 of its size, and below the
    // limit in the next line it is left out.
    style.size *= std::min(1.0f, room / std::max(g.MeasureText(style, label).width, 1.0f));
    if (style.size >= at.ScaleUIAtLeast(8, 8)) g.DrawText(style, label, r);
  }
}

void SeqPainter::DrawBarNumbers(const IRECT& strip) {
  constexpr float kNumberRoom = 56;
  const float bar = edit.BarLengthBeats(), width = bar * at.PixelsPerBeat();
  const int bars = int(std::ceil(edit.lengthBeats / bar));
  // Bars from one line to the next: a grid step of 16 beats with bars of 4 gives 4, and a step
  // shorter than a bar gives 1.
  const int step = std::max(1, int(edit.MajorGridStep() / bar));
  // Doubles until the numbers are at least 56 apart: bars 10 wide go 1, 2, 4, 8, so bars 1, 9 and
  // 17 are numbered. The loop ends only if a bar has a width above zero.
  int numbered = step;
  while (width * float(numbered) < kNumberRoom) numbered *= 2;
  const float beat = edit.BeatUnitLength() * at.PixelsPerBeat();
  IText style = Text(15, {255, 220, 230, 245});
  style.align = Align::Left;
  for (int i = 0; i < bars; i += step) {
    const float x = at.BeatToX(bar * float(i));
    if (x + width * float(step) < strip.L || x > strip.R) continue;
    g.DrawLine({255, 90, 110, 145}, x, strip.T, x, strip.B, 1.5f);
    if (i % numbered == 0) {
      g.DrawText(style, std::to_string(i + 1), {x + 4, strip.T + 1, x + 60, strip.B - 1});
    }
    // Beats get ticks only where each bar has its line and the ticks are at least 6 units apart; j
    // begins at 1 because the bar line itself marks the first beat.
    for (int j = 1; j < edit.timeSigNumerator && step == 1 && beat >= at.ScaleUI(6); ++j) {
      const float tick = x + float(j) * beat;
      g.DrawLine({255, 50, 62, 85}, tick, strip.CentreY(), tick, strip.B, 1);
    }
  }
}

void SeqPainter::DrawBeatNumbers() {
  const IRECT& ruler = at.rulerRect;
  const SeqItem& item = *edit.ActiveItem();
  const float beat = at.PixelsPerBeat();
  int step = std::max(int(edit.MajorGridStep()), 1);
  while (float(step) * beat < at.ScaleUI(32)) step *= 2;
  IText style = Text(14, {255, 170, 185, 210});
  style.align = Align::Left;
  for (int k = 0; k <= int(std::ceil(item.length)); k += step) {
    const float x = at.BeatToX(float(k));
    if (!at.IsOnTimeline(x)) continue;
    g.DrawLine(kBarLine, x, ruler.T, x, ruler.B, 1.2f);
    g.DrawText(style, std::to_string(k + 1),
               {x + 3, ruler.T, x + std::max(0.8f * beat, 20.0f), ruler.B});
  }
}

// `offset`: where the shown beats begin in the arrangement.
void SeqPainter::DrawRulerLoop(float offset) {
  const SeqRange loop = at.ShownLoop(feedback);
  // A loop from 8 to 16, seen in an item that begins at 10 and is long enough, is drawn from 0 to
  // 6.
  const float start = std::max(loop.start - offset, 0.0f);
  const float end = std::min(loop.end - offset, edit.ShownLength());
  if (start >= end) return;
  const IRECT& ruler = at.rulerRect;
  const float top = ruler.T + at.ScaleUI(30);
  Clip({ruler.L, top, ruler.R, ruler.B});
  DrawBox({at.BeatToX(start), top, at.BeatToX(end), ruler.B}, {80, 70, 220, 155},
          {255, 95, 235, 170}, 1.5f);
  if (feedback.drag.loop || at.addRegionButtonRect.IsEmpty()) return;
  const IRECT& add = at.addRegionButtonRect;
  DrawBox(add, {255, 30, 140, 110}, {255, 80, 220, 180}, 1.2f);
  g.DrawText(Text(15), add.Width() >= at.ScaleUI(56) ? "+ REGION" : "+ R", add);
  DrawBox(at.removeLoopButtonRect, {255, 175, 45, 65}, {255, 235, 95, 115}, 1.2f);
  g.DrawText(Text(19), "X", at.removeLoopButtonRect);
}

// ---- Grid

void SeqPainter::DrawTimelineGrid(const IRECT& r) {
  const float step = edit.MajorGridStep(), bar = edit.BarLengthBeats();
  const float from = edit.zoom.scrollBeat;
  const float to = std::min(from + edit.VisibleBeatSpan(), edit.ShownLength());
  const auto draw = [&](float every, bool onlyBars) {
    // Rounding inward keeps to the lines in view: from 3.5 in steps of 1 the first is 4.
    for (int k = int(std::ceil(from / every)); k <= int(std::floor(to / every)); ++k) {
      const float beat = float(k) * every, bars = beat / bar, x = at.BeatToX(beat);
      // The tolerance absorbs float rounding, so that a line on a bar is not taken for a step.
      const bool isBar = std::fabs(bars - std::round(bars)) < 1e-5f;
      if (isBar != onlyBars) continue;
      g.DrawLine(isBar ? kBarLine : kStepLine, x, r.T, x, r.B, isBar ? 1.2f : 1);
    }
  };
  // Between 1 and 12, a step of 3 with a bar of 4 draws 3, 6 and 9 here and leaves 12 to the next
  // call, which draws 4, 8 and 12. A step of 16 makes that call draw only one bar in four.
  draw(step, false);
  draw(std::max(std::floor(step / bar), 1.0f) * bar, true);  // bars that no step meets
}

// ---- Now

void SeqPainter::DrawTimeDisplay() {
  if (edit.selectingTracks) return;
  const IRECT r{at.contentRect.L, at.rulerRect.T, at.rulerRect.L, at.rulerRect.B};
  Clip(at.contentRect);
  DrawBox(r, {255, 16, 20, 30}, {255, 48, 58, 80});
  // 90 beats at a tempo of 120 make 45 seconds, shown as 00:45.
  const int seconds = int(std::max(edit.cursorBeat, 0.0f) * 60 / edit.plugin.settings.masterTempo);
  const auto twoDigits = [](int n) { return (n < 10 ? "0" : "") + std::to_string(n); };
  g.DrawText(Text(19, {255, 160, 175, 200}),
             twoDigits(seconds / 60) + ":" + twoDigits(seconds % 60), r);
}

// A line through all tracks with a handle on the ruler.
void SeqPainter::DrawCursor(float beat, const IColor& colour, float width, float thickness,
                            bool outlined) {
  const float x = at.BeatToX(beat), top = at.contentRect.T;
  if (!at.IsOnTimeline(x)) return;
  Clip(Timeline());
  const float bottom = edit.noteEditorOpen ? at.contentRect.B : at.TracksBottom();
  const float half = at.ScaleUI(width / 2), tip = top + at.ScaleUI(width / 2 + 2);
  g.DrawLine(colour, x, top, x, std::min(bottom, at.contentRect.B), thickness);
  g.FillTriangle(colour, x - half, top, x + half, top, x, tip);
  if (outlined) g.DrawTriangle(kSeqWhite, x - half, top, x + half, top, x, tip, 1.2f);
}

void SeqPainter::DrawPlayhead() {
  const SeqItem* item = edit.noteEditorOpen ? edit.ActiveItem() : nullptr;
  if (edit.noteEditorOpen && !item) return;
  if (item && !edit.playing && !edit.stepRecording && edit.noteCursor >= 0 &&
      edit.noteCursor <= item->length) {
    DrawCursor(edit.noteCursor, {255, 200, 60, 255}, 22, 1.5f, true);
  }
  const float beat = edit.cursorBeat - (item ? item->start : 0);
  // In the note editor the playhead shows only while it is inside the item, whose end is excluded:
  // at 18 in an item that begins at 16 it stands on beat 2.
  if (!item || (beat >= 0 && beat < item->length)) DrawCursor(beat, kSeqPlayhead, 24, 2, true);
}

void SeqPainter::DrawStepCursor() {
  if (!edit.stepRecording) return;
  if (edit.noteEditorOpen) {  // the length of the next note
    const float x = at.BeatToX(edit.stepCursor);
    const IRECT next{x, at.rulerRect.B, x + edit.GridStep() * at.PixelsPerBeat(), at.contentRect.B};
    Clip(Timeline());
    g.FillRect({40, 255, 160, 40}, next);
  }
  DrawCursor(edit.stepCursor, kSeqStepCursor, 10, 2, false);
}

void SeqPainter::DrawQueuedJumpMarker() {
  const double target = edit.plugin.transport.queuedJump;
  // A negative target means that no jump is queued.
  if (!edit.playing || target < 0) return;
  const SeqItem* item = edit.noteEditorOpen ? edit.ActiveItem() : nullptr;
  const float beat = float(target) - (item ? item->start : 0), x = at.BeatToX(beat);
  if (beat < 0 || beat > edit.ShownLength() || !at.IsOnTimeline(x)) return;
  const IColor colour{225, 255, 190, 65};
  const IRECT r = Timeline();
  Clip(r);
  // Dashes of 7 units with gaps of 5, the last one cut at the bottom edge.
  for (float y = r.T; y < r.B; y += at.ScaleUI(12)) {
    g.DrawLine(colour, x, y, x, std::min(y + at.ScaleUI(7), r.B), at.ScaleUI(2));
  }
  g.FillTriangle(colour, x - at.ScaleUI(10), r.T + at.ScaleUI(2), x + at.ScaleUI(10),
                 r.T + at.ScaleUI(2), x, r.T + at.ScaleUI(15));
}

}  // namespace zarvine
