// Rows of tracks with their headers.
#include <cmath>

#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "sequencer/view/SeqPainter.h"

namespace zarvine {

void SeqPainter::DrawTracks() {
  const IRECT lanes = at.ContentRectBelowRuler();
  for (int track : at.DisplayTrackOrder()) {
    const float top = at.TrackTop(track);
    if (top >= lanes.B || top + at.TrackHeight(track) <= lanes.T) continue;
    if (top + at.TrackBaseHeight() > lanes.T) {
      DrawHeader(track);
      DrawRow(track);
    }
    if (TrackOf(track).lanesShown) DrawLanes(track);
    DrawLinkRows(track);
  }
  DrawAudioHeader();
  DrawMovedItems();
  for (int track = kMicTrack; track < int(edit.tracks.size()); ++track) DrawClipCrossfades(track);
  DrawRowButtons();
}

// ---- Headers

bool SeqPainter::IsChosen(int track) const {
  return SeqModel::IsOscTrack(track) && (edit.selectedTrackMask >> track & 1) != 0;
}

void SeqPainter::DrawHeader(int index) {
  const SeqTrack& track = TrackOf(index);
  const IRECT r = at.HeaderRect(index);
  Clip(at.ContentRectBelowRuler());
  const bool isChosen = IsChosen(index);
  const bool isActive = index == edit.activeTrack;
  g.FillRect(isChosen   ? IColor{255, 64, 35, 55}
             : isActive ? IColor{255, 26, 32, 48}
                        : IColor{255, 18, 22, 34},
             r);
  if (edit.selectingTracks ? isChosen : isActive) {
    g.DrawRect({255, 80, 140, 200}, r, 1.5f);
  } else {
    g.DrawRect({255, 42, 50, 70}, r, 1);
  }
  g.FillRect(track.colour, {r.L, r.T, r.L + at.ScaleUI(4.5f), r.B});

  const float light = at.ScaleUI(3.5f), x = r.L + at.ScaleUI(12);
  g.FillCircle(track.sounding ? track.colour : IColor{255, 38, 44, 58}, x, r.CentreY(), light);
  if (track.sounding) g.DrawCircle(kSeqWhite, x, r.CentreY(), light, 1.2f);
  if (track.linkGroup != 0) {
    g.DrawText(
        Text(10, {255, 100, 240, 180}), "L",
        {r.L + at.ScaleUI(5), r.T + at.ScaleUI(2), r.L + at.ScaleUI(20), r.T + at.ScaleUI(16)});
  }

  // The name reads upwards.
  const float length = std::min(r.Height() - at.ScaleUI(8), at.ScaleUI(90));
  IText style = Text(17);
  style.size = std::min(style.size, length / std::max(1.0f, 0.65f * float(track.name.size())));
  style.angle = -90;
  const float nameX = r.L + at.ScaleUI(35);
  g.DrawText(style, track.name,
             {nameX - at.ScaleUI(13), r.CentreY() - length / 2, nameX + at.ScaleUI(13),
              r.CentreY() + length / 2});
  DrawHeaderButtons(index, r);
}

void SeqPainter::DrawLevel(int track, const IRECT& header) {
  const IRECT meter = at.TrackMeterRect(header);
  const IRECT knob = at.TrackLevelKnobRect(header, TrackLevel(edit, track));
  const bool dragged = feedback.drag.levelTrack == track;
  g.DrawLine({255, 22, 28, 40}, knob.CentreX(), meter.T + at.ScaleUI(2), knob.CentreX(),
             meter.B - at.ScaleUI(2), at.ScaleUI(2));
  if (dragged) {
    DrawRoundBox(knob, {255, 52, 65, 90}, kSeqWhite, at.ScaleUI(2.5f), 1.5f);
  } else {
    DrawRoundBox(knob, {255, 32, 38, 54}, {255, 75, 88, 115}, at.ScaleUI(2.5f));
  }
  g.DrawLine(dragged ? kSeqWhite : TrackOf(track).colour, knob.L + at.ScaleUI(3), knob.CentreY(),
             knob.R - at.ScaleUI(3), knob.CentreY(), 1.5f);
}

// From the meter to the knob.
void SeqPainter::DrawLevelTick(int track, const IRECT& header) {
  const IRECT knob = at.TrackLevelKnobRect(header, TrackLevel(edit, track));
  g.DrawLine(feedback.drag.levelTrack == track ? kSeqWhite : TrackOf(track).colour,
             at.TrackMeterRect(header).R - at.ScaleUI(2), knob.CentreY(), knob.L, knob.CentreY(),
             at.ScaleUI(1.2f));
}

void SeqPainter::DrawTrackMeter(int track, float level) {
  const IRECT header = at.HeaderRect(track), lanes = at.ContentRectBelowRuler();
  if (!header.Intersects(lanes)) return;
  Clip(lanes);
  DrawLevel(track, header);
  const IRECT r = at.TrackMeterRect(header);
  g.FillRect({255, 8, 13, 20}, r);
  constexpr float kFloor = 60;  // dB below full scale
  const float share = (20 * std::log10(std::max(level, 0.001f)) + kFloor) / kFloor;
  const float top = r.B - r.Height() * std::clamp(share, 0.0f, 1.0f);
  g.FillRect(level >= 1 ? IColor{255, 245, 80, 70} : IColor{255, 70, 210, 150},
             {r.L, top, r.R, r.B});
  g.DrawRect({255, 55, 72, 88}, r, 1);
  DrawLevelTick(track, header);
}

void SeqPainter::DrawHeaderButtons(int index, const IRECT& header) {
  struct Look {
    IColor fill, outline, text;
    float size;
  };
  const SeqTrack& track = TrackOf(index);
  const IColor off{255, 34, 40, 58}, edge{255, 75, 88, 115}, grey{255, 180, 190, 210};
  const Look dark{off, edge, grey, 20};
  const Look armed{{255, 205, 35, 45}, {255, 255, 120, 130}, kSeqWhite, 20};
  const auto draw = [&](SeqHeaderButtonKind kind, const char* label, const Look& look) {
    const IRECT r = at.TrackButtonRect(header, kind);
    DrawBox(r, look.fill, look.outline, 1.2f);
    g.DrawText(Text(look.size, look.text), label, r);
    return r;
  };
  draw(kHeaderMute, "M",
       track.muted ? Look{{255, 220, 50, 60}, {255, 255, 120, 130}, kSeqWhite, 20} : dark);
  draw(kHeaderSolo, "S",
       track.soloed ? Look{{255, 230, 160, 30}, {255, 255, 220, 90}, {255, 0, 0, 0}, 20} : dark);
  if (track.isAudio && !track.isSidechain) {
    draw(kHeaderArm, "X", {off, edge, {255, 230, 80, 80}, 16});
  } else {
    const bool on =
        track.isSidechain ? bool(edit.plugin.transport.micTrackArmed) : edit.IsArmed(index);
    const Look idle{{255, 28, 34, 48}, {255, 55, 68, 92}, {255, 160, 175, 195}, 20};
    draw(kHeaderArm, "R", on ? armed : idle);
  }

  const bool shown = track.lanesShown;
  const IRECT r = draw(kHeaderEnvelopes, "",
                       shown ? Look{{255, 60, 110, 180}, {255, 140, 200, 255}, grey, 20}
                             : Look{{255, 28, 34, 48}, {255, 55, 68, 92}, grey, 20});
  const float x = r.CentreX(), y = r.CentreY(), w = at.ScaleUI(6), d = at.ScaleUI(shown ? -3 : 3);
  g.DrawLine(kSeqWhite, x - w, y - d, x, y + d, at.ScaleUI(2));
  g.DrawLine(kSeqWhite, x, y + d, x + w, y - d, at.ScaleUI(2));
}

// ---- Rows

void SeqPainter::DrawRow(int index) {
  const SeqTrack& track = TrackOf(index);
  const float top = at.TrackTop(index);
  const IRECT r{at.TimelineLeft(), top, at.TimelineRight(), top + at.TrackBaseHeight()};
  const IRECT seen = r.Intersect(at.ContentRectBelowRuler());
  if (seen.IsEmpty()) return;
  Clip(seen);
  DrawBox(r, index % 2 != 0 ? IColor{255, 12, 16, 25} : IColor{255, 15, 19, 29}, {255, 34, 40, 58});
  DrawTimelineGrid(r);
  if (track.items.empty() && index == kGlobalTrack) {
    g.DrawText(Text(14, {200, 180, 140, 220}),
               "GLOBAL AUTOMATION (MACROS & FX) - USE ENVELOPE LANE BELOW", r);
  } else if (track.items.empty() && track.isAudio) {
    g.DrawText(Text(12, {200, 100, 185, 235}), "+ TAP TO LOAD AUDIO FILE", r);
  }
  for (const int i : at.ItemsFromBottom(index)) {
    if (!IsMovedAway(index, i)) {
      DrawItem(track.items[size_t(i)], index, edit.IsItemSelected(index, i), r);
    }
  }
  if (!edit.IsOscOff(index)) return;
  Clip(seen);
  g.FillRect({150, 12, 16, 26}, r);
}

void SeqPainter::DrawRowButtons() {
  Clip(at.ContentRectBelowRuler());
  for (const SwitchOnTarget& target : at.switchOnTargets) {
    DrawRoundBox(target.rect, {255, 70, 30, 44}, {255, 235, 110, 140}, at.ScaleUI(4), 1.2f);
    DrawFittedLabel("OFF - SWITCH ON", target.rect, 15);
  }
  for (const CoveredTarget& target : at.coveredTargets) {
    DrawRoundBox(target.rect, {255, 20, 24, 38}, kSeqWhite, at.ScaleUI(4), 1.2f);
    DrawFittedLabel("+" + std::to_string(target.items.size()), target.rect, 17, Align::Centre, 2);
  }
}

void SeqPainter::DrawLinkRows(int track) {
  float top = at.HeaderRect(track).B + at.LanesHeight(track);
  const float height = at.ScaleUI(26);
  if (at.IsLastOfLinkGroup(track)) {
    DrawLinkButton({at.contentRect.L, top, at.TimelineRight(), top + height}, false, track);
    top += height;
  }
  if (at.IsLinkPromptTrack(track)) {
    DrawLinkButton({at.contentRect.L, top, at.TimelineRight(), top + height}, true, track);
  }
}

void SeqPainter::DrawLinkButton(const IRECT& row, bool links, int track) {
  Clip(at.ContentRectBelowRuler());
  const IRECT header{row.L, row.T, at.TimelineLeft(), row.B};
  g.FillRect({255, 14, 18, 26}, row);
  g.FillRect({255, 18, 22, 32}, header);
  g.FillRect(TrackOf(track).colour, {row.L, row.T, row.L + at.ScaleUI(4.5f), row.B});
  const float line = row.B - at.ScaleUI(1);
  g.DrawLine({255, 45, 55, 75}, header.R, line, row.R, line, 1);

  const float x = header.CentreX(), y = header.CentreY(), round = at.ScaleUI(4);
  const IRECT button = IRECT{x, y, x, y}.Grow(at.ScaleUI(55), at.ScaleUI(10));
  g.FillRoundRect({140, 0, 0, 0}, button.Move(0, at.ScaleUI(1.5f)), round);
  if (links) {
    DrawRoundBox(button, {245, 20, 100, 75}, {255, 60, 220, 160}, round, 1.2f);
  } else {
    DrawRoundBox(button, {245, 140, 36, 48}, {255, 255, 90, 110}, round, 1.2f);
  }
  g.DrawText(Text(11), links ? "LINK" : "UNLINK", button);
}

// The row between the instrument's tracks and the audio tracks.
void SeqPainter::DrawAudioHeader() {
  const float top = at.AudioHeaderTop();
  const IRECT r{at.contentRect.L, top, at.TimelineRight(), top + at.AudioHeaderHeight()};
  const IRECT seen = r.Intersect(at.ContentRectBelowRuler());
  if (seen.IsEmpty()) return;
  Clip(seen);
  const IRECT header{r.L, r.T, at.TimelineLeft(), r.B};
  g.FillRect({255, 14, 18, 26}, r);
  g.FillRect({255, 18, 22, 32}, header);
  for (float y : {r.T, r.B}) g.DrawLine({255, 45, 55, 75}, r.L, y, r.R, y, 1.2f);
  g.DrawText(Text(11, {255, 110, 185, 235}), "AUDIO TRACKS", header);

  const float left = header.R + at.ScaleUI(10);
  const IRECT button{left, r.T + at.ScaleUI(4), left + at.ScaleUI(140), r.B - at.ScaleUI(4)};
  DrawRoundBox(button, {255, 25, 45, 70}, {255, 70, 140, 210}, at.ScaleUI(3), 1.2f);
  DrawFittedLabel("+ ADD AUDIO TRACK", button, 11);
  g.DrawLine({255, 35, 45, 65}, button.R + at.ScaleUI(12), r.CentreY(), r.R - at.ScaleUI(8),
             r.CentreY(), 1);
}

}  // namespace zarvine
