// The bars around the arrangement: commands, tools, scroll bars.
#include <cmath>

#include "plugin/Metronome.h"
#include "plugin/Zarvine.h"
#include "sequencer/view/SeqPainter.h"

namespace zarvine {

void SeqPainter::DrawToolbar() {
  const bool inNotes = edit.noteEditorOpen;
  const std::string title = inNotes && edit.IsTrack(edit.activeTrack)
                                ? TrackOf(edit.activeTrack).name + " / MIDI NOTES"
                                : "MIDI SEQUENCER";
  DrawFittedLabel(title, at.titleRect, at.areaRect.Width() < 420 ? 15 : 18, Align::Left);

  DrawToolbarButton(at.mirrorButtonRect, "MIRROR");
  DrawToolbarButton(at.stepButtonRect, edit.stepRecording ? "STEP ON" : "STEP", edit.stepRecording);
  if (inNotes) {
    DrawVelocityStrip();
  } else {
    const int beat = edit.preCountPending ? int(edit.plugin.metronome.preCountBeat) : -1;
    if (beat >= 0 && beat < edit.timeSigNumerator) {
      DrawToolbarButton(at.recButtonRect, "REC (" + std::to_string(beat + 1) + ")", true);
    } else {
      DrawToolbarButton(at.recButtonRect, edit.recording ? "REC ON" : "REC", edit.recording);
    }
    DrawToolbarButton(at.clearButtonRect, "CLEAR");
  }
  const float bars = std::ceil(edit.lengthBeats / edit.BarLengthBeats() - 1e-5f);
  DrawToolbarButton(at.lengthButtonRect, std::to_string(int(bars)));
  DrawPlayButton();
  DrawToolbarButton(at.doneButtonRect, inNotes ? "BACK" : "DONE");
  const float line = at.areaRect.T + 46;
  g.DrawLine({255, 60, 70, 95}, at.areaRect.L, line, at.areaRect.R, line, 1.5f);
}

void SeqPainter::DrawPlayButton() {
  const IRECT& r = at.playButtonRect;
  DrawToolbarButton(r, "", edit.playing);
  const float size = std::min(0.3f * std::min(r.Width(), r.Height()), at.ScaleUI(9));
  const float x = r.CentreX(), y = r.CentreY();
  if (edit.playing) {
    g.FillRect(kSeqWhite, IRECT{x, y, x, y}.Grow(size));
  } else {
    g.FillTriangle(kSeqWhite, x - 0.7f * size, y - size, x - 0.7f * size, y + size, x + size, y);
  }
}

void SeqPainter::DrawVelocityStrip() {
  const IRECT& r = at.velocityStripRect;
  DrawToolbarButton(r, "");
  std::string label = "VELOCITY";
  const SeqItem* item = edit.ActiveItem();
  if (item && edit.activeNote >= 0 && edit.activeNote < int(item->notes.size())) {
    const int velocity = item->notes[size_t(edit.activeNote)].velocity;
    IRECT bar = r.Grow(-1.2f);
    bar.R = bar.L + bar.Width() * float(velocity) / 127;
    g.FillRect({255, 40, 108, 145}, bar);
    label += " " + std::to_string(velocity);
  }
  DrawFittedLabel(label, r, 16.5f);
}

// ---- Below

void SeqPainter::DrawBottomBar() {
  const float line = at.areaRect.B - 48;
  g.FillRect({255, 14, 18, 28}, at.bottomBarRect);
  g.DrawLine({255, 50, 60, 80}, at.areaRect.L, line, at.areaRect.R, line, 1);
  int index = 0;
  DrawBarButton(index++, at.selectButtonRect, "SELECT", edit.editTool == kToolSelect);
  DrawBarButton(index++, at.eraseButtonRect, "ERASE", edit.editTool == kToolErase);
  DrawBarButton(index++, at.copyButtonRect, "COPY");
  DrawBarButton(index++, at.pasteButtonRect, "PASTE");
  if (edit.CanJoin() || feedback.flashButton == index) {
    DrawBarButton(index, at.joinButtonRect, "JOIN");
  }
  ++index;
  DrawBarButton(index++, at.importButtonRect, "IMPORT");
  std::string render = "RENDER";
  if (feedback.rendering && feedback.renderCancelled) {
    render = "CANCELLING";
  } else if (feedback.rendering) {
    render += " " + std::to_string(int(feedback.renderProgress * 100)) + "%";
  }
  DrawBarButton(index, at.renderButtonRect, render);
}

void SeqPainter::DrawBarButton(int index, const IRECT& r, const std::string& label, bool lit) {
  const bool flashed = feedback.flashButton == index;
  g.FillRect(lit       ? IColor{255, 40, 120, 180}
             : flashed ? IColor{255, 45, 110, 150}
                       : IColor{255, 34, 40, 58},
             r);
  if (lit || flashed) g.DrawRect({255, 120, 220, 255}, r, lit ? 1.8f : 1.5f);
  IText style = Text(19, lit || flashed ? kSeqWhite : IColor{255, 160, 175, 195});
  const float width = std::max(g.MeasureText(style, label).width, 1.0f);
  style.size *= std::min(1.0f, std::max(r.Width() - 4, 1.0f) / width);
  g.DrawText(style, label, r);
}

void SeqPainter::DrawScrollBars() {
  g.FillRect({255, 32, 38, 48}, at.hScrollTrackRect);
  g.FillRect({255, 95, 100, 115}, at.hScrollThumbRect);
  const IRECT& track = at.vScrollTrackRect;
  if (track.IsEmpty()) return;
  DrawBox(track, {180, 22, 26, 34}, {255, 55, 65, 85});
  DrawBox(at.vScrollThumbRect, {255, 95, 100, 115}, {255, 140, 145, 160});

  // Where there is something to scroll to.
  const auto mark = [&](float contentY, const IColor& colour) {
    const float y = track.T + track.Height() * contentY / std::max(at.contentHeight, 1.0f);
    g.DrawLine(colour, track.L + at.ScaleUI(2), y, track.R - at.ScaleUI(2), y, at.ScaleUI(1.5f));
  };
  const float top = at.contentRect.T - edit.zoom.scrollY;
  if (edit.noteEditorOpen) {
    std::array<bool, 128> marked{};
    const SeqItem* item = edit.ActiveItem();
    for (const SeqNote& note : item ? item->notes : std::vector<SeqNote>{}) {
      if (std::exchange(marked[size_t(note.pitch & 127)], true)) continue;
      mark(at.PitchTop(note.pitch) + at.NoteRowHeight() / 2 - top, {255, 255, 200, 90});
    }
    return;
  }
  for (int i : at.DisplayTrackOrder()) {
    if (TrackOf(i).items.empty()) continue;
    mark(at.TrackTop(i) + at.TrackBaseHeight() / 2 - top, TrackOf(i).colour);
  }
}

}  // namespace zarvine
