// Items on their rows: notes, clips with waveforms and crossfades.
#include <cmath>

#include "framework/os/Text.h"
#include "sequencer/view/SeqPainter.h"

namespace zarvine {

namespace {

int LightenChannel(int c) { return std::min(255, int(float(c) + float(255 - c) * 0.22f) + 25); }

IColor Lighten(const IColor& colour, int alpha) {
  return {alpha, LightenChannel(colour.R), LightenChannel(colour.G), LightenChannel(colour.B)};
}

std::string FileName(const std::string& path) {
  const std::string name = path.substr(path.find_last_of("/\\") + 1);
  return name.empty() ? "AUDIO" : name;
}

struct ItemLabel {
  std::string text, shortText;
};

ItemLabel LabelOf(const SeqItem& item, bool isClip) {
  if (isClip) {
    std::string name = FileName(item.filePath);
    if (item.resample && std::fabs(item.rate - 1) > 0.01f) {
      name += " (" + iplug::FormatFixed(item.rate, 2) + "x)";
    }
    return {name, name};
  }
  const std::string link = item.linkId != 0 ? " [L]" : "";
  if (item.notes.empty()) return {"MIDI..." + link, "M"};
  const std::string count = std::to_string(item.notes.size());
  const std::string name = NoteName(item.notes.front().pitch);
  if (item.notes.size() == 1) return {name + link, name};
  return {count + " NOTES" + link, count};
}

}  // namespace

void SeqPainter::DrawItem(const SeqItem& item, int track, bool selected, const IRECT& row) {
  const bool isClip = edit.IsAudioTrack(track);
  const IColor colour = TrackOf(track).colour;
  const IRECT body{at.BeatToX(item.start), row.T + at.ScaleUI(5),
                   at.BeatToX(item.start + item.length), row.B - at.ScaleUI(5)};
  const IRECT seenRow = row.Intersect(at.ContentRectBelowRuler()), seen = body.Intersect(seenRow);
  if (seen.IsEmpty()) return;
  Clip(seenRow);
  const int alpha = item.sounding ? (isClip ? 220 : 230) : (isClip ? 160 : 170);
  g.FillRect(colour.WithAlpha(alpha), body);
  if (isClip) {
    waveforms.Draw(g, item, body, seen, at.ScaleUI(4));
  } else {
    DrawItemNotes(item, track, body, seen);
  }
  Clip(seenRow);
  if (selected || item.sounding) {
    g.DrawRect(kSeqWhite, body, 2.5f);
  } else {
    g.DrawRect(colour, body, 1.2f);
  }
  if (selected) g.FillRect({60, 255, 255, 255}, body);
  const float grip = std::min(0.3f * body.Width(), at.ScaleUI(8));
  g.FillRect({100, 255, 255, 255}, {body.R - grip, body.T, body.R, body.B});
  ItemLabel label = LabelOf(item, isClip);
  const std::string problem = isClip ? waveforms.FindProblem(item) : "";
  if (!problem.empty()) label = {problem + ": " + label.text, problem};
  DrawItemLabel(label.text, label.shortText, body, true);
}

void SeqPainter::DrawItemNotes(const SeqItem& item, int track, const IRECT& body,
                               const IRECT& seen) {
  if (item.notes.empty()) return;
  int lowest = 127, highest = 0;
  for (const SeqNote& note : item.notes) {
    lowest = std::min(lowest, int(note.pitch));
    highest = std::max(highest, int(note.pitch));
  }
  constexpr float kLeastSpan = 12;  // semitones
  const float span = std::max(kLeastSpan, float(highest - lowest));
  const float base = float(lowest + highest) / 2 - span / 2;
  const float bottom = body.B - at.ScaleUI(5);
  const float height = std::max(bottom - body.T - at.ScaleUI(5), 1.0f);
  const float half = at.ScaleUI(1.25f), shortest = at.ScaleUI(2);
  const IColor colour = Lighten(TrackOf(track).colour, item.sounding ? 255 : 225);
  constexpr float kTooLittle = 0.5f;    // to see it beside the last note of the same pitch
  std::array<SeqRange, 128> covered{};  // by that note
  Clip(seen);
  for (const SeqNote& note : item.notes) {
    const float x = at.BeatToX(item.start + note.start);
    const float end = std::max(x + shortest, at.BeatToX(item.start + note.start + note.length));
    SeqRange& last = covered[size_t(note.pitch & 127)];
    if (end < seen.L || x > seen.R || (x >= last.start && end <= last.end + kTooLittle)) continue;
    last = {x, end};
    const float y = bottom - height * std::clamp((float(note.pitch) - base) / span, 0.0f, 1.0f);
    g.FillRect(colour, {x, y - half, end, y + half});
  }
}

void SeqPainter::DrawItemLabel(const std::string& text, const std::string& shortText,
                               const IRECT& r, bool onPlate) {
  const float inset = at.ScaleUI(2);
  const IRECT room{std::max(r.L, at.TimelineLeft()) + inset, r.T + inset,
                   std::min(r.R, at.TimelineRight()) - inset, r.B - inset};
  if (room.Width() < at.ScaleUI(6) || room.Height() < at.ScaleUI(8)) return;
  IText style = Text(19);
  const std::string* shown = &text;
  TextSize size = g.MeasureText(style, text);
  if (size.width > room.Width()) {
    shown = &shortText;
    size = g.MeasureText(style, shortText);
  }
  const float fitted = std::min({1.0f, room.Height() / std::max(size.height, 1.0f),
                                 room.Width() / std::max(size.width, 1.0f)});
  style.size *= fitted;
  if (style.size < at.ScaleUIAtLeast(8, 8)) return;
  const IRECT seen = room.Intersect(at.ContentRectBelowRuler());
  if (seen.IsEmpty()) return;
  Clip(seen);
  if (onPlate) {
    const float x = room.CentreX(), y = room.CentreY();
    const IRECT plate = IRECT{x, y, x, y}.Grow(fitted * size.width / 2 + at.ScaleUI(5),
                                               style.size / 2 + at.ScaleUI(1));
    g.FillRoundRect({130, 12, 16, 26}, plate, at.ScaleUI(4));
  }
  g.DrawText(style, *shown, room);
}

// ---- On the way to another track

bool SeqPainter::IsMovedAway(int track, int item) const {
  const auto contains = [&](const std::vector<ItemRef>& list) {
    return std::find(list.begin(), list.end(), ItemRef{track, item}) != list.end();
  };
  const DragFeedback& drag = feedback.drag;
  return drag.trackShift != 0 && (contains(drag.items) || contains(drag.copies));
}

void SeqPainter::DrawMovedItems() {
  if (feedback.drag.trackShift == 0) return;
  for (const ItemRef& ref : feedback.drag.items) {
    const SeqItem* item = edit.Find(ref);
    const int track = ref.track + feedback.drag.trackShift;
    const bool fits = edit.IsAudioTrack(ref.track)
                          ? edit.IsAudioTrack(track)
                          : SeqModel::IsOscTrack(ref.track) && SeqModel::IsOscTrack(track);
    if (!item || !fits) continue;
    const float top = at.TrackTop(track);
    DrawItem(*item, track, true,
             {at.TimelineLeft(), top, at.TimelineRight(), top + at.TrackBaseHeight()});
  }
}

// ---- Where clips overlap

void SeqPainter::DrawClipCrossfades(int track) {
  const float top = at.TrackTop(track) + at.ScaleUI(5);
  const IRECT band{at.TimelineLeft(), top, at.TimelineRight(),
                   top + at.TrackBaseHeight() - at.ScaleUI(10)};
  const IRECT seen = band.Intersect(at.ContentRectBelowRuler());
  if (seen.IsEmpty()) return;
  AudioTrackSlot shown;
  const auto add = [&](const SeqItem& clip) {
    if (!clip.filePath.empty()) shown.clips.push_back(clip);
  };
  const std::vector<SeqItem>& items = TrackOf(track).items;
  for (int i = 0; i < int(items.size()); ++i) {
    if (!IsMovedAway(track, i)) add(items[size_t(i)]);
  }
  for (const ItemRef& ref : feedback.drag.items) {
    const bool comes =
        feedback.drag.trackShift != 0 && ref.track + feedback.drag.trackShift == track;
    const SeqItem* item = comes && edit.IsAudioTrack(ref.track) ? edit.Find(ref) : nullptr;
    if (item) add(*item);
  }
  if (shown.clips.size() < 2) return;
  Clip(seen);
  for (const std::vector<FadeWindow>& windows : BuildClipCrossfades(shown)) {
    for (const FadeWindow& window : windows) DrawFadeCurve(window, band);
  }
}

void SeqPainter::DrawFadeCurve(const FadeWindow& window, const IRECT& band) {
  const float from = at.BeatToX(float(window.start)), to = at.BeatToX(float(window.end));
  const float left = std::max(from, band.L), right = std::min(to, band.R);
  const float narrowest = at.ScaleUI(5);  // for a curve to be seen
  if (left >= right || to - from < narrowest) return;
  const float top = band.T + at.ScaleUI(3), bottom = band.B - at.ScaleUI(3);
  const int pieces = std::max(2, int(std::ceil((right - left) / at.ScaleUI(2))));
  const bool falls = window.type == FadeWindow::kFadeOut || window.type == FadeWindow::kDip;
  const IColor colour = falls ? IColor{255, 255, 195, 90} : IColor{255, 155, 245, 255};
  for (const auto& [line, width] : {std::pair{IColor{220, 10, 15, 25}, 4.0f}, {colour, 1.8f}}) {
    for (int i = 0; i <= pieces; ++i) {
      const float x = left + (right - left) * float(i) / float(pieces);
      const double share = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
      const double beat = window.start + (window.end - window.start) * share;
      const float gain = window.GainAt(std::min(beat, window.end));
      const float y = bottom - gain * (bottom - top);
      i == 0 ? g.PathMoveTo(x, y) : g.PathLineTo(x, y);
    }
    g.PathStroke(line, at.ScaleUI(width), {.join = LineJoin::Round});
  }
}

}  // namespace zarvine
