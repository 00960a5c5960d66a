// The notes of one item on their pitches.
#include "sequencer/view/SeqPainter.h"

namespace zarvine {

namespace {

// Paints the editor for the notes of the active item: background first, then the key rows, the
// grid, the notes, and last the corner and ruler, which need a wider clip. Notes are painted from
// the targets in `at`, whose `note` is an index into the item's notes, so both must describe the
// same item. DrawKeys relies on DrawNoteEditor having checked that there is an active item.
bool IsBlackKey(int pitch) {
  const int key = pitch % 12;
  return key == 1 || key == 3 || key == 6 || key == 8 || key == 10;
}

}  // namespace

void SeqPainter::DrawNoteEditor() {
  const SeqItem* item = edit.ActiveItem();
  if (!item) return;
  g.FillRect({255, 15, 20, 30}, at.contentRect);
  Clip(at.ContentRectBelowRuler());
  DrawKeys();
  DrawTimelineGrid({at.TimelineLeft(), at.rulerRect.B, at.TimelineRight(), at.contentRect.B});

  const IColor colour = TrackOf(edit.activeTrack).colour;
  const IRECT seen = at.ContentRectBelowRuler();
  for (const SeqNoteTarget& target : at.noteTargets) {
    const IRECT& r = target.body;
    const SeqNote& note = item->notes[size_t(target.note)];
    // activeNote counts as selected even when it is not in selectedNotes.
    const bool selected = target.note == edit.activeNote ||
                          std::find(edit.selectedNotes.begin(), edit.selectedNotes.end(),
                                    target.note) != edit.selectedNotes.end();
    Clip(seen);
    g.FillRect(colour, r);
    g.DrawRect(kSeqWhite, r, selected ? 2.5f : 0.5f);
    if (selected) g.FillRect({60, 255, 255, 255}, r);
    g.FillRect({100, 255, 255, 255}, target.edge);
    // The strip along the bottom shows the velocity: 64 on a note 100 wide gives about 50.
    g.FillRect(kSeqWhite, {r.L, r.B - 3, r.L + r.Width() * float(note.velocity) / 127, r.B});
    const std::string name = NoteName(note.pitch);
    DrawItemLabel(name, name, r);
  }

  Clip(at.contentRect);
  const IRECT corner{at.contentRect.L, at.rulerRect.T, at.rulerRect.L, at.rulerRect.B};
  DrawBox(corner, {255, 16, 20, 30}, {255, 48, 58, 80});
  IText style = Text(16, {255, 160, 175, 200});
  const float width = std::max(g.MeasureText(style, "KEYS / NOTES").width, 1.0f);
  // Shrinks but does not enlarge: a text 150 wide in a room of 120 gets the factor 0.8.
  style.size *= std::min(1.0f, (corner.Width() - at.ScaleUI(4)) / width);
  g.DrawText(style, "KEYS / NOTES", corner);
  DrawBox(at.rulerRect, {255, 18, 24, 36}, {255, 48, 58, 80});
  DrawBeatNumbers();
  // The editor counts beats from the item's start, so the loop has to be shifted by it.
  DrawRulerLoop(item->start);
}

void SeqPainter::DrawKeys() {
  const SeqItem& item = *edit.ActiveItem();
  std::array<bool, 128> marked{};
  for (int note : edit.selectedNotes) {
    if (note >= 0 && note < int(item.notes.size())) {
      // The mask keeps the index inside the 128 flags whatever the pitch.
      marked[size_t(item.notes[size_t(note)].pitch & 127)] = true;
    }
  }
  const IRECT seen = at.ContentRectBelowRuler();
  const IColor line{255, 53, 62, 78};
  for (int pitch = 127; pitch >= 0; --pitch) {
    const float top = at.PitchTop(pitch), bottom = top + at.NoteRowHeight();
    if (bottom <= seen.T || top >= seen.B) continue;
    g.FillRect(IsBlackKey(pitch) ? IColor{255, 20, 25, 35} : IColor{255, 32, 39, 50},
               {seen.L, top, seen.R, bottom});
    g.DrawLine(line, seen.L, bottom, seen.R, bottom, 1);
    const IRECT key{seen.L, top, at.TimelineLeft(), bottom};
    IColor text{255, 180, 195, 215};
    // The key being swept wins over one that is marked by a selected note.
    if (pitch == feedback.drag.sweptPitch) {
      g.FillRect({140, 255, 255, 255}, key);
      text = {255, 0, 0, 0};
    } else if (marked[size_t(pitch)]) {
      DrawBox(key, TrackOf(edit.activeTrack).colour.WithAlpha(100), kSeqWhite, 1.2f);
      text = kSeqWhite;
    }
    g.DrawText(Text(20, text), NoteName(pitch), {key.L, key.T, key.R - 4, key.B});
    g.DrawLine(line, key.R, top, key.R, bottom, 1);
  }
}

}  // namespace zarvine
