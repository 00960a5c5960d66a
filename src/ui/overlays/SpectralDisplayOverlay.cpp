/*
 * Shows the plugin's output as a scrolling spectrum picture, with a header of three buttons, a
 * status bar and an optional settings pane. While it is visible, each idle tick hands the current
 * settings and sample rate to the live spectrum, and each IsDirty poll copies the finished columns
 * into a ring-shaped image and notes where the pointer is. Draw then paints from that image, the
 * pointer and the newest peak. Overlay and pane work on the same settings object, so a change in
 * the pane reaches the analysis at the next tick. Changes of mExpanded or mPaneOpen have to come
 * before Layout, because the area is computed from them.
 */
#include "ui/overlays/SpectralDisplayOverlay.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/os/Text.h"
#include "imagesample/SpectrumAxis.h"
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "spectrometer/FrequencyAxis.h"
#include "ui/kit/CompactIcons.h"
#include "ui/kit/EditorStyles.h"
#include "ui/overlays/VideoSampleOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// Header and status bar are taken off the top and bottom of the overlay; what remains between them
// is Body, which picture and pane share.
constexpr float kHeader = 42, kStatusBar = 34, kGap = 10, kMargin = 15;
constexpr float kSeeThrough = 0.945f;  // 95 % when it is rounded

std::string FrequencyText(float hz) {
  return hz >= 1000 ? FormatFixed(hz / 1000, 2) + " kHz" : FormatFixed(hz, 1) + " Hz";
}

// Counts semitones from A at 440 Hz, which is MIDI note 69, and rounds to the nearest: 880 Hz
// gives 12 * 1 + 69 = 81.
std::string NoteText(float hz) {
  return MidiNoteName(int(std::lround(12 * std::log2(hz / 440) + 69)));
}

}  // namespace

SpectralDisplayOverlay::SpectralDisplayOverlay(SpectrumRingBuffer& ring,
                                               SpectrometerSettings& settings)
    : Overlay(IRECT{}), mSettings(settings), mSpectrum(ring), mPane(settings) {
  // mSettings is a reference, so the corrected values go back into the caller's object, and the
  // pane sees them too.
  mSettings = WithinRanges(mSettings);
  mDblAsSingleClick = true;
  mMovesAlone = true;
}

SpectralDisplayOverlay::~SpectralDisplayOverlay() {
  // The image belongs to the overlay; -1 means that none was created yet.
  if (mImage >= 0) DeleteImage(mImage);
}

// From here on OnIdleTick is called through the editor's list, also while the overlay is hidden,
// which is why the tick checks for that.
void SpectralDisplayOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

// ---- What is shown, and where

IRECT SpectralDisplayOverlay::Area(const OverlayAreas& areas) const {
  const IRECT& panels = areas.panels;
  // At least one unit of height remains, however low the panels are.
  const float bottom = std::max(panels.B - kMargin, panels.T + 1);
  // The open pane needs the left half as well, so the overlay takes the full width for it even
  // when it isn't expanded.
  if (mExpanded || mPaneOpen) return {panels.L, panels.T, panels.R, bottom};
  return {panels.CentreX() + kGap, panels.T, panels.R - kMargin, bottom};
}

// The video synth has the same place.
void SpectralDisplayOverlay::CloseOthers() {
  if (auto* video = EditorOf(*this).Find<VideoSampleOverlay>()) video->Hide(true);
}

IRECT SpectralDisplayOverlay::Body() const {
  return {mRECT.L, mRECT.T + kHeader, mRECT.R, mRECT.B - kStatusBar};
}

IRECT SpectralDisplayOverlay::Picture() const {
  IRECT r = Body();
  // The overlay is as wide as the panels here, so its centre plus kGap is the same left edge that
  // Area gives while the pane is closed. When expanded, the picture keeps the whole body and the
  // pane lies over it.
  if (mPaneOpen && !mExpanded) r.L = r.CentreX() + kGap;
  return r;
}

IRECT SpectralDisplayOverlay::ReadoutRect() const {
  // 58 % of the width, up to 300: an overlay 400 wide gives 232, and from about 518 on it stays at
  // 300. DrawStatusBar picks its wording by this width.
  const float width = std::min(0.58f * mRECT.Width(), 300.0f), right = mRECT.R - 12;
  return {right - width, mRECT.B - kStatusBar, right, mRECT.B};
}

// Built anew at each call, so that lines and crosshair follow a change of sample rate or curve at
// once.
FrequencyAxis SpectralDisplayOverlay::Axis() const { return {SampleRate(), mSettings.logCurve}; }

IRECT SpectralDisplayOverlay::Place(Button button) const {
  // Indexed by Button, so the order must be that of the enum, and kNone must not come in. The
  // distances differ by 34: a button of 30 and a gap of 4.
  constexpr float kFromRight[] = {104, 70, 36}, kWidth = 30, kTop = 5, kHeight = 32;
  const float left = mRECT.R - kFromRight[button], top = mRECT.T + kTop;
  return {left, top, left + kWidth, top + kHeight};
}

SpectralDisplayOverlay::Button SpectralDisplayOverlay::ButtonAt(float x, float y) const {
  constexpr float kReach = 4;
  // They overlap: beside the open pane, closing comes first.
  for (const Button button : {mPaneOpen ? kClose : kExpand, mPaneOpen ? kSettings : kClose,
                              mPaneOpen ? kExpand : kSettings}) {
    // Each button reaches 4 further on all sides, but the gap is just 4 wide, so neighbours share
    // the whole gap and the first in the list gets it. The gap between expand and settings belongs
    // to expand while the pane is closed, and to settings while it is open.
    if (Place(button).Grow(kReach).Contains(x, y)) return button;
  }
  return kNone;
}

void SpectralDisplayOverlay::Hide(bool hide) {
  Overlay::Hide(hide);
  // The next showing begins without the pane.
  if (hide) mPaneOpen = false;
  // Settings and rate are handed over before Show, since the ticks did not do it while the overlay
  // was hidden.
  if (!hide) mSpectrum.Set(mSettings, SampleRate());
  mSpectrum.Show(!hide);
}

void SpectralDisplayOverlay::OpenPane(bool open) {
  // Set before Layout, because Area and Picture read it.
  mPaneOpen = open;
  // A slider or scroll bar that is still held is let go, so that later drags don't move it.
  mPane.Release();
  mPane.ScrollToTop();
  EditorOf(*this).Layout();
}

bool SpectralDisplayOverlay::TakeKey(const IKeyPress& key) {
  // Escape is used up just when there is a pane to close; otherwise the key is left to others.
  if (key.code != IKeyPress::kEscape || !mPaneOpen) return false;
  OpenPane(false);
  return true;
}

// ---- The sound

double SpectralDisplayOverlay::SampleRate() const {
  const double rate = PluginOf(*this).GetSampleRate();
  // A rate of 0, or one too low to be real, would leave the frequency axis without a usable range.
  return rate > 1000 ? rate : 48000;
}

void SpectralDisplayOverlay::OnIdleTick() {
  if (IsHidden()) return;
  // Also the way by which changes in the pane reach the analysis: the pointer handlers do no more
  // than alter mSettings.
  mSpectrum.Set(mSettings, SampleRate());  // the rate may be another one
  mSpectrum.Follow();
}

// Empties the queue of finished slices into the image. If the settings ask for another picture
// size, the image is made anew first, and the waterfall starts again from an empty one.
bool SpectralDisplayOverlay::TakeColumns() {
  const SpectrumPainter::Size size = SpectrumPainter::PictureSize(mSettings);
  if (size != mSize) {
    if (mImage >= 0) DeleteImage(mImage);
    // Four bytes a pixel, all zero, so that columns not yet filled are transparent.
    const std::vector<uint8_t> clear(size_t(size.width) * size_t(size.height) * 4);
    mImage = CreateImage(size.width, size.height, clear.data(), true);
    mSize = size;
    mNextColumn = 0;
  }
  bool any = false;
  for (SpectrumSlice slice; mSpectrum.Take(slice);) {
    // A slice is 1/512 of the picture's width, for example 2 columns at a width of 1024. Those
    // that were computed for another size don't fit and are dropped.
    if (slice.height != size.height || slice.width * 512 != size.width) continue;  // of before
    UpdateImage(mImage, mNextColumn, 0, slice.width, slice.height,
                reinterpret_cast<const uint8_t*>(slice.pixels.data()), slice.width);
    // The width is a whole multiple of the slice's, so a slice ends exactly at the edge before the
    // position wraps to 0, and none has to be split.
    mNextColumn = (mNextColumn + slice.width) % size.width;
    any = true;
  }
  return any;
}

// More than a question: it also takes in new columns and the pointer's place. The pointer is asked
// for here, so the crosshair also works where IgnoresMouseAt leaves the mouse to what lies below.
bool SpectralDisplayOverlay::IsDirty() {
  if (IsHidden()) return Overlay::IsDirty();
  Point pointer;
  GetUI()->PointerPosition(pointer.x, pointer.y);
  // The default Point, -1, -1, stands for no crosshair. A drag anywhere in the window hides it as
  // well.
  if (mPaneOpen || GetUI()->AnyCapture() || !Body().Contains(pointer.x, pointer.y)) pointer = {};
  const bool moved = std::exchange(mPointer, pointer) != pointer;
  // With || the base class would not be asked once columns came or the pointer moved; | evaluates
  // all three.
  return TakeColumns() | moved | Overlay::IsDirty();
}

// ---- Pointer

bool SpectralDisplayOverlay::IgnoresMouseAt(float x, float y) const {
  // An opacity shown as 94 % or less lets the mouse through. Header and status bar lie outside
  // Body and go on taking it, and the open pane keeps everything.
  return mSettings.opacity < kSeeThrough && !mPaneOpen && Body().Contains(x, y);
}

void SpectralDisplayOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  switch (ButtonAt(x, y)) {
    case kExpand:
      // Area depends on this, so a new layout has to follow.
      mExpanded = !mExpanded;
      return EditorOf(*this).Layout();
    case kSettings:
      return OpenPane(!mPaneOpen);
    case kClose:
      return EditorOf(*this).ShowOverlay(this, false);
    case kNone:
      break;
  }
  if (!mPaneOpen) return;
  // Asked before Press, for which DONE would be just another spot on the card.
  if (mPane.IsOnDone(x, y)) return OpenPane(false);
  // True means that an option was chosen, which is saved at once. A slider is saved when it is let
  // go, not at each step of the drag.
  if (mPane.Press(x, y)) PluginOf(*this).WriteSettingsFile();
  // OnMouseUp brings the cursor back; a cancelled touch ends there too.
  if (mPane.HoldsSlider()) GetUI()->HideMouseCursor();
  SetDirty(false);
}

void SpectralDisplayOverlay::OnMouseDrag(float, float y, float dX, float, const IMouseMod& mod) {
  // Any of the three modifier keys makes the drag fine. Without a held slider or scroll bar Drag
  // returns false and nothing is redrawn.
  if (mPane.Drag(y, dX, mod.S || mod.C || mod.A)) SetDirty(false);
}

void SpectralDisplayOverlay::OnMouseUp(float, float, const IMouseMod&) {
  GetUI()->HideMouseCursor(false);
  // Asks the pane to let go even if it is closed; then nothing is held and nothing is written.
  if (mPane.Release()) PluginOf(*this).WriteSettingsFile();
  SetDirty(false);
}

void SpectralDisplayOverlay::OnMouseWheel(float, float, const IMouseMod&, float d) {
  if (!mPaneOpen) return;
  mPane.Wheel(d);
  SetDirty(false);
}

void SpectralDisplayOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const Button button = ButtonAt(x, y);
  // Redraws when another button, or none, comes under the pointer, not at every movement.
  if (std::exchange(mHovered, button) != button) SetDirty(false);
  Overlay::OnMouseOver(x, y, mod);
}

void SpectralDisplayOverlay::OnMouseOut() {
  mHovered = kNone;
  Overlay::OnMouseOut();
}

std::string SpectralDisplayOverlay::HintTextAt(float x, float y) const {
  // Goes from the specific to the general: buttons, status bar, header, pane, and last the
  // waterfall. The buttons lie in the header, so they must come before its text.
  switch (ButtonAt(x, y)) {
    case kClose:
      return "Close Spectrometer: Hide the spectral analyzer.";
    case kSettings:
      return mPaneOpen ? "Spectrometer Settings: Close the analyzer configuration panel."
                       : "Spectrometer Settings: Choose the analysis window, speed, resolution, "
                         "frequency scale, noise floor, opacity and colors.";
    case kExpand:
      return mExpanded ? "Collapse Spectrometer: Return to the smaller analyzer view."
                       : "Expand Spectrometer: Use the full analyzer width.";
    case kNone:
      break;
  }
  const IRECT body = Body();
  if (y >= body.B) {
    return x >= ReadoutRect().L
               ? "Peak / Output: Shows the strongest spectral frequency and its level, plus the "
                 "master output peak in dBFS."
               : "Analyzer Status: Shows the current analysis window, FFT size, display resolution "
                 "and noise floor as space allows.";
  }
  if (y < body.T) {
    return "Spectrometer: A live frequency view of the instrument's master output.";
  }
  // Null where the pointer is beside the pane's card, and then the text of the waterfall serves.
  const char* pane = mPaneOpen ? mPane.HintAt(x, y) : nullptr;
  return pane ? pane
              : "Spectral Waterfall: Frequency increases from bottom to top, time runs "
                "horizontally, and color shows signal strength. Hover to inspect frequency and "
                "pitch.";
}

// ---- Drawing

void SpectralDisplayOverlay::Draw(IGraphics& g) {
  const IRECT picture = Picture();
  const IColor ground{int(std::lround(mSettings.opacity * 255)), 0, 0, 0};
  // Beside the open pane only the picture gets the ground, so the blocks remain visible around the
  // card. Header and status bar paint their own.
  g.FillRect(ground, mPaneOpen ? picture : mRECT);
  DrawPicture(g, picture);
  DrawFrequencyAxis(g, picture);
  if (mPointer != Point{}) DrawCrosshair(g, picture);
  // After picture and crosshair, because in the expanded view the card lies on top of the picture.
  if (mPaneOpen) mPane.Draw(g);
  DrawHeader(g);
  DrawStatusBar(g);
}

// The newest column ends at the right edge. The picture repeats, so it would shine through in the
// first pixel on the left, where it is blended with the oldest one.
void SpectralDisplayOverlay::DrawPicture(IGraphics& g, const IRECT& r) const {
  if (mImage < 0) return;
  // One pixel of the screen at the current scale.
  const float seam = 1 / g.DrawScale();
  // mNextColumn is where the oldest column is, and the image is shifted so that this point meets
  // the right edge. With 256 of 1024 columns and a width of 400, the image starts 100 before the
  // right edge: columns 0 to 255 fill that part, and the repetition to the left shows 256 to 1023,
  // oldest first.
  const float left = r.R - float(mNextColumn) / float(mSize.width) * r.Width();
  g.FillWithImage({r.L + seam, r.T, r.R, r.B}, mImage, left, r.T, r.Width(), r.Height());
}

void SpectralDisplayOverlay::DrawFrequencyAxis(IGraphics& g, const IRECT& r) const {
  constexpr struct {
    float hz;
    const char* label;
  } kLines[] = {{50, "50"},   {100, "100"}, {250, "250"},   {500, "500"},  {1000, "1k"},
                {2000, "2k"}, {5000, "5k"}, {10000, "10k"}, {20000, "20k"}};
  constexpr float kEdge = 4, kLabelSpace = 18;
  const IText text = Bold(18, {220, 190, 210, 240}, Align::Left);
  const FrequencyAxis axis = Axis();
  // Far enough below the picture that the first line inside it gets its label.
  float lastLabel = r.B + kLabelSpace;
  for (const auto& line : kLines) {
    const float y = r.B - r.Height() * axis.PositionOf(line.hz);
    // Leaves out lines at the very edge, and frequencies beyond what the axis shows.
    if (y < r.T + kEdge || y > r.B - kEdge) continue;
    g.DrawLine({50, 255, 255, 255}, r.L, y, r.R, y);
    // The line stays, just its label goes. Distance is measured from the last label drawn: with
    // lines at y 300, 290 and 280, the second has no label and the third has one again.
    if (lastLabel - y < kLabelSpace) continue;
    lastLabel = y;
    g.DrawText(text, line.label, {r.L + 8, y - 12, r.L + 75, y + 12});
  }
}

void SpectralDisplayOverlay::DrawCrosshair(IGraphics& g, const IRECT& r) const {
  const auto [x, y] = mPointer;
  g.DrawLine({120, 255, 255, 255}, r.L, y, r.R, y);
  g.DrawLine({120, 255, 255, 255}, x, r.T, x, r.B);
  // The bottom of the picture is 0 and the top 1, the reverse of PositionOf in the axis lines.
  const float hz = Axis().FrequencyAt(std::clamp((r.B - y) / r.Height(), 0.0f, 1.0f));
  constexpr float kWidth = 220, kHeight = 34, kCorner = 4;
  // Right of the pointer and above it, but pushed back at the edges: with a picture from 0 to 400
  // and x at 300, 312 becomes 176. In a picture too narrow for the box, the left edge wins.
  const float left = std::max(std::min(x + 12, r.R - kWidth - 4), r.L + 4);
  const float top = std::max(std::min(y - 38, r.B - 38), r.T + 4);
  const IRECT box{left, top, left + kWidth, top + kHeight};
  g.FillRoundRect({235, 22, 33, 62}, box, kCorner);
  g.DrawRoundRect(IColor::Opaque(0, 170, 255), box, kCorner, 1.5f);
  g.DrawText(Bold(18, IColor::Opaque(240, 250, 255)), FrequencyText(hz) + " (" + NoteText(hz) + ")",
             box);
}

void SpectralDisplayOverlay::DrawHeader(IGraphics& g) const {
  const IRECT bar{mRECT.L, mRECT.T, mRECT.R, mRECT.T + kHeader};
  g.FillRect(IColor::Opaque(15, 52, 96), bar);
  g.DrawLine(IColor::Opaque(83, 52, 131), bar.L, bar.B, bar.R, bar.B);
  // Ends 8 before the expand button, which begins 104 from the right, and doesn't become negative
  // in a narrow overlay.
  const IRECT title{bar.L + 12, bar.T, std::max(bar.R - 112, bar.L + 12), bar.B};
  const bool brief = title.Width() < 130;
  if (title.Width() >= 50) {
    g.DrawText(Bold(brief ? 16 : 18, kWhite, Align::Left), brief ? "SPECTRUM" : "SPECTROMETER",
               title);
  }
  for (const Button button : {kExpand, kSettings, kClose}) DrawButton(g, button);
}

void SpectralDisplayOverlay::DrawButton(IGraphics& g, Button button) const {
  struct Colours {
    IColor fill, outline, icon;
  };
  static const Colours kIdle{IColor::Opaque(22, 33, 62), IColor::Opaque(100, 120, 160),
                             IColor::Opaque(180, 200, 225)};
  static const Colours kLit{IColor::Opaque(50, 65, 95), kWhite, kWhite};
  static const Colours kIsExpanded{IColor::Opaque(35, 75, 90), IColor::Opaque(0, 255, 200),
                                   IColor::Opaque(0, 255, 200)};
  static const Colours kIsOpen{IColor::Opaque(83, 52, 131), IColor::Opaque(233, 69, 96), kWhite};
  static const Colours kCloseIdle{IColor::Opaque(55, 30, 42), IColor::Opaque(140, 70, 85),
                                  IColor::Opaque(230, 190, 200)};
  static const Colours kCloseLit{IColor::Opaque(233, 69, 96), IColor::Opaque(255, 120, 140),
                                 kWhite};
  const bool hovered = mHovered == button;
  // Being expanded or open counts for more than hovering, so those buttons keep their colour under
  // the pointer. Close has a pair of its own.
  const Colours& colours = button == kClose                   ? hovered ? kCloseLit : kCloseIdle
                           : button == kExpand && mExpanded   ? kIsExpanded
                           : button == kSettings && mPaneOpen ? kIsOpen
                           : hovered                          ? kLit
                                                              : kIdle;
  constexpr float kCorner = 4;
  const IRECT r = Place(button);
  const float x = r.CentreX(), y = r.CentreY();
  g.FillRoundRect(colours.fill, r, kCorner);
  g.DrawRoundRect(colours.outline, r, kCorner);
  if (button == kSettings) {
    return DrawGearIcon(g, {x - 10, y - 10, x + 10, y + 10}, colours.icon);
  }
  if (button == kClose) {
    constexpr float kArm = 4.5f, kWidth = 1.8f;
    g.DrawLine(colours.icon, x - kArm, y - kArm, x + kArm, y + kArm, kWidth);
    return g.DrawLine(colours.icon, x - kArm, y + kArm, x + kArm, y - kArm, kWidth);
  }
  // Four corners, which point outwards or, when it is expanded, inwards.
  const float corner = mExpanded ? 3 : 6, end = mExpanded ? 6 : 2;
  // Each pass adds one separate angle to the path, and one stroke after the loops draws all four.
  // Collapsed, the bend is 6 from the centre with arms back to 2; expanded, it is at 3 with arms
  // out to 6.
  for (const float dX : {-1.0f, 1.0f}) {
    for (const float dY : {-1.0f, 1.0f}) {
      g.PathMoveTo(x + dX * corner, y + dY * end);
      g.PathLineTo(x + dX * corner, y + dY * corner);
      g.PathLineTo(x + dX * end, y + dY * corner);
    }
  }
  g.PathStroke(colours.icon, 1.4f);
}

// Less of it is said when it is narrow.
void SpectralDisplayOverlay::DrawStatusBar(IGraphics& g) const {
  const IRECT bar{mRECT.L, mRECT.B - kStatusBar, mRECT.R, mRECT.B};
  g.FillRect(IColor::Opaque(26, 26, 46), bar);
  g.DrawLine(IColor::Opaque(45, 50, 75), bar.L, bar.T, bar.R, bar.T);

  const IRECT readout = ReadoutRect();
  const float width = readout.Width();
  const auto& [peak, output] = mSpectrum.Newest();
  const std::string frequency = FrequencyText(peak.hz), level = FormatFixed(peak.dB, 1);
  const std::string out = FormatFixed(output, 1);
  std::string text;
  // So quiet a peak has no meaningful frequency, so dashes stand for it.
  if (peak.dB <= -100) {
    text = width >= 130 ? "Peak: -- Hz (-- dB)" : "-- Hz";
  } else if (width >= 235) {
    text = "Peak: " + frequency + " " + level + " dB | Out: " + out + " dBFS";
  } else if (width >= 155) {
    text = frequency + " " + level + " | Out " + out;
  } else {
    text = frequency + " | " + out;
  }
  g.DrawText(Bold(15, IColor::Opaque(0, 255, 136), Align::Right), text, readout);

  // What the readout leaves over, less a gap of 10. The max keeps the width from going below 0.
  const IRECT status{bar.L + 12, bar.T, std::max(readout.L - 10, bar.L + 12), bar.B};
  const float room = status.Width();
  if (room < 50) return;
  const SpectrometerSettings& s = mSettings;
  const char* speed = s.fps == 15 ? "Slow" : s.fps == 30 ? "Med" : s.fps == 120 ? "Fast" : "Normal";
  // Built from the middle outwards, as the room allows: speed and then window go in front,
  // resolution and gate behind. From 440 on it reads window, speed, FFT, resolution with height,
  // gate; at 250 it is window, FFT, gate.
  text = "FFT: " + std::to_string(s.fftSize);
  if (room >= 440) text = "Speed: " + std::string(speed) + " | " + text;
  // The window goes in front after the speed did, so it comes first in the finished text.
  if (room >= 110) text = GetWindowShortName(s.window) + (" | " + text);
  if (room >= 300) text += " | Res: " + std::to_string(mSize.width);
  if (room >= 440) text += "x" + std::to_string(mSize.height);
  if (room >= 200) text += " | Gate: " + FormatFixed(s.gating, 0) + " dB";
  g.DrawText({.size = 15, .colour = IColor::Opaque(170, 185, 210), .align = Align::Left}, text,
             status);
}

}  // namespace zarvine
