// How the image-to-sample overlay looks.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "framework/os/Text.h"
#include "imagesample/SpectrumAxis.h"
#include "ui/kit/EditorStyles.h"
#include "ui/overlays/ImageSampleOverlay.h"

namespace zarvine {

namespace {

const IColor kGround{252, 28, 31, 42};
const IColor kWell = IColor::Opaque(12, 14, 20);  // behind the picture
const IColor kHandle = IColor::Opaque(80, 230, 255);
const IColor kHandleGround = IColor::Opaque(31, 37, 51);
const IColor kBusyGreen = IColor::Opaque(80, 235, 135);
const IColor kBusyViolet = IColor::Opaque(190, 135, 255);

IColor Lighter(const IColor& colour, int by) {
  const auto raise = [&](int channel) { return std::min(channel + by, 255); };
  return {colour.A, raise(colour.R), raise(colour.G), raise(colour.B)};
}

void FillMinus(IGraphics& g, const IRECT& r, const IRECT& cut, const IColor& colour) {
  const IRECT seen = r.Intersect(cut);
  if (!seen.IsEmpty()) g.FillRect(colour, seen);
}

// Three quarters of a circle with an arrow at its end.
void DrawTurn(IGraphics& g, const IRECT& r, bool clockwise, const IColor& colour) {
  const float radius = 0.28f * std::min(r.Width(), r.Height()), x = r.CentreX(), y = r.CentreY();
  const float side = clockwise ? 1 : -1;
  const float end = 45 * side;  // degrees from the top
  g.DrawArc(colour, x, y, radius, clockwise ? -225 : -45, clockwise ? 45 : 225, 2);
  const float angle = end / 180 * std::numbers::pi_v<float>;
  const float tipX = x + radius * std::sin(angle), tipY = y - radius * std::cos(angle);
  const float alongX = std::cos(angle) * side, alongY = std::sin(angle) * side;
  const float size = 0.55f * radius + 1.5f;
  g.FillTriangle(colour, tipX + alongX * size, tipY + alongY * size, tipX - alongY * size * 0.8f,
                 tipY + alongX * size * 0.8f, tipX + alongY * size * 0.8f,
                 tipY - alongX * size * 0.8f);
}

// A line with an arrow head on each side that points at it.
void DrawMirror(IGraphics& g, const IRECT& r, bool upright, const IColor& colour) {
  const float radius = 0.28f * std::min(r.Width(), r.Height()), x = r.CentreX(), y = r.CentreY();
  const float half = 0.65f * radius;
  if (upright) {
    g.DrawLine(colour, x, y - radius, x, y + radius, 1.5f);
  } else {
    g.DrawLine(colour, x - radius, y, x + radius, y, 1.5f);
  }
  for (const float side : {-1.0f, 1.0f}) {
    const float tip = 2 * side, base = radius * side;
    if (upright) {
      g.FillTriangle(colour, x + tip, y, x + base, y - half, x + base, y + half);
    } else {
      g.FillTriangle(colour, x, y + tip, x - half, y + base, x + half, y + base);
    }
  }
}

void DrawImportIcon(IGraphics& g, const IRECT& r, const IColor& colour) {
  const float size = 0.25f * std::min(r.Width(), r.Height()), x = r.CentreX(), y = r.CentreY();
  g.DrawLine(colour, x, y - size, x, y + 0.15f * size, 2.2f);
  g.FillTriangle(colour, x - 0.65f * size, y - 0.05f * size, x + 0.65f * size, y - 0.05f * size, x,
                 y + 0.55f * size);
  const float left = x - 0.95f * size, right = x + 0.95f * size, bottom = y + size;
  g.PathMoveTo(left, y + 0.65f * size);
  g.PathLineTo(left, bottom);
  g.PathLineTo(right, bottom);
  g.PathLineTo(right, y + 0.65f * size);
  g.PathStroke(colour, 2);
}

}  // namespace

void ImageSampleOverlay::Draw(IGraphics& g) {
  const ImageSampleLayout at = Layout();
  g.FillRect(kGround, mRECT);
  g.DrawRect(IColor::Opaque(95, 100, 120), mRECT);
  DrawHeader(g, at);
  g.FillRect(kWell, at.imageBase);
  if (mWork.HasImage()) DrawSpectrumImage(g, at);
  DrawRangeAxis(g, at);
  g.DrawRect({160, 115, 125, 150}, at.imageBase);

  const ImageSampleSettings& settings = mWork.settings;
  DrawSwitch(g, at.switches[at.kNegative], kNegative, "NEG GAMMA", settings.negativeGamma);
  DrawSwitch(g, at.switches[at.kImprint], kImprint, "IMPRINT", settings.imprint);
  DrawSwitch(g, at.switches[at.kFilled], kFilled, "FILLED", settings.mode == 1);
  DrawSwitch(g, at.switches[at.kCustomKey], kCustomKey, settings.customKey ? "ON" : "BYPASS",
             settings.customKey);
  DrawCustomKey(g, at);
  DrawWaveform(g, at.waveform);
  for (int i = 0; i < at.kSliders; ++i) DrawSlider(g, at.sliders[size_t(i)], i);
  DrawButtons(g, at);
  g.DrawText({.size = 14,
              .colour = mWork.HasImage() || mWork.IsLoading() ? IColor::Opaque(170, 205, 225)
                                                              : IColor::Opaque(255, 125, 125),
              .align = Align::Left},
             mWork.status, at.status);
}

void ImageSampleOverlay::DrawHeader(IGraphics& g, const ImageSampleLayout& at) const {
  const ImageSampleSettings& settings = mWork.settings;
  const float width = at.title.Width();
  const float size = width < 160 ? 13 : width < 230 ? 17 : width < 300 ? 20 : 23;
  g.DrawText(Bold(size, kWhite, Align::Left),
             "OSC " + std::to_string(mWork.oscillator + 1) + ": Image to Sample", at.title);
  DrawInfoBox(g, at.resolution, "Res: " + std::to_string(settings.columns), kResolution);
  DrawInfoBox(g, at.duration, "Dur: " + iplug::FormatFixed(settings.durationSeconds, 0) + "s",
              kDuration);
  const char* mode = settings.mode == 1   ? "FILLED-SHAPE SPECTRUM"
                     : settings.customKey ? "MUSICAL EDGE SPECTRUM"
                                          : "FULL LOG EDGE SPECTRUM";
  if (mWork.IsPreview()) {
    mode = settings.mode == 1 ? "FAST FILLED-SHAPE PREVIEW" : "FAST EDGE PREVIEW";
  }
  const IRECT& base = at.imageBase;
  g.DrawText(Bold(16, kWhite, Align::Left), mode, {base.L, base.T - 18, base.R, base.T - 2});
}

void ImageSampleOverlay::DrawInfoBox(IGraphics& g, const IRECT& r, const std::string& text,
                                     Part part) const {
  const bool isHovered = mHovered == part;
  const IColor violet = IColor::Opaque(44, 42, 62), blue = IColor::Opaque(42, 48, 62);
  const IColor fill = part == kResolution ? violet : blue;
  g.FillRoundRect(isHovered ? Lighter(fill, 26) : fill, r, 4);
  g.DrawRoundRect(part == kResolution ? kBusyViolet : IColor::Opaque(0, 190, 235), r, 4,
                  isHovered ? 2 : 1);
  g.DrawText(Bold(mRECT.Width() < 430 ? 12 : 14), text, {r.L + 3, r.T, r.R - 11, r.B});
  const float y = r.CentreY();
  g.FillTriangle(IColor::Opaque(210, 215, 245), r.R - 11, y - 1.5f, r.R - 3, y - 1.5f, r.R - 7,
                 y + 2.5f);
}

void ImageSampleOverlay::DrawSpectrumImage(IGraphics& g, const ImageSampleLayout& at) {
  if (mImageVersion != mWork.energyVersion && !mWork.energy.empty()) {
    const auto* pixels = reinterpret_cast<const uint8_t*>(mWork.energy.data());
    const int columns = mWork.energyColumns, rows = mWork.energyRows;
    const PixelSize known = ImageSize(mImage);
    if (known.width != columns || known.height != rows) {
      DeleteImage(mImage);
      mImage = CreateImage(columns, rows, pixels, false);
    } else {
      UpdateImage(mImage, 0, 0, columns, rows, pixels, columns);
    }
    mImageVersion = mWork.energyVersion;
  }
  const IRECT& shown = at.crops ? at.image : at.picture;  // what of the frame holds the picture
  const ImageSampleSettings& settings = mWork.settings;
  g.PathClipRegion(at.image);
  if (!mWork.energy.empty()) {
    const IRECT& r = at.picture;
    g.FillWithImage(r, mImage, r.L, r.T, r.Width(), r.Height());
  }
  if (settings.customKey) {  // what its notes leave out
    const int top = HighestPictureNote(settings.sampleRate);
    const float band = at.image.Height() / float(top - kLowestPictureNote + 1);
    for (int note = kLowestPictureNote; note <= top; ++note) {
      if (settings.pitchClassMask >> (note % 12) & 1) continue;
      const float y = at.image.T + float(top - note) * band;
      FillMinus(g, {shown.L, y, shown.R, y + band}, shown, {170, 18, 10, 22});
    }
  }
  g.PathClipRegion();

  if (const float played = mWork.PlayPosition(); played >= 0) {
    const float x = shown.L + played * shown.Width();
    g.DrawLine({150, 0, 0, 0}, x + 1, shown.T, x + 1, shown.B, 3);
    g.DrawLine(kWhite, x, shown.T, x, shown.B, 1.5f);
    g.FillTriangle(kAccentColour, x - 5, shown.T, x + 5, shown.T, x, shown.T + 7);
  }
  if (mWork.IsBusy()) DrawBusyBar(g, {shown.L, shown.B + 2, shown.R, shown.B + 5});
  if (shown != at.imageBase) g.DrawRect({185, 145, 155, 180}, shown);
}

void ImageSampleOverlay::DrawBusyBar(IGraphics& g, const IRECT& r) const {
  g.FillRect({235, 20, 24, 34}, r);
  const IColor colour = mWork.IsReadingPicture() ? kBusyViolet : kBusyGreen;
  const float length = std::max(0.22f * r.Width(), 32.0f);
  for (const float phase : {mBusyPhase, std::fmod(mBusyPhase + 0.52f, 1.0f)}) {
    const float x = r.L - length + phase * (r.Width() + length);
    FillMinus(g, {x, r.T, x + length, r.B}, r, colour);
  }
}

void ImageSampleOverlay::DrawRangeAxis(IGraphics& g, const ImageSampleLayout& at) const {
  const IRECT &image = at.image, band = at.Band();
  FillMinus(g, {image.L, image.T, image.R, band.T}, image, {205, 8, 10, 16});
  FillMinus(g, {image.L, band.B, image.R, image.B}, image, {205, 8, 10, 16});
  const float x = image.L - 18;
  g.DrawLine({210, 82, 89, 108}, x, image.T, x, image.B, 3);
  g.DrawLine(kAccentColour, x, band.T, x, band.B, 4);
  DrawCutoffHandle(g, at, kHighHandle, band.T, HighLabel());
  DrawCutoffHandle(g, at, kLowHandle, band.B, LowLabel());
  if (!at.crops) return;
  DrawZoomBox(g, at);
  if (at.slideHandle.IsAbsent()) return;
  const IRECT& r = at.slideHandle;
  const bool isActive = mHovered == kSlide || mDragged == kSlide;
  const IColor colour = isActive ? kWhite : IColor{225, 80, 230, 255};
  g.FillRoundRect({isActive ? 230 : 190, 31, 37, 51}, r, 5);
  g.DrawRoundRect(colour, r, 5, isActive ? 2 : 1);
  const float middle = r.CentreX(), head = std::min(6.0f, r.Height() / 4);
  g.DrawLine(colour, middle, r.T + 4 + head, middle, r.B - 4 - head, 1.5f);
  g.FillTriangle(colour, middle, r.T + 4, middle - 4, r.T + 4 + head, middle + 4, r.T + 4 + head);
  g.FillTriangle(colour, middle, r.B - 4, middle - 4, r.B - 4 - head, middle + 4, r.B - 4 - head);
}

void ImageSampleOverlay::DrawCutoffHandle(IGraphics& g, const ImageSampleLayout& at, Part part,
                                          float y, const std::string& label) const {
  const bool isActive = mDragged == part || (mDragged == kBackground && mHovered == part);
  const IColor colour = isActive ? kWhite : kHandle;
  const IRECT& bar = at.rangeBar;
  const IRECT knob{bar.L + 1, y - 7, bar.R - 2, y + 7};
  g.FillRoundRect(kHandleGround, knob, 3);
  g.DrawRoundRect(colour, knob, 3, isActive ? 2 : 1);
  const float left = at.image.L;
  g.FillTriangle(colour, bar.R - 2, y, left + 3, y - 5, left + 3, y + 5);
  const float top = std::clamp(y - 9, at.image.T, std::max(at.image.B - 18, at.image.T));
  const IRECT text{left + 7, top, left + 64, top + 18};
  // Pictures can be white.
  const IText style = Bold(13, colour, Align::Left);
  const float right = text.L + g.MeasureText(style, label).width;
  g.FillRoundRect({170, 8, 10, 16}, {text.L - 3, text.T + 1, right + 3, text.B - 1}, 3);
  g.DrawText(style, label, text);
}

void ImageSampleOverlay::DrawZoomBox(IGraphics& g, const ImageSampleLayout& at) const {
  const IRECT& r = at.zoomBox;
  g.FillRoundRect({225, 24, 29, 41}, r, 5);
  if (mHovered == kZoomOut) g.FillRoundRect(IColor::Opaque(70, 78, 102), at.ZoomOut(), 5);
  if (mHovered == kZoomIn) g.FillRoundRect(IColor::Opaque(70, 78, 102), at.ZoomIn(), 5);
  g.DrawRoundRect({235, 80, 230, 255}, r, 5);
  for (const float x : {r.L + 27, r.R - 27}) {
    g.DrawLine({150, 115, 125, 150}, x, r.T + 3, x, r.B - 3);
  }
  g.DrawText(Bold(17), "-", at.ZoomOut());
  g.DrawText(Bold(17), "+", at.ZoomIn());
  g.DrawText(Bold(11), iplug::FormatFixed(at.zoom, 2) + "x", {r.L + 27, r.T, r.R - 27, r.B});
}

void ImageSampleOverlay::DrawSwitch(IGraphics& g, const IRECT& r, Part part, const char* label,
                                    bool on) const {
  struct Colours {
    IColor off, on, offOutline, onOutline;
  };
  const Colours colours =
      part == kFilled    ? Colours{{225, 34, 38, 48},
                                {235, 92, 48, 125},
                                {255, 150, 156, 172},
                                {255, 225, 135, 255}}
      : part == kImprint ? Colours{{255, 55, 59, 72},
                                   {255, 92, 48, 125},
                                   {255, 125, 132, 150},
                                   {255, 205, 115, 255}}
      : part == kNegative
          ? Colours{{225, 34, 38, 48},
                    {235, 24, 92, 108},
                    {255, 150, 156, 172},
                    {255, 70, 235, 215}}
          : Colours{
                {255, 55, 59, 72}, {255, 22, 104, 126}, {255, 125, 132, 150}, {255, 0, 220, 255}};
  const bool isHovered = mHovered == part;
  const IColor fill = on ? colours.on : colours.off;
  const float height = r.Height(), radius = height / 2;
  g.FillRoundRect(isHovered ? Lighter(fill, 40) : fill, r, radius);
  g.DrawRoundRect(on ? colours.onOutline : colours.offOutline, r, radius, isHovered ? 2 : 1);
  g.FillCircle(kWhite, on ? r.R - radius : r.L + radius, r.CentreY(), 0.34f * height);
  const IRECT text =
      on ? IRECT{r.L + 5, r.T, r.R - height + 1, r.B} : IRECT{r.L + height - 1, r.T, r.R - 5, r.B};
  IText style = Bold(part == kNegative ? 11 : 12);
  const float width = g.MeasureText(style, label).width;
  if (width > text.Width()) style.size *= text.Width() / width;
  g.DrawText(style, label, text);
}

void ImageSampleOverlay::DrawCustomKey(IGraphics& g, const ImageSampleLayout& at) const {
  static constexpr const char* kNames[12] = {"C",  "C#", "D",  "D#", "E",  "F",
                                             "F#", "G",  "G#", "A",  "A#", "B"};
  const IRECT& panel = at.keys;
  const ImageSampleSettings& settings = mWork.settings;
  const bool isShort = mRECT.Width() >= mRECT.Height() && panel.Width() < 520;
  g.DrawText(Bold(14, kWhite, Align::Left),
             isShort ? "CUSTOM KEY" : "CUSTOM KEY: Tap to cancel notes",
             {panel.L, panel.T - 25, at.switches[at.kCustomKey].L - 8, panel.T - 5});
  const auto drawKey = [&](int key) {
    const bool isBlack = at.IsBlackKey(key), isOn = settings.pitchClassMask >> key & 1;
    const bool isHovered = mHoveredKey == key;
    const IRECT r = at.Key(key);
    IColor fill = isBlack ? isOn ? IColor::Opaque(24, 27, 37) : IColor::Opaque(91, 48, 58)
                  : isOn ? IColor::Opaque(224, 229, 238)
                          : IColor::Opaque(69, 63, 72);
    if (isHovered) fill = Lighter(fill, isBlack ? 45 : 40);
    g.FillRect(fill, r);
    const IColor outline = isBlack     ? isHovered ? kWhite
                                         : isOn    ? IColor::Opaque(0, 190, 235)
                                                   : IColor::Opaque(170, 75, 90)
                               : isHovered ? kAccentColour
                                       : IColor::Opaque(38, 42, 52);
    g.DrawRect(outline, r, isHovered ? 2 : 1);
    if (!isOn) {
      const IRECT cross = r.Grow(-std::min(0.2f * r.Width(), 5.0f));
      g.DrawLine({230, 255, 90, 105}, cross.L, cross.T, cross.R, cross.B, 1.5f);
      g.DrawLine({230, 255, 90, 105}, cross.L, cross.B, cross.R, cross.T, 1.5f);
    } else if (!isBlack) {
      g.FillRect(IColor::Opaque(0, 190, 235), {r.L + 1, r.B - 3, r.R - 1, r.B});
    }
    const IColor letters = isBlack ? IColor::Opaque(225, 230, 240)
                           : isOn  ? IColor::Opaque(28, 31, 42)
                                   : IColor::Opaque(205, 190, 195);
    const float height = isBlack ? 13 : 19;
    g.DrawText(Bold(isBlack ? 10 : 13, letters), kNames[key], {r.L, r.B - height, r.R, r.B - 2});
  };
  for (int key = 0; key < 12; ++key) {
    if (!at.IsBlackKey(key)) drawKey(key);
  }
  for (int key = 0; key < 12; ++key) {
    if (at.IsBlackKey(key)) drawKey(key);
  }
  if (!settings.customKey) g.FillRect({160, 24, 27, 37}, panel);
}

void ImageSampleOverlay::DrawWaveform(IGraphics& g, const IRECT& r) const {
  const bool isWide = r.Width() >= 250, isGenerating = mWork.IsGenerating();
  const char* caption = isGenerating ? isWide ? "WAVEFORM — GENERATING" : "GENERATING"
                        : mWork.IsSoundStale() && isWide ? "WAVEFORM (generation pending)"
                                                         : "WAVEFORM";
  g.DrawText(Bold(14, kWhite, Align::Left), caption, {r.L, r.T - 17, r.R, r.T - 2});
  g.FillRect(IColor::Opaque(18, 22, 32), r);
  g.DrawRect({120, 140, 150, 180}, r);
  const std::vector<float>& samples = mWork.engine.Samples();
  const IRECT inner = r.Grow(-2);
  if (samples.empty() || inner.Width() <= 1 || inner.Height() <= 1) return;

  // The loudest sample of each stretch; of long sounds some are skipped.
  const int points = std::clamp(int(std::ceil(inner.Width())), 2, 2048);
  const size_t count = samples.size(), stride = (count + 65'535) / 65'536;
  std::vector<float> levels;
  float peak = 0;
  for (size_t i = 0; i < size_t(points); ++i) {
    const size_t from = i * count / size_t(points);
    const size_t to = std::max(from + 1, (i + 1) * count / size_t(points));
    float loudest = samples[to - 1];
    for (size_t at = from; at < to; at += stride) {
      if (std::abs(samples[at]) > std::abs(loudest)) loudest = samples[at];
    }
    levels.push_back(loudest);
    peak = std::max(peak, std::abs(loudest));
  }
  const float scale = isGenerating && peak > 1e-8f ? 1 / peak : 1;  // its level comes last
  g.PathClipRegion(inner);
  for (int i = 0; i < points; ++i) {
    const float x = inner.L + inner.Width() * float(i) / float(points - 1);
    const float y = std::clamp(inner.CentreY() - levels[size_t(i)] * scale * 0.47f * inner.Height(),
                               inner.T, inner.B);
    i == 0 ? g.PathMoveTo(x, y) : g.PathLineTo(x, y);
  }
  g.PathStroke(isGenerating ? kBusyGreen : IColor::Opaque(0, 210, 255), 1.5f);
  if (const float played = mWork.PlayPosition(); played >= 0) {
    const float x = inner.L + played * inner.Width();
    g.DrawLine(kWhite, x, inner.T, x, inner.B, 1.5f);
  }
  g.PathClipRegion();
}

void ImageSampleOverlay::DrawSlider(IGraphics& g, const IRECT& r, int slider) const {
  const ImageSampleSettings& settings = mWork.settings;
  const auto sign = [](float value) { return std::string(value < 0 ? "" : "+"); };
  const std::string labels[] = {"Exposure", "Contrast", "Hue",
                                settings.mode == 1 ? "Fill Strength" : "Normal Depth"};
  const std::string values[] = {
      sign(settings.exposureEv) + iplug::FormatFixed(settings.exposureEv, 2) + " EV",
      iplug::FormatFixed(settings.contrast, 2) + "x",
      sign(settings.hueShift) + iplug::FormatFixed(settings.hueShift, 0) + " deg",
      iplug::FormatFixed(settings.depth, 2) + "x"};
  IText style = Bold(16, kWhite, Align::Left);
  const float width = g.MeasureText(style, labels[slider]).width;
  if (width > r.Width()) style.size *= r.Width() / width;
  g.DrawText(style, labels[slider], {r.L, r.T, r.R, r.T + 18});
  g.DrawText(Bold(14, IColor::Opaque(190, 200, 220), Align::Left), values[slider],
             {r.L, r.T + 18, r.R, r.T + 34});
  const IRECT track{r.L, r.T + 42, r.R, r.T + 49};
  const float x = track.L + GetSliderValue(slider) * track.Width();
  g.FillRoundRect(IColor::Opaque(40, 45, 58), track, 3);
  if (x > track.L + 1)
    g.FillRoundRect(IColor::Opaque(0, 190, 235), {track.L, track.T, x, track.B}, 3);
  const bool isActive = mHovered == kSlider + slider || mDragged == kSlider + slider;
  g.FillCircle(isActive ? kWhite : IColor::Opaque(100, 230, 255), x, track.CentreY(),
               isActive ? 5 : 4);
}

void ImageSampleOverlay::DrawButtons(IGraphics& g, const ImageSampleLayout& at) const {
  struct Look {
    IColor fill, outline, icon;
  };
  const Look turn{IColor::Opaque(62, 38, 88), kBusyViolet, IColor::Opaque(220, 205, 255)};
  const Look looks[] = {
      turn,
      turn,
      turn,
      turn,
      {IColor::Opaque(28, 55, 105), IColor::Opaque(90, 155, 255), IColor::Opaque(195, 225, 255)},
      {IColor::Opaque(28, 85, 45), IColor::Opaque(90, 230, 115), IColor::Opaque(190, 245, 200)},
      {IColor::Opaque(70, 74, 84), IColor::Opaque(150, 155, 165), kWhite}};
  for (int i = 0; i < at.kBottomButtons; ++i) {
    const IRECT& r = at.buttons[size_t(i)];
    const Look& look = looks[i];
    const int part = kTurn + i;
    const bool isHovered = mHovered == part;
    const IColor icon = isHovered ? kWhite : look.icon;
    g.FillRoundRect(isHovered ? Lighter(look.fill, 38) : look.fill, r, 4);
    g.DrawRoundRect(look.outline, r, 4, isHovered ? 2 : 1);
    if (part < kTurn + 2) DrawTurn(g, r, part == kTurn + 1, icon);
    if (part == kTurn + 2 || part == kTurn + 3) DrawMirror(g, r, part == kTurn + 2, icon);
    if (part == kImport) DrawImportIcon(g, r, icon);
    if (part == kCancel) {
      IText style = Bold(18);
      const float width = g.MeasureText(style, "Cancel").width;
      if (width > r.Width() - 6) style.size *= (r.Width() - 6) / width;
      g.DrawText(style, "Cancel", r);
    }
    if (part != kPlay) continue;
    const float size = 0.23f * std::min(r.Width(), r.Height()), x = r.CentreX(), y = r.CentreY();
    if (mWork.IsPlaying() || mWork.IsGenerating()) {
      g.FillRect(icon, {x - size, y - size, x + size, y + size});
    } else {
      g.FillTriangle(icon, x - 0.75f * size, y - size, x - 0.75f * size, y + size, x + size, y);
    }
  }
}

}  // namespace zarvine
