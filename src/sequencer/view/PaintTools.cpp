// What lies above the arrangement while something in it is selected or dragged.
#include "framework/os/Text.h"
#include "sequencer/view/SeqPainter.h"

namespace zarvine {

// Paints the tools that float over the tracks: handles and buttons for the selected item, the
// selection rectangle, and the text beside a dragged note. The tools' rectangles are laid out
// beforehand in `at`, and an empty one means that its tool is not shown. DrawItemTools returns
// early for an item that is being moved away and, with an active lane, paints only the button that
// deletes points. Drag state comes from `feedback`.
void SeqPainter::DrawItemTools() {
  if (IsMovedAway(edit.activeTrack, edit.activeItem)) return;  // they follow when it is dropped
  const bool showsPoints = !edit.noteEditorOpen && edit.activeLaneTrack >= 0;
  const IRECT below = at.ContentRectBelowRuler();
  Clip({at.TimelineLeft(), below.T, below.R, below.B});
  if (showsPoints) {
    if (at.deletePointsRect.IsEmpty()) return;
    g.FillRect({255, 175, 45, 65}, at.deletePointsRect);
    g.DrawText(Text(38), "X", at.deletePointsRect);
    return;
  }
  const auto button = [this](const IRECT& r, const IColor& fill, const std::string& label) {
    if (r.IsEmpty()) return;
    DrawBox(r, fill, kSeqWhite, 1.1f);
    DrawFittedLabel(label, r, 12);
  };
  // The stretch handle has no test of its own: it shows together with the length handle.
  if (!at.lengthHandleRect.IsEmpty()) {
    DrawBox(at.lengthHandleRect, {255, 50, 125, 95}, kSeqWhite);
    DrawClipHandleIcon(at.lengthHandleRect, false);
    DrawBox(at.stretchHandleRect, {255, 45, 105, 140}, kSeqWhite);
    DrawClipHandleIcon(at.stretchHandleRect, true);
  }
  if (const IRECT& r = at.deleteButtonRect; !r.IsEmpty()) {
    DrawBox(r, {255, 225, 40, 60}, kSeqWhite, 2);
    const float d = at.ScaleUI(11);
    g.DrawLine(kSeqWhite, r.L + d, r.T + d, r.R - d, r.B - d, 3);
    g.DrawLine(kSeqWhite, r.R - d, r.T + d, r.L + d, r.B - d, 3);
  }
  if (const IRECT& r = at.unlinkItemsButtonRect; !r.IsEmpty()) {
    g.FillRect({255, 55, 75, 100}, r);
    g.DrawText(Text(18), "UNLINK", r);
  }
  const IColor on{255, 30, 110, 145}, off{255, 38, 44, 54};
  button(at.splitButtonRect, {255, 230, 130, 25}, "SPLIT");
  button(at.slideButtonRect, on, "SLIDE");
  const SeqItem* item = edit.ActiveItem();
  // The buttons up to here need no item; the two below read its flags.
  if (!item) return;
  button(at.reverseButtonRect, item->reverse ? on : off, "REVERSE");
  button(at.resampleButtonRect, item->resample ? on : off,
         "RESAMPLE " + (item->resample ? iplug::FormatFixed(item->rate, 2) + "x" : "1.0"));
}

// An arrow from the edge that moves; with two heads it stretches.
void SeqPainter::DrawClipHandleIcon(const IRECT& r, bool stretch) {
  // Only the length arrow has a side: it points left when the left edge is the one that moves. The
  // stretch icon looks the same both ways.
  const bool mirrored = !stretch && feedback.hoverLeftEdge;
  const auto line = [&](float x1, float y1, float x2, float y2) {
    const auto place = [&](float x) {
      // Mirroring measures from the other edge: the arrow's tip at 31 then lies 31 units from the
      // right.
      return mirrored ? r.R - at.ScaleUI(x) : r.L + at.ScaleUI(x);
    };
    const float y = r.CentreY();
    g.DrawLine(kSeqWhite, place(x1), y + at.ScaleUI(y1), place(x2), y + at.ScaleUI(y2),
               at.ScaleUI(1.8f));
  };
  line(9, 0, 31, 0);
  line(27, -4, 31, 0);
  line(27, 4, 31, 0);
  if (stretch) {
    line(13, -4, 9, 0);
    line(13, 4, 9, 0);
    line(17, -7, 17, 7);
    line(23, -7, 23, 7);
  } else {
    line(9, -7, 9, 7);
  }
}

void SeqPainter::DrawMarquee() {
  const IRECT& r = feedback.drag.marquee;
  // A press that has barely moved shows nothing; both sides must exceed 1.
  if (r.Width() <= 1 || r.Height() <= 1) return;
  Clip(at.ContentRectBelowRuler());
  DrawBox(r, {60, 64, 160, 255}, {220, 140, 200, 255}, 1.5f);
}

// Beside the pointer, and farther away from a finger.
void SeqPainter::DrawNoteReadout() {
  const DragFeedback& drag = feedback.drag;
  const SeqItem* item = edit.noteEditorOpen ? edit.ActiveItem() : nullptr;
  if (!item || drag.noteReadout == DragFeedback::NoteReadout::kNone || edit.activeNote < 0 ||
      edit.activeNote >= int(item->notes.size())) {
    return;
  }
  const SeqNote& note = item->notes[size_t(edit.activeNote)];
  const std::string beat = " | BEAT " + iplug::FormatFixed(note.start + 1, 2);
  const std::string length = " | LEN " + iplug::FormatFixed(note.length, 2);
  const bool moves = drag.noteReadout == DragFeedback::NoteReadout::kMove;
  // What the drag changes comes first: a moved note with start 1 and length 0.5 reads BEAT 2.00
  // and then LEN 0.50, a resized one the other way round.
  const std::string text = NoteName(note.pitch) + (moves ? beat + length : length + beat);

  // Lifts the clip, as the box may reach over the ruler.
  g.PathClipRegion();
  const IRECT& area = at.areaRect;
  IText style = Text(15);
  const TextSize size = g.MeasureText(style, text);
  const float width = std::min(area.Width() - at.ScaleUI(16),
                               std::max(at.ScaleUI(200), size.width + at.ScaleUI(28)));
  const float height = std::max(at.ScaleUI(34), size.height + at.ScaleUI(14));
  const float room = width - at.ScaleUI(16);
  style.size *= std::min(1.0f, room / std::max(size.width, 1.0f));
  // The width leaves at least 16 units of the area free, so both margins of 8 hold even though the
  // right one is applied last.
  const float x = std::min(std::max(drag.pointerX - width / 2, area.L + at.ScaleUI(8)),
                           area.R - width - at.ScaleUI(8));
  // Near the top the box stops following the pointer, so that its upper edge stays 6 units inside
  // the content.
  const float bottom = std::max(drag.pointerY - at.ScaleUI(drag.byTouch ? 82 : 52),
                                at.contentRect.T + height + at.ScaleUI(6));
  const IRECT box{x, bottom - height, x + width, bottom};
  DrawRoundBox(box, {255, 18, 30, 45}, kSeqWhite, at.ScaleUI(6), 1.5f);
  g.DrawText(style, text, box);
}

}  // namespace zarvine
