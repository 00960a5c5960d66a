/*
 * Turns presses, drags, wheel, pinches and menu choices into changes of mWork's settings, and
 * drives the processing that follows from them. Input is matched against a newly computed layout,
 * so hit areas follow the window and the settings. A press records the part and its starting
 * value, which later drags measure from until the release or Hide clears the part. Changes either
 * restart the preview or just invalidate the generated audio, and Work() runs the steps in an
 * animation until none is left. Where the range, zoom or key mode changes, the clamped zoom and
 * crop must be written back before the audio is invalidated.
 */
#include "ui/overlays/ImageSampleOverlay.h"

#include <algorithm>
#include <cmath>

#include "framework/os/Text.h"
#include "imagesample/SpectrumAxis.h"
#include "plugin/Zarvine.h"
#include "ui/overlays/OverlayFrame.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr const char* kPending = "Changes pending — Play or Import to generate audio.";
constexpr const char* kPreview = "Spectrum preview — Play or Import to generate audio.";

struct GridSize {
  int columns, rows;
  const char* label;
};
// The menu is filled in this order and the chosen index reads the same row again, so a new size
// needs no more than a row here. The numbers in a label must be kept equal to its columns and
// rows.
constexpr GridSize kGridSizes[] = {
    {96, 48, "96 x 48 (Low)"},         {192, 96, "192 x 96 (Normal)"},
    {384, 192, "384 x 192 (High)"},    {512, 256, "512 x 256"},
    {768, 384, "768 x 384"},           {1024, 512, "1024 x 512"},
    {2048, 1024, "2048 x 1024 (Max)"},
};

struct Duration {
  float seconds;
  const char* label;
};
// Indexed by the menu's choice, like the grid sizes.
constexpr Duration kDurations[] = {
    {1, "1 second"}, {2, "2 seconds"}, {4, "4 seconds"}, {8, "8 seconds"}, {16, "16 seconds"}};

// The pointer to member lets reading and writing a slider share one table instead of a switch
// each.
struct SliderRange {
  float ImageSampleSettings::*setting;
  float least, most;
};
// Row i belongs to the part kSlider + i and to the i-th slider rectangle of the layout, so the
// order must match both.
constexpr SliderRange kSliderRanges[] = {{&ImageSampleSettings::exposureEv, -4, 4},
                                         {&ImageSampleSettings::contrast, 0.125f, 6},
                                         {&ImageSampleSettings::hueShift, -180, 180},
                                         {&ImageSampleSettings::depth, 0.125f, 16}};

// Gives 440 as "440 Hz", 2500 as "2.5 kHz" and 12000 as "12 kHz"; the decimal is dropped from 10
// kHz on.
std::string FrequencyLabel(double hz) {
  if (hz < 1000) return iplug::FormatFixed(hz, 0) + " Hz";
  return iplug::FormatFixed(hz / 1000, hz < 10'000 ? 1 : 0) + " kHz";
}

// One of the three is enough, and OnMouseDrag then needs three times the way for the same change.
bool IsFine(const IMouseMod& mod) { return mod.S || mod.C || mod.A; }

}  // namespace

// The overlay owns mImage and has to release it itself.
ImageSampleOverlay::~ImageSampleOverlay() { DeleteImage(mImage); }

void ImageSampleOverlay::OpenForOscillator(int oscillator, const std::string& picture,
                                           const ImageSampleSettings* stored) {
  mWork.Open(PluginOf(*this), oscillator, picture, stored);
  // Has to follow Open, since the limits of zoom and crop depend on the new picture and its
  // settings.
  ClampZoomAndCrop();
  Work();
}

// A sound that was loaded may have another sample in this oscillator.
void ImageSampleOverlay::OnSoundLoaded() {
  if (!IsHidden()) EditorOf(*this).ShowOverlay(this, false);
}

void ImageSampleOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

void ImageSampleOverlay::OnIdleTick() {
  // The exchange reads and clears the bits in one step, so one set meanwhile by another thread
  // isn't lost. It runs while the overlay is hidden too, or an old bit would close it right after
  // the next opening.
  const uint32_t cleared = PluginOf(*this).requests.clearedOscillators.exchange(0);
  // One bit for each oscillator: 0b100 closes the overlay if it is working on oscillator 2.
  if (!IsHidden() && cleared >> mWork.oscillator & 1) EditorOf(*this).ShowOverlay(this, false);
}

void ImageSampleOverlay::CloseOthers() { MakeRoomFor(*this); }

void ImageSampleOverlay::Hide(bool hide) {
  // Cleans up just on the way from shown to hidden. A drag or pinch left standing would go on at
  // the next opening with old starting values.
  if (hide && !IsHidden()) {
    mWork.Stop();
    OnEndAnimation();
    mDragged = kBackground;
    mIsPinching = false;
    OnMouseOut();
  }
  Overlay::Hide(hide);
}

void ImageSampleOverlay::Work() {
  SetDirty(false);
  // The callback ends the animation itself once ProcessStep returns false and pays no heed to the
  // 1000 given as the duration.
  StartAnimation(
      [this](IControl*) {
        const bool goesOn = mWork.ProcessStep();
        // Runs round from 0 to 1 in about 45 ticks.
        mBusyPhase = std::fmod(mBusyPhase + 0.022f, 1.0f);
        SetDirty(false);
        if (goesOn) return;
        OnEndAnimation();
        if (mWork.IsImported()) EditorOf(*this).ShowOverlay(this, false);
      },
      1000);
}

// ---- What lies where

auto ImageSampleOverlay::PartAt(float x, float y) const -> Part {
  // The order of the tests settles overlaps. The range handles come first, with a strip wider than
  // the bar itself; the switches and the zoom box lie on the image and so must come before it.
  const ImageSampleLayout at = Layout();
  const IRECT& image = at.image;
  if (x >= image.L - 38 && x < image.L + 10 && y >= image.T - 14 && y < image.B + 14) {
    // The nearer handle takes the press. With high at y 50 and low at y 150, a press at 90 takes
    // the high one; halfway between, the low one wins.
    return std::abs(y - at.YOf(at.high)) < std::abs(y - at.YOf(at.low)) ? kHighHandle : kLowHandle;
  }
  if (at.resolution.Contains(x, y)) return kResolution;
  if (at.duration.Contains(x, y)) return kDuration;
  for (int i = 0; i < at.kSwitches; ++i) {
    // Relies on the parts from kFilled on having the same order as the layout's Switch. The casts
    // for sliders and buttons below need the same agreement.
    if (at.switches[size_t(i)].Contains(x, y)) return Part(kFilled + i);
  }
  if (at.keys.Contains(x, y)) return kKeys;
  for (int i = 0; i < at.kSliders; ++i) {
    if (at.sliders[size_t(i)].Contains(x, y)) return Part(kSlider + i);
  }
  for (int i = 0; i < at.kBottomButtons; ++i) {
    if (at.buttons[size_t(i)].Contains(x, y)) return Part(kTurn + i);
  }
  if (at.waveform.Contains(x, y)) return kWaveform;
  if (at.crops && at.zoomBox.Contains(x, y)) {
    return at.ZoomOut().Contains(x, y) ? kZoomOut : at.ZoomIn().Contains(x, y) ? kZoomIn : kZoomBox;
  }
  // If the picture has no room to move, the band counts as plain spectrum and a press there starts
  // no drag.
  if (at.Slides() && at.Band().Contains(x, y)) return kSlide;
  return at.imageBase.Contains(x, y) ? kSpectrum : kBackground;
}

int ImageSampleOverlay::HitKey(float x, float y) const {
  const ImageSampleLayout at = Layout();
  // Black keys overlap the white ones, whose rectangles reach the full height, so they must be
  // tried first.
  for (const bool isBlack : {true, false}) {
    for (int key = 0; key < 12; ++key) {
      if (at.IsBlackKey(key) == isBlack && at.Key(key).Contains(x, y)) return key;
    }
  }
  return -1;
}

std::string ImageSampleOverlay::LowLabel() const {
  const ImageSampleSettings& settings = mWork.settings;
  // The lower bound of 20 applies to the label; the stored cutoff isn't changed. HighLabel caps
  // its value in the same way at the highest frequency for the sample rate.
  return settings.customKey ? MidiNoteName(settings.lowNote)
                            : FrequencyLabel(std::max(double(settings.lowCutHz), 20.0));
}

std::string ImageSampleOverlay::HighLabel() const {
  const ImageSampleSettings& settings = mWork.settings;
  return settings.customKey ? MidiNoteName(settings.highNote)
                            : FrequencyLabel(std::min(double(settings.highCutHz),
                                                      HighestPictureHz(settings.sampleRate)));
}

// ---- Pointer

void ImageSampleOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const Part hovered = PartAt(x, y);
  const int key = hovered == kKeys ? HitKey(x, y) : -1;
  // Must come before the assignments below, as it compares with the old values to redraw on a
  // change alone.
  if (hovered != mHovered || key != mHoveredKey) SetDirty(false);
  mHovered = hovered;
  mHoveredKey = key;
  IControl::OnMouseOver(x, y, mod);
}

void ImageSampleOverlay::OnMouseOut() {
  mHovered = kBackground;
  mHoveredKey = -1;
  IControl::OnMouseOut();
}

// Handles, sliders and the picture start a drag; the rest acts at once. mStartValue is an axis
// position for a handle, 0 to 1 for a slider and a crop offset for the picture.
void ImageSampleOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  OnMouseOver(x, y, mod);
  const Part part = PartAt(x, y);
  const ImageSampleLayout at = Layout();
  mDragged = part;
  mStartX = x;
  mStartY = y;
  mIsFine = IsFine(mod);
  mHasMoved = false;
  if (part == kHighHandle || part == kLowHandle) {
    mStartValue = part == kHighHandle ? at.high : at.low;
  } else if (part >= kSlider && part < kSlider + 4) {
    mStartValue = GetSliderValue(part - kSlider);
  } else if (part == kSlide) {
    mStartValue = at.crop;
    mWork.status = "Drag the image up or down inside the selected spectrum range.";
  } else {
    // Keeps OnMouseDrag from treating a press on a button or key as a drag.
    mDragged = kBackground;
    if (part == kKeys) {
      // Pressing a key switches the note filter on as well, so that the toggled note counts.
      mWork.settings.customKey = true;
      // The exclusive or flips one bit. HitKey's -1 becomes key 0, since a negative shift is
      // undefined.
      mWork.settings.pitchClassMask ^= uint16_t(1 << std::max(HitKey(x, y), 0));
      // The range may now be read from notes instead of frequencies, which changes the limits of
      // zoom and crop.
      FollowRange();
    } else {
      Press(part);
    }
  }
  SetDirty(false);
}

// Cases that break go on to Work(); those that return skip it. The mode and the negative switch
// restart the preview, while imprint just invalidates the audio.
void ImageSampleOverlay::Press(Part part) {
  ImageSampleSettings& settings = mWork.settings;
  switch (part) {
    case kResolution:
    case kDuration:
      return ShowMenu(part);
    case kFilled:
      settings.mode = settings.mode == 1 ? 0 : 1;
      mWork.RestartPreview(settings.mode == 1
                               ? "Filled-shape mode — foreground areas become spectrum energy."
                               : "Edge mode — image outlines become spectrum energy.");
      break;
    case kImprint:
      settings.imprint = !settings.imprint;
      mWork.InvalidateGeneratedAudio(
          settings.imprint ? "Imprint on — full image fitted inside the spectrum range."
                           : "Imprint off — spectrum range crops the image.");
      break;
    case kNegative:
      settings.negativeGamma = !settings.negativeGamma;
      mWork.RestartPreview(settings.negativeGamma
                               ? "Negative gamma on — spectrum energy is inverted."
                               : "Negative gamma off — spectrum energy is normal.");
      break;
    case kCustomKey:
      settings.customKey = !settings.customKey;
      FollowRange();
      break;
    case kZoomOut:
    case kZoomIn: {
      // The factors are reciprocal, so zooming in and out again returns to the same zoom unless a
      // limit was reached.
      const float factor = part == kZoomIn ? 1.25f : 1 / 1.25f;
      ZoomImageAt(settings.imageZoom * factor, Layout().Band().CentreY());
      break;
    }
    case kPlay:
      mWork.TogglePlay();
      break;
    case kImport:
      mWork.ImportIntoOscillator();
      break;
    case kCancel:
      return EditorOf(*this).ShowOverlay(this, false);
    default:
      // Just the four parts from kTurn on are turns, and their order must match the engine's Turn
      // values.
      if (part < kTurn || part >= kTurn + 4) return;
      mWork.Transform(ImageToSampleEngine::Turn(part - kTurn));
  }
  Work();
}

void ImageSampleOverlay::OnMouseDrag(float x, float y, float, float, const IMouseMod& mod) {
  if (mDragged == kBackground) return;
  const ImageSampleLayout at = Layout();
  const bool isHandle = mDragged == kHighHandle || mDragged == kLowHandle;
  if (mDragged == kSlide) return SlideImage(y);
  // Starts afresh when the pace changes, or the value would jump: 90 pixels of a 360 way are 0.25,
  // but of a 1080 way 0.083.
  if (IsFine(mod) != mIsFine) {  // goes on from here, at another pace
    mIsFine = IsFine(mod);
    mStartX = x;
    mStartY = y;
    mStartValue = !isHandle                 ? GetSliderValue(mDragged - kSlider)
                  : mDragged == kHighHandle ? at.high
                                            : at.low;
  }
  const float pace = mIsFine ? 3 : 1;
  if (isHandle) {
    // The way is how many pixels cover the whole range. An image 200 high needs 500, or 1500 when
    // fine, so the handle moves more slowly than the pointer.
    const float way = std::max(at.image.Height() * 2.5f, 360.0f) * pace;
    return DragCutoffHandle(std::clamp((mStartY - y) / way + mStartValue, 0.0f, 1.0f));
  }
  // Sliders 100 wide need 550 pixels for their whole range. SetSliderValue clamps what goes beyond
  // it.
  const float way = std::max(at.sliders[0].Width() * 5.5f, 440.0f) * pace;
  SetSliderValue(mDragged - kSlider, (x - mStartX) / way + mStartValue);
}

void ImageSampleOverlay::OnMouseUp(float, float, const IMouseMod&) {
  const bool isSlider = mDragged >= kSlider && mDragged < kSlider + 4;
  mDragged = kBackground;
  // Replaces the processing message, but a click that changed nothing leaves the status alone.
  if (isSlider && mHasMoved) mWork.status = kPreview;
  SetDirty(false);
}

void ImageSampleOverlay::OnMouseWheel(float x, float y, const IMouseMod&, float notches) {
  const ImageSampleLayout at = Layout();
  if (!at.crops || !at.image.Contains(x, y)) return;
  // Equal notches up and down cancel out. One event changes the zoom by at most 1.15^4, about 1.75
  // times.
  ZoomImageAt(mWork.settings.imageZoom * std::pow(1.15f, std::clamp(notches, -4.0f, 4.0f)), y);
}

// A pinch enlarges what lies between the fingers. A jump means that other fingers have taken over.
bool ImageSampleOverlay::OnGesture(const IGestureInfo& info) {
  const ImageSampleLayout at = Layout();
  if (info.type != IGestureInfo::Type::Pinch || !at.crops) return false;
  if (info.state == IGestureInfo::State::Ended || info.state == IGestureInfo::State::Cancelled) {
    mIsPinching = false;
    return true;
  }
  if (!mIsPinching) {
    if (!at.image.Contains(info.x, info.y)) return false;
    // Ends a drag that the first finger may have begun, so the picture isn't slid and zoomed at
    // once.
    mDragged = kBackground;
    mIsPinching = true;
    // The scale is applied to this starting zoom at each step; multiplying the current zoom would
    // count earlier steps again.
    mPinchZoom = at.zoom;
    mPinchY = info.y;
  }
  // Compared with the previous event, as mPinchY moves along. After a jump, the next event inside
  // the image begins a new pinch.
  if (std::abs(info.y - mPinchY) > 80) {
    mIsPinching = false;
    return true;
  }
  mPinchY = info.y;
  if (info.state == IGestureInfo::State::InProgress) {
    ZoomImageAt(mPinchZoom * (info.scale > 0.001f ? info.scale : 1), info.y);
  }
  return true;
}

// ---- Menus

void ImageSampleOverlay::ShowMenu(Part part) {
  const ImageSampleSettings& settings = mWork.settings;
  const auto add = [&](const char* label, bool isChosen) {
    mMenu.AddItem(label, -1, IPopupMenu::CheckedIf(isChosen));
  };
  mMenu.Clear();
  // The choice arrives later in OnPopupMenuSelection, which needs this to know which table the
  // index belongs to.
  mMenuPart = part;
  if (part == kResolution) {
    for (const GridSize& size : kGridSizes) {
      add(size.label, size.columns == settings.columns && size.rows == settings.rows);
    }
  } else {
    for (const Duration& duration : kDurations) {
      add(duration.label, std::abs(duration.seconds - settings.durationSeconds) < 0.01f);
    }
  }
  const ImageSampleLayout at = Layout();
  GetUI()->CreatePopupMenu(this, mMenu, part == kResolution ? at.resolution : at.duration);
}

void ImageSampleOverlay::OnPopupMenuSelection(IPopupMenu* menu) {
  // No menu or a negative index means that nothing was chosen, and the settings stay.
  const int chosen = menu ? menu->ChosenIndex() : -1;
  if (chosen < 0) return;
  ImageSampleSettings& settings = mWork.settings;
  if (mMenuPart == kResolution) {
    const GridSize& size = kGridSizes[chosen];
    // Choosing the current size again returns early, so the generated audio isn't thrown away for
    // nothing.
    if (size.columns == settings.columns && size.rows == settings.rows) return;
    settings.columns = size.columns;
    settings.rows = size.rows;
    mWork.RestartPreview("Resolution " + std::to_string(size.columns) + " x " +
                         std::to_string(size.rows) + " pending — Play or Import to generate.");
  } else {
    const float seconds = kDurations[chosen].seconds;
    if (std::abs(seconds - settings.durationSeconds) < 0.01f) return;
    settings.durationSeconds = seconds;
    // The length affects just the audio here, whereas a new resolution restarts the preview too.
    mWork.InvalidateGeneratedAudio("Duration: " + iplug::FormatFixed(seconds, 0) +
                                   " s — Play or Import to generate.");
  }
  Work();
}

// ---- What the user changes

float ImageSampleOverlay::GetSliderValue(int slider) const {
  // The inverse of SetSliderValue: an exposure of 0 in -4 to 4 gives 0.5, a hue of 90 in -180 to
  // 180 gives 0.75.
  const auto [setting, least, most] = kSliderRanges[slider];
  return std::clamp((mWork.settings.*setting - least) / (most - least), 0.0f, 1.0f);
}

void ImageSampleOverlay::SetSliderValue(int slider, float value) {
  value = std::clamp(value, 0.0f, 1.0f);
  // Without this, tiny or clamped movements would restart the preview at each drag event.
  if (!mWork.HasImage() || std::abs(value - GetSliderValue(slider)) < 0.00001f) return;
  const auto [setting, least, most] = kSliderRanges[slider];
  mWork.settings.*setting = least + (most - least) * value;
  mHasMoved = true;
  mWork.RestartPreview("Processing realtime spectrum without blocking the UI...");
  Work();
}

void ImageSampleOverlay::ClampZoomAndCrop() {
  // The layout has already clamped both values to the current range, so storing them brings the
  // settings in line with what is shown.
  const ImageSampleLayout at = Layout();
  mWork.settings.imageZoom = at.zoom;
  mWork.settings.cropOffset = at.crop;
}

void ImageSampleOverlay::FollowRange() {
  ClampZoomAndCrop();
  mWork.InvalidateGeneratedAudio(kPending);
  SetDirty(false);
}

void ImageSampleOverlay::DragCutoffHandle(float position) {
  ImageSampleSettings& settings = mWork.settings;
  const ImageSampleSettings before = settings;
  const bool isHigh = mDragged == kHighHandle;
  if (settings.customKey) {
    const int top = HighestPictureNote(settings.sampleRate);
    const int note =
        kLowestPictureNote + int(std::lround(float(top - kLowestPictureNote) * position));
    if (isHigh) {
      // Keeps the high note at least one above the low one; the upper limit is applied last and
      // wins.
      settings.highNote = std::min(std::max(note, settings.lowNote + 1), top);
    } else {
      settings.lowNote = std::max(std::min(note, settings.highNote - 1), kLowestPictureNote);
    }
  } else {
    const double top = HighestPictureHz(settings.sampleRate);
    // Equal ways are equal ratios: if the top is 1024 times the lowest frequency, position 0.5
    // gives 32 times the lowest.
    const double hz = kLowestPictureHz * std::pow(top / kLowestPictureHz, position);
    if (isHigh) {
      // The cutoffs stay a factor of kSemitone apart, the counterpart of the one note above.
      settings.highCutHz = float(std::min(std::max(hz, settings.lowCutHz * kSemitone), top));
    } else {
      settings.lowCutHz =
          float(std::max(std::min(hz, settings.highCutHz / kSemitone), kLowestPictureHz));
    }
  }
  // Several pointer positions round to one note, and at a limit nothing moves; the audio then
  // stays valid.
  if (settings == before) return;
  FollowRange();
  // Set after FollowRange, which passes on a pending text of its own.
  mWork.status = "Spectrum range: " + LowLabel() + " to " + HighLabel() +
                 " — Play or Import to generate audio.";
}

void ImageSampleOverlay::SlideImage(float y) {
  const ImageSampleLayout at = Layout();
  // One unit of crop is the picture's full height, so it follows the pointer: with zoom 2 and an
  // image 200 high, 40 pixels down change the crop by -0.1. The minimums avoid dividing by zero.
  const float way = std::max(at.zoom, 0.0001f) * std::max(at.image.Height(), 1.0f);
  const float crop = std::clamp(mStartValue - (y - mStartY) / way, at.leastCrop, at.mostCrop);
  if (std::abs(crop - mWork.settings.cropOffset) < 0.000001f) return;
  mWork.settings.cropOffset = crop;
  // 0 is where the picture's top edge meets the top of the range, 1 where the bottom edges meet.
  const float place = (crop - at.leastCrop) / std::max(at.mostCrop - at.leastCrop, 0.000001f);
  mWork.InvalidateGeneratedAudio("Image crop position: " + iplug::FormatFixed(100 * place, 0) +
                                 "% from top — Play or Import to generate.");
  SetDirty(false);
}

// What lies under `y` stays there.
void ImageSampleOverlay::ZoomImageAt(float zoom, float y) {
  const ImageSampleLayout at = Layout();
  if (!at.crops) return;
  // A zoom that isn't finite falls back to the current one, so the comparison below normally ends
  // the call.
  zoom = ClampImageZoom(std::isfinite(zoom) ? zoom : at.zoom, at.low, at.high);
  if (std::abs(zoom - at.zoom) < 0.00001f) return;
  // The place is measured from the image's centre, from -0.5 at the top to 0.5 at the bottom.
  const float place =
      std::clamp((y - at.image.T) / std::max(at.image.Height(), 1.0f), 0.0f, 1.0f) - 0.5f;
  mWork.settings.imageZoom = zoom;
  // The picture point at a place is crop + place / zoom, which must stay equal. At place 0.25,
  // going from zoom 1 to 2 with crop 0 gives 0.125, and both sides are 0.25.
  mWork.settings.cropOffset = at.crop + place / at.zoom - place / zoom;
  // Clamps the new crop, so near the picture's edge the point under the pointer may still shift.
  FollowRange();
  mWork.status = "Image zoom: " + iplug::FormatFixed(zoom, 2) + "x — Play or Import to generate.";
}

}  // namespace zarvine
