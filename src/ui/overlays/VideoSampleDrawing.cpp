// How the video synth looks.
#include <algorithm>
#include <cmath>

#include "framework/core/Clock.h"
#include "framework/os/Text.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/overlays/VideoSampleOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

const IColor kBar = IColor::Opaque(19, 27, 49);  // header and footer
const IColor kVideoColour = IColor::Opaque(255, 180, 40),
             kImageColour = IColor::Opaque(0, 190, 235);

// Corner marks that point inwards or outwards.
void DrawExpandIcon(IGraphics& g, const IRECT& r, bool inwards, const IColor& colour) {
  const float x = r.CentreX(), y = r.CentreY(), corner = inwards ? 3 : 6, end = inwards ? 6 : 2;
  for (const float sideX : {-1.0f, 1.0f}) {
    for (const float sideY : {-1.0f, 1.0f}) {
      const float cx = x + sideX * corner, cy = y + sideY * corner;
      g.DrawLine(colour, cx, cy, cx, y + sideY * end, 1.4f);
      g.DrawLine(colour, cx, cy, x + sideX * end, cy, 1.4f);
    }
  }
}

}  // namespace

void VideoSampleOverlay::Draw(IGraphics& g) {
  g.FillRect({252, 10, 12, 24}, mRECT);
  ShowsAll() ? DrawVideoSynthGrid(g) : DrawMedia(g);
  DrawHeader(g);
  DrawFooter(g);
  g.DrawRect(ShowsImage() ? IColor::Opaque(0, 140, 200) : IColor::Opaque(70, 90, 130), mRECT, 1.5f);
}

void VideoSampleOverlay::DrawHeader(IGraphics& g) const {
  const IRECT bar{mRECT.L, mRECT.T, mRECT.R, Body().T};
  g.FillRect(kBar, bar);
  g.DrawLine((ShowsImage() ? kImageColour : kVideoColour).WithAlpha(180), bar.L, bar.B, bar.R,
             bar.B);
  const float right = ShowsAll() ? bar.R - 72 : Place(kAction).L - 6;
  DrawTitle(g, {bar.L + 10, bar.T, std::max(right, bar.L + 10), bar.B});
  DrawWindowButtons(g);
  // What is recorded can be ended, whatever the oscillator plays by now.
  const bool hasAction = !mMedia.path.empty() || IsRecording() || IsEncoding();
  if (!ShowsAll() && hasAction) DrawActionButton(g);
}

void VideoSampleOverlay::DrawTitle(IGraphics& g, const IRECT& r) const {
  const std::string number = std::to_string(mOscillator + 1);
  const bool isWide = r.Width() >= 115;
  std::string text;
  if (ShowsAll()) {
    text = r.Width() >= 100 ? "VIDEO SYNTH" : "SYNTH";
  } else if (isWide) {
    text = (ShowsImage() ? "IMAGE TO SAMPLE" : "LIVE VIDEO") + ("  •  OSC " + number);
  } else {
    text = (ShowsImage() ? "IMAGE " : "VIDEO ") + number;
  }
  IText style = Bold(isWide ? 14 : 11, kWhite, Align::Left);
  const float width = g.MeasureText(style, text).width;
  if (width > r.Width()) style.size = std::max(style.size * r.Width() / width, 9.0f);
  if (r.Width() > 30) g.DrawText(style, text, r);
}

void VideoSampleOverlay::DrawWindowButtons(IGraphics& g) const {
  const IRECT close = Place(kClose), expand = Place(kExpand);
  g.FillRoundRect(mHovered == kClose ? IColor::Opaque(85, 45, 55) : IColor::Opaque(50, 35, 48),
                  close, 4);
  g.DrawLine(kWhite, close.L + 8, close.T + 7, close.R - 8, close.B - 7, 1.5f);
  g.DrawLine(kWhite, close.R - 8, close.T + 7, close.L + 8, close.B - 7, 1.5f);

  struct Look {
    IColor fill, outline, icon;
  };
  const IColor green = IColor::Opaque(0, 255, 200);
  Look look{IColor::Opaque(22, 33, 62), IColor::Opaque(100, 120, 160),
            IColor::Opaque(180, 200, 225)};
  if (mHovered == kExpand) look = {IColor::Opaque(50, 65, 95), kWhite, kWhite};
  if (mIsExpanded) look = {IColor::Opaque(35, 75, 90), green, green};
  g.FillRoundRect(look.fill, expand, 4);
  g.DrawRoundRect(look.outline, expand, 4);
  DrawExpandIcon(g, expand, mIsExpanded, look.icon);
}

void VideoSampleOverlay::DrawActionButton(IGraphics& g) const {
  const char* text = "EXPORT";
  IColor fill = kVideoColour;
  if (IsEncoding()) {
    text = "RENDER";
    fill = IColor::Opaque(230, 155, 45);
  } else if (IsRecording()) {
    text = "STOP";
    fill = IColor::Opaque(230, 80, 85);
  } else if (ShowsImage()) {
    text = "EDIT";
    fill = kImageColour;
  }
  const IRECT r = Place(kAction);
  g.FillRoundRect(fill.WithAlpha(mHovered == kAction ? 255 : 210), r, 4);
  g.DrawText(Bold(10.5f, kBlack), text, r);
}

void VideoSampleOverlay::DrawVideoSynthGrid(IGraphics& g) {
  const IRECT body = Body();
  // Films of the arrangement get this shape.
  if (body.Height() > 1) {
    PluginOf(*this).offlineRender.pictureAspect = body.Width() / body.Height();
  }
  const auto places = PlaceTiles();
  if (places.empty()) {
    return g.DrawText({.size = 13, .colour = kWhite}, "Enable an OSC or audio track to begin",
                      body);
  }
  for (const auto& [index, place] : places) {
    Tile& tile = mShownTiles[size_t(index)];
    g.FillRect(IColor::Opaque(7, 10, 18), place);
    g.PathClipRegion(place);
    if (tile.playsVideo) {
      const TilePictures::Picture picture = mPictures.Get(index);
      if (!DrawPicture(g, place, picture, tile, true)) {
        g.DrawText({.size = 11, .colour = IColor::Opaque(160, 180, 205)},
                   picture.error.empty() ? "Loading video..." : "Video unavailable", place);
      }
    } else {
      DrawWaveformLane(g, place, index);
    }
    const IRECT name{place.L + 7, place.T + 4, place.R - 4, place.T + 18};
    g.DrawText(Bold(11, {180, 0, 0, 0}, Align::Left), tile.name, name.Move(1, 1));
    g.DrawText(Bold(11, IColor::Opaque(190, 205, 225), Align::Left), tile.name, name);
    g.PathClipRegion();
    g.DrawRect({120, 35, 52, 65}, place);
  }
}

void VideoSampleOverlay::DrawWaveformLane(IGraphics& g, const IRECT& r, int index) {
  Zarvine& plugin = PluginOf(*this);
  const bool isTrack = index >= kOscillators;
  const LiveWaveformRing& ring = isTrack ? plugin.waveforms.tracks[size_t(index - kOscillators)]
                                         : plugin.waveforms.oscillators[size_t(index)];
  WaveformScrollBuffer& wave = mShownTiles[size_t(index)].wave;
  wave.Advance(ring, double(iplug::Now()) * 1e-9, plugin.GetSampleRate(), plugin.GetBlockSize(),
               Speed(index));
  g.DrawLine(IColor::Opaque(35, 52, 65), r.L, r.CentreY(), r.R, r.CentreY());
  const auto y = [&](float value) {
    return r.CentreY() - 0.45f * r.Height() * std::clamp(value, -1.0f, 1.0f);
  };
  // Not more points than the tile has pixels: each takes the highest and the lowest of its part.
  const auto& points = wave.Wave().points;
  const size_t columns = std::clamp(size_t(r.Width() * g.TotalScale()), size_t(2), points.size());
  for (size_t i = 0; i < columns; ++i) {
    const size_t from = i * points.size() / columns, to = (i + 1) * points.size() / columns;
    float low = points[from].min, high = points[from].max;
    for (size_t p = from + 1; p < to; ++p) {
      low = std::min(low, points[p].min);
      high = std::max(high, points[p].max);
    }
    const float x = r.L + r.Width() * float(i) / float(columns - 1);
    const float first = y(i % 2 ? high : low), second = y(i % 2 ? low : high);
    i == 0 ? g.PathMoveTo(x, first) : g.PathLineTo(x, first);
    if (std::abs(first - second) >= 0.5f) g.PathLineTo(x, second);
  }
  g.PathStroke(isTrack ? IColor::Opaque(100, 185, 245) : IColor::Opaque(65, 220, 200), 1.5f);
}

void VideoSampleOverlay::DrawMedia(IGraphics& g) {
  const IRECT body = Body(), r{body.L + 8, body.T + 8, body.R - 8, body.B - 8};
  g.FillRect(kBlack, r);
  const TilePictures::Picture picture = mPictures.Get(kSingle);
  if (DrawPicture(g, r, picture, mSingleTile, false)) return;
  const std::string text = !picture.error.empty() ? picture.error
                           : mMedia.path.empty()  ? "No video attached"
                           : mMedia.image         ? "Rendering image preview…"
                                                  : "Loading video…";
  g.DrawText({.size = 13, .colour = IColor::Opaque(170, 180, 195)}, text, r);
}

bool VideoSampleOverlay::DrawPicture(IGraphics& g, const IRECT& r,
                                     const TilePictures::Picture& picture, Tile& tile,
                                     bool covers) const {
  const auto& frame = picture.frame;
  const bool isNew = std::exchange(tile.version, picture.version) != picture.version;
  if (!frame || !frame->IsValid()) return false;
  const PixelSize known = ImageSize(tile.image);
  if (known.width != frame->width || known.height != frame->height) {
    DeleteImage(tile.image);
    tile.image = CreateImage(frame->width, frame->height, frame->pixels.data(), false);
  } else if (isNew) {
    UpdateImage(tile.image, 0, 0, frame->width, frame->height, frame->pixels.data(), frame->width);
  }
  const float wide = r.Width() / float(frame->width), high = r.Height() / float(frame->height);
  const float scale = covers ? std::max(wide, high) : std::min(wide, high);
  const float width = float(frame->width) * scale, height = float(frame->height) * scale;
  const float left = r.CentreX() - width / 2, top = r.CentreY() - height / 2;
  const IRECT shown = IRECT{left, top, left + width, top + height}.Intersect(r);
  g.FillWithImage(shown, tile.image, left, top, width, height);
  return true;
}

void VideoSampleOverlay::DrawFooter(IGraphics& g) const {
  const IRECT bar{mRECT.L, Body().B, mRECT.R, mRECT.B};
  g.FillRect(kBar, bar);
  if (ShowsAll()) {
    return g.DrawText({.size = 11, .colour = IColor::Opaque(170, 190, 210)},
                      "Enabled OSCs + Audio Tracks / Video + live waveforms", bar);
  }
  const IRECT all = Place(kAllOscillators);
  g.FillRoundRect(
      mHovered == kAllOscillators ? IColor::Opaque(50, 95, 115) : IColor::Opaque(30, 65, 80), all,
      4);
  g.DrawText(Bold(10, kWhite), "ALL OSC", all);
  const IRECT r{all.R + 8, bar.T, bar.R - 8, bar.B};
  if (ShowsImage()) {
    DrawImageStatus(g, r);
  } else if (IsEncoding()) {
    DrawRenderStatus(g, r);
  } else {
    DrawPlaybackStatus(g, r);
  }
}

void VideoSampleOverlay::DrawImageStatus(IGraphics& g, const IRECT& r) const {
  constexpr const char* kInvitation = "Click EDIT to customize parameters & sonify";
  std::string text = mMedia.image->mode == 1 ? "Mode: Filled Shapes" : "Mode: Edges";
  if (mMedia.image->negativeGamma) text += " (Inv)";
  const IText mode = Bold(11, kImageColour, Align::Left);
  const IText quiet{.size = 11, .colour = IColor::Opaque(170, 185, 205), .align = Align::Right};
  const float width = g.MeasureText(mode, text).width + g.MeasureText(quiet, kInvitation).width;
  g.DrawText(mode, text, r);
  if (width + 12 < r.Width()) g.DrawText(quiet, kInvitation, r);
}

void VideoSampleOverlay::DrawRenderStatus(IGraphics& g, const IRECT& r) const {
  const float progress = std::clamp(mRecorder->Progress(), 0.0f, 1.0f);
  const IRECT track{r.L, r.B - 7, r.R, r.B - 3};
  g.FillRoundRect(IColor::Opaque(12, 17, 30), track, 2);
  const float right = track.L + progress * track.Width();
  if (right > track.L + 1) {
    g.FillRoundRect(IColor::Opaque(245, 175, 55), {track.L, track.T, right, track.B}, 2);
  }
  g.DrawText({.size = 11, .colour = IColor::Opaque(255, 205, 95)},
             "Rendering export… " + iplug::FormatFixed(100 * progress, 0) + "%", r);
}

void VideoSampleOverlay::DrawPlaybackStatus(IGraphics& g, const IRECT& r) const {
  const auto isOn = [&](int slot) {
    return PluginOf(*this).ParamValue(ParamIndex::Block(mOscillator, slot)) >= 0.5;
  };
  std::string text = "Newest voice";
  if (isOn(kSlotSampleLoop)) text += "  •  Loop";
  if (isOn(kSlotPingPong)) text += "  •  Ping-pong";
  if (isOn(kSlotSampleReverse)) text += "  •  Reverse";
  if (IsRecording()) text += "  •  REC " + iplug::FormatFixed(mRecorder->Seconds(), 1) + "s";
  const IColor colour =
      IsRecording() ? IColor::Opaque(255, 100, 105) : IColor::Opaque(185, 195, 210);
  g.DrawText({.size = 11, .colour = colour}, text, r);
}

}  // namespace zarvine
