// How the sample slicer looks.
#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/os/Text.h"
#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/PeakDrawing.h"
#include "ui/overlays/SampleSlicerOverlay.h"

namespace zarvine {

namespace {

const IColor kStartColour = IColor::Opaque(90, 230, 110);
const IColor kEndColour = IColor::Opaque(230, 90, 90);

}  // namespace

void SampleSlicerOverlay::Draw(IGraphics& g) {
  const Layout at = Place();
  DrawOverlayBackground(g, mRECT);
  if (!mWorker) return;
  DrawOverlayTitle(g, at.frame, 3,
                   "OSC " + std::to_string(mOscillator + 1) +
                       (mIsVideo ? " — Video Slicer & Trim" : " — Import Sample Slicer"));
  const float size = std::clamp(0.6f * at.frame.HeaderButtonHeight(), 12.0f, 16.0f);
  DrawOverlayButton(g, at.frame.HeaderButtonRect(0), "R", size, mHovered == kResetView);
  DrawOverlayButton(g, at.frame.HeaderButtonRect(1), "+", size, mHovered == kZoomIn);
  DrawOverlayButton(g, at.frame.HeaderButtonRect(2), "-", size, mHovered == kZoomOut);
  if (mIsVideo) DrawVideo(g, at);
  g.DrawRect({50, 255, 255, 255}, at.wave);
  if (mSource) {
    DrawWave(g, at);
  } else {
    g.DrawText(Bold(16, IColor::Opaque(200, 200, 200)),
               mIsLoading ? "Loading sample..." : "No sample loaded", at.wave);
  }

  const bool isWriting = mWorker->IsWriting();
  const char* importLabel = isWriting ? "Cropping..." : mIsVideo ? "Trim & Use" : "Slice & Import";
  if (isWriting || !mSource) {  // there is nothing to import yet
    DrawButton(g, at.import, kNothing, importLabel, IColor::Opaque(55, 55, 55),
               IColor::Opaque(120, 120, 120));
  } else {
    DrawButton(g, at.import, kImport, importLabel, IColor::Opaque(30, 80, 40), kStartColour);
  }
  DrawButton(g, at.cancel, kCancel, "Cancel", IColor::Opaque(80, 80, 80),
             IColor::Opaque(150, 150, 150));
  DrawButton(g, at.play, kPlay, IsPlaying() ? "Stop" : "Play Preview", IColor::Opaque(30, 50, 120),
             IColor::Opaque(100, 150, 255));
  if (!mStatus.empty()) {
    const IColor colour = isWriting ? IColor::Opaque(120, 210, 255) : IColor::Opaque(255, 150, 120);
    const IText text = Bold(12, colour, Align::Left);
    IRECT plate = at.status;  // the scroll bar lies beneath
    plate.R = plate.L + g.MeasureText(text, mStatus).width + 8;
    g.FillRect(IColor::Opaque(38, 38, 38), plate);
    g.DrawText(text, mStatus, at.status);
  }
  if (isWriting) {
    IRECT bar{at.status.L, at.status.B - 3, at.status.R, at.status.B};
    g.FillRect(IColor::Opaque(55, 55, 55), bar);
    bar.R = bar.L + bar.Width() * std::clamp(mWorker->Progress(), 0.0f, 1.0f);
    if (!bar.IsEmpty()) g.FillRect(IColor::Opaque(80, 190, 255), bar);
  }
}

void SampleSlicerOverlay::DrawButton(IGraphics& g, const IRECT& r, Part part, const char* label,
                                     const IColor& fill, const IColor& outline) const {
  const bool isHovered = part != kNothing && mHovered == part;
  const auto lighter = [&](int channel) { return isHovered ? channel + channel / 2 : channel; };
  g.FillRect(IColor::Opaque(lighter(fill.R), lighter(fill.G), lighter(fill.B)), r);
  g.DrawRect(outline, r, isHovered ? 2 : 1);
  g.DrawText(Bold(std::clamp(0.55f * r.Height(), 12.0f, 16.0f)), label, r);
}

void SampleSlicerOverlay::DrawWave(IGraphics& g, const Layout& at) const {
  const IRECT& wave = at.wave;
  const float from = std::clamp(at.start, wave.L, wave.R), to = std::clamp(at.end, wave.L, wave.R);
  g.PathClipRegion(wave);
  g.FillRect({IsLit(kSelection) ? 48 : 30, 255, 255, 255}, {from, wave.T, to, wave.B});
  g.DrawDottedLine({80, 255, 255, 255}, wave.L, wave.CentreY(), wave.R, wave.CentreY());
  for (const double quarter : {0.25, 0.5, 0.75}) {
    const float x = mView.ToX(quarter);
    g.DrawDottedLine({50, 255, 255, 255}, x, wave.T, x, wave.B);
  }
  const auto& peaks =
      mSource->peaks->Draw(mSource->mono, {.columns = std::max(1, int(wave.Width() - 20)),
                                           .start = mView.scrollX,
                                           .end = mView.scrollX + 1 / mView.zoomX});
  FillPeaks(g, peaks, wave.L + 10, wave.CentreY(), 0.45f * (wave.Height() - 20),
            {200, 0, 200, 255});
  g.FillRect({120, 0, 0, 0}, {wave.L, wave.T, from, wave.B});  // what is cut off
  g.FillRect({120, 0, 0, 0}, {to, wave.T, wave.R, wave.B});
  if (const double played = PlayedPlace(); played >= 0) {
    const float x = mView.ToX(played);
    g.DrawLine(kWhite, x, wave.T, x, wave.B, 2);
  }
  g.PathClipRegion();

  DrawScrollBar(g, mView);
  DrawMarker(g, at, kStart, at.start, 0, "Start", kStartColour);
  DrawMarker(g, at, kEnd, at.end, at.endDrop, "End", kEndColour);
}

void SampleSlicerOverlay::DrawMarker(IGraphics& g, const Layout& at, Part part, float x, float drop,
                                     const char* label, const IColor& colour) const {
  const IRECT& wave = at.wave;
  if (x < wave.L || x > wave.R) return;
  const IColor shown = IsLit(part) ? kWhite : colour;
  const float base = wave.B + drop, tip = base - at.kMarker;
  g.DrawLine(shown, x, wave.T, x, tip, 1.5f);
  g.FillTriangle(shown, x - 15, base, x + 15, base, x, tip);
  // Beside its line, inside the wave.
  const bool isLeft = part == kEnd ? x > wave.L + 40 : x > wave.R - 40;
  const float top = wave.T + 2 + drop;
  const IRECT text =
      isLeft ? IRECT{x - 44, top, x - 4, top + 13} : IRECT{x + 4, top, x + 44, top + 13};
  const Align align = isLeft ? Align::Right : Align::Left;
  g.DrawText(Bold(11, kBlack, align), label, text.Move(1, 1));
  g.DrawText(Bold(11, colour, align), label, text);
}

void SampleSlicerOverlay::DrawVideo(IGraphics& g, const Layout& at) {
  const IRECT& r = at.video;
  const SlicePreview preview = mWorker->Preview();
  if (r.IsEmpty()) {
    mPreviewVersion = preview.version;
    return;
  }
  const float title = std::clamp(0.13f * r.Height(), 13.0f, 19.0f);
  const float band = std::clamp(0.12f * r.Height(), 12.0f, 18.0f);
  const IRECT picture{r.L + 3, r.T + title, r.R - 3, r.B - band};
  g.FillRect(IColor::Opaque(12, 17, 25), r);
  g.DrawRect({230, 0, 190, 230}, r, 1.5f);
  g.FillRect(kBlack, picture);
  const IText style = Bold(10.5f, IColor::Opaque(190, 230, 245));
  const IRECT caption{r.L + 5, r.T + 1, r.R - 5, r.T + title - 1};
  std::string text = "VIDEO PREVIEW";
  if (preview.duration > 0) {
    const std::string time = iplug::FormatFixed(preview.position * preview.duration, 2) + "s / " +
                             iplug::FormatFixed(preview.duration, 2) + "s";
    text += "  -  " + time;
    if (g.MeasureText(style, text).width > caption.Width()) text = time;
  }
  g.DrawText(style, text, caption);
  DrawPicture(g, picture, preview);
  DrawTimeline(g, {r.L + 9, r.B - band, r.R - 9, r.B}, preview.position);
}

void SampleSlicerOverlay::DrawPicture(IGraphics& g, const IRECT& r, const SlicePreview& preview) {
  const auto& frame = preview.frame;
  const bool isNew = std::exchange(mPreviewVersion, preview.version) != preview.version;
  if (!frame || !frame->IsValid()) {
    const char* status = preview.status.empty() ? "Loading video frame..." : preview.status.c_str();
    return g.DrawText({.size = 11, .colour = IColor::Opaque(165, 180, 195)}, status, r);
  }
  const PixelSize known = ImageSize(mImage);
  if (known.width != frame->width || known.height != frame->height) {
    DeleteImage(mImage);
    mImage = CreateImage(frame->width, frame->height, frame->pixels.data(), false);
  } else if (isNew) {
    UpdateImage(mImage, 0, 0, frame->width, frame->height, frame->pixels.data(), frame->width);
  }
  const float aspect = float(frame->width) / float(frame->height);
  const float width = std::min(r.Width(), r.Height() * aspect), height = width / aspect;
  const float left = r.CentreX() - width / 2, top = r.CentreY() - height / 2;
  g.FillWithImage({left, top, left + width, top + height}, mImage, left, top, width, height);
}

void SampleSlicerOverlay::DrawTimeline(IGraphics& g, const IRECT& r, double position) const {
  const float half = std::clamp(0.28f * r.Height(), 3.0f, 5.0f) / 2;
  const float y = r.T + 0.4f * r.Height() + half;
  const auto x = [&](double place) { return r.L + r.Width() * float(place); };
  g.FillRoundRect(IColor::Opaque(52, 58, 68), {r.L, y - half, r.R, y + half}, half);
  if (mEnd > mStart) g.FillRect({230, 35, 170, 205}, {x(mStart), y - half, x(mEnd), y + half});
  const auto mark = [&](double place, const IColor& colour, float reach) {
    g.DrawLine(colour, x(place), y - half - reach, x(place), y + half + reach, 1.5f);
  };
  mark(mStart, kStartColour, 2);
  mark(mEnd, kEndColour, 2);
  mark(position, kWhite, 3);
}

}  // namespace zarvine
