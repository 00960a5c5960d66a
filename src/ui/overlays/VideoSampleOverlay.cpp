#include "ui/overlays/VideoSampleOverlay.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <utility>

#include "engine/ZarvineDSP.h"
#include "framework/core/Clock.h"
#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "media/SamplePosition.h"
#include "media/TileGrid.h"
#include "plugin/Capture.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"
#include "ui/overlays/SpectralDisplayOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kHeader = 38, kFooter = 34, kGap = 10, kMargin = 15;
constexpr int kLargeSide = 640;  // pixels

bool PlaysSample(const Zarvine& plugin, int oscillator) {
  return int(plugin.ParamValue(ParamIndex::Block(oscillator, kSlotWaveform))) == kWaveSample;
}

std::shared_ptr<SampledVideo> RecorderOf(Capture& capture) {
  if (!capture.filmRecorder) capture.filmRecorder = std::make_shared<SampledVideo>(capture);
  return std::static_pointer_cast<SampledVideo>(capture.filmRecorder);
}

}  // namespace

VideoSampleOverlay::VideoSampleOverlay(Capture& capture)
    : Overlay(IRECT{}), mRecorder(RecorderOf(capture)) {
  mMovesAlone = true;
}

VideoSampleOverlay::~VideoSampleOverlay() {
  mRecorder->Stop();  // nobody could, any more
  for (Tile& tile : mShownTiles) DeleteImage(tile.image);
  DeleteImage(mSingleTile.image);
}

void VideoSampleOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

// ---- What is shown, and where

IRECT VideoSampleOverlay::Area(const OverlayAreas& areas) const {
  const IRECT& panels = areas.panels;
  const float bottom = std::max(panels.B - kMargin, panels.T + 1);
  if (mIsExpanded) return {panels.L, panels.T, panels.R, bottom};
  return {panels.CentreX() + kGap, panels.T, panels.R - kMargin, bottom};
}

// The spectrometer has the same place.
void VideoSampleOverlay::CloseOthers() {
  if (auto* spectrum = EditorOf(*this).Find<SpectralDisplayOverlay>()) spectrum->Hide(true);
}

void VideoSampleOverlay::ShowAll() {
  if (ShowFilmInTheMaking()) return;
  Forget();
  mOscillator = -1;
  EditorOf(*this).ShowOverlay(this, true);
}

// A film can be ended here alone: while one is made, it is shown whatever was asked for, even after
// the overlay was closed.
bool VideoSampleOverlay::ShowFilmInTheMaking() {
  if (!IsRecording() && !IsEncoding()) return false;
  EditorOf(*this).ShowOverlay(this, true);
  return true;
}

void VideoSampleOverlay::ShowOscillatorMedia(int oscillator) {
  if (ShowFilmInTheMaking()) return;
  if (ShowsAll()) Forget();
  mOscillator = oscillator;
  EditorOf(*this).ShowOverlay(this, true);
}

void VideoSampleOverlay::Preview(int oscillator) {
  if (IsRecording() || IsEncoding()) return;
  const auto media = PluginOf(*this).media[size_t(oscillator)].Get();
  if (!IsVideoFileName(media->videoPath) && !IsImageFile(media->imagePath)) return EndPreview();
  if (!mBefore) mBefore = {IsHidden(), mOscillator};
  if (ShowsAll()) Forget();
  mOscillator = oscillator;
  Hide(false);
}

void VideoSampleOverlay::EndPreview() {
  const auto before = std::exchange(mBefore, std::nullopt);
  if (!before) return;
  mOscillator = before->oscillator;
  Hide(before->wasHidden);
  SetDirty(false);
}

void VideoSampleOverlay::Hide(bool hide) {
  if (hide && !IsHidden() && GetUI()) {
    Forget();
    mDragged = -1;
    mHovered = kNone;
  }
  Overlay::Hide(hide);
}

void VideoSampleOverlay::Forget() {
  LiveWaveforms& live = PluginOf(*this).waveforms;
  live.wantedOscillators = live.wantedTracks = 0;
  for (Tile& tile : mShownTiles) tile.isShown = false;
  for (int i = 0; i <= kSingle; ++i) mPictures.Ask(i, {});
}

bool VideoSampleOverlay::ShowsVideo() const { return !mMedia.path.empty() && !mMedia.image; }

TilePictures::Wish VideoSampleOverlay::WishFor(int oscillator) const {
  Zarvine& plugin = PluginOf(*this);
  const auto media = plugin.media[size_t(oscillator)].Get();
  TilePictures::Wish wish;
  if (!PlaysSample(plugin, oscillator)) return wish;
  if (IsVideoFileName(media->videoPath)) {
    wish.path = media->videoPath;
    wish.start = media->videoTrimStart;
    wish.end = media->videoTrimEnd;
    wish.position = std::clamp(SamplePosition(plugin, oscillator), 0.0, 1.0);
  }
  return wish;
}

void VideoSampleOverlay::OnIdleTick() {
  const int pending = PluginOf(*this).requests.pendingVideoOscillator.exchange(-1);
  if (pending >= 0) ShowOscillatorMedia(pending);
  PollExportResult();
  const bool isWanted = *PluginOf(*this).capture.makesFilm;
  if (IsRecording() && (HasAnotherVideo() || !isWanted)) mRecorder->Stop();
  if (IsHidden()) return;
  if (ShowsAll()) {
    FollowSources();
    FollowTracks();
  } else {
    FollowOscillator();
  }
}

void VideoSampleOverlay::FollowSources() {
  Zarvine& plugin = PluginOf(*this);
  uint32_t wanted = 0;
  for (int o = 0; o < kOscillators; ++o) {
    Tile& tile = mShownTiles[size_t(o)];
    const bool isOn = plugin.ParamValue(ParamIndex::Block(o, kSlotOscOn)) >= 0.5;
    const TilePictures::Wish wish = isOn ? WishFor(o) : TilePictures::Wish();
    const bool playsVideo = !wish.path.empty();
    if (isOn != tile.isShown || playsVideo != tile.playsVideo) {
      tile.wave.Reset(plugin.waveforms.oscillators[size_t(o)]);
      tile.name = "OSC " + std::to_string(o + 1);
      tile.isShown = isOn;
      tile.playsVideo = playsVideo;
      SetDirty(false);
    }
    if (isOn && !playsVideo) wanted |= 1u << o;
    mPictures.Ask(o, wish);
  }
  plugin.waveforms.wantedOscillators = wanted;
}

void VideoSampleOverlay::FollowTracks() {
  Zarvine& plugin = PluginOf(*this);
  uint32_t wanted = 0;
  for (const auto& [track, name] : plugin.ListAudioTracks()) {
    Tile& tile = mShownTiles[size_t(kOscillators + track)];
    if (!tile.isShown) tile.wave.Reset(plugin.waveforms.tracks[size_t(track)]);
    tile.name = name;
    wanted |= 1u << track;
  }
  for (int t = 0; t < kWaveformTracks; ++t) {
    Tile& tile = mShownTiles[size_t(kOscillators + t)];
    if (std::exchange(tile.isShown, wanted >> t & 1) != tile.isShown) SetDirty(false);
  }
  plugin.waveforms.wantedTracks = wanted;
}

void VideoSampleOverlay::FollowOscillator() {
  Zarvine& plugin = PluginOf(*this);
  const auto media = plugin.media[size_t(mOscillator)].Get();
  TilePictures::Wish wish = WishFor(mOscillator);
  if (wish.path.empty() && PlaysSample(plugin, mOscillator) && IsImageFile(media->imagePath)) {
    wish.path = media->imagePath;
    wish.image = media->imageSettings.value_or(ImageSampleSettings());
  }
  if (wish.path.empty() && !IsRecording() && !IsEncoding()) {
    return EditorOf(*this).ShowOverlay(this, false);
  }
  wish.longestSide = kLargeSide;
  if (wish.path != mMedia.path) SetDirty(false);
  mMedia = wish;
  mPictures.Ask(kSingle, wish);
}

// Waves slide and pictures come by themselves.
bool VideoSampleOverlay::IsDirty() {
  if (!IsHidden()) {
    const LiveWaveforms& live = PluginOf(*this).waveforms;
    bool isNew = ShowsAll() ? live.wantedOscillators || live.wantedTracks
                            : IsRecording() || IsEncoding() ||
                                  mPictures.Get(kSingle).version != mSingleTile.version;
    for (int o = 0; ShowsAll() && o < kOscillators && !isNew; ++o) {
      isNew = mPictures.Get(o).version != mShownTiles[size_t(o)].version;
    }
    if (isNew) SetDirty(false);
  }
  return Overlay::IsDirty();
}

IRECT VideoSampleOverlay::Body() const {
  return {mRECT.L, mRECT.T + kHeader, mRECT.R, mRECT.B - kFooter};
}

std::vector<std::pair<int, IRECT>> VideoSampleOverlay::PlaceTiles() const {
  std::vector<std::pair<int, IRECT>> places;
  for (int i = 0; i < kTiles; ++i) {
    if (mShownTiles[size_t(i)].isShown) places.emplace_back(i, IRECT{});
  }
  const IRECT body = Body();
  const int width = std::max(int(std::lround(body.Width())), 1);
  const int height = std::max(int(std::lround(body.Height())), 1);
  for (size_t i = 0; i < places.size(); ++i) {
    const TileRect r = ComputeTileRect(int(i), int(places.size()), width, height);
    places[i].second =
        IRECT{float(r.left), float(r.top), float(r.right), float(r.bottom)}.Move(body.L, body.T);
  }
  return places;
}

IRECT VideoSampleOverlay::Place(Button button) const {
  const IRECT& r = mRECT;
  const float action = r.Width() < 240 ? 38 : 56;
  switch (button) {
    case kClose:
      return {r.R - 34, r.T + 5, r.R - 6, r.T + 33};
    case kExpand:
      return {r.R - 66, r.T + 5, r.R - 38, r.T + 33};
    case kAction:
      return ShowsAll() ? IRECT{} : IRECT{r.R - 72 - action, r.T + 6, r.R - 72, r.T + 32};
    case kAllOscillators:
      if (ShowsAll()) return {};
      return {r.L + 6, r.B - 30, r.L + std::min(0.3f * r.Width(), 90.0f), r.B - 4};
    default:
      return {};
  }
}

auto VideoSampleOverlay::ButtonAt(float x, float y) const -> Button {
  for (const Button button : {kClose, kExpand, kAction, kAllOscillators}) {
    if (Place(button).Contains(x, y)) return button;
  }
  return kNone;
}

// ---- Recording

void VideoSampleOverlay::ToggleSampledVideoExport() {
  Zarvine& plugin = PluginOf(*this);
  if (IsEncoding()) return;
  if (IsRecording()) return mRecorder->Stop();
  const std::string& folder = plugin.sampleFolders.recorded;
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  if (error) {
    return GetUI()->ShowMessageBox("Could not create the folder for recordings.", "Video Export");
  }
  const std::string name = "sampled_video_" + iplug::LocalTime("%Y%m%d_%H%M%S");
  mRecorder->Start({mOscillator, mMedia.path, mMedia.start, mMedia.end}, plugin.GetSampleRate(),
                   UnusedPath(folder, name, ".mp4"));
}

// The film has the pictures of one video: places in another would move them.
bool VideoSampleOverlay::HasAnotherVideo() const {
  const SampledVideo::Source& recorded = mRecorder->GetSource();
  const TilePictures::Wish now = WishFor(recorded.oscillator);
  return !now.path.empty() &&
         recorded != SampledVideo::Source{recorded.oscillator, now.path, now.start, now.end};
}

void VideoSampleOverlay::PollExportResult() {
  const auto result = mAsksToTryAgain ? std::nullopt : mRecorder->TakeResult();
  if (!result) return;
  SetDirty(false);
  mAsksToTryAgain = !result->error.empty();
  if (!mAsksToTryAgain) {
    PluginOf(*this).ExportSampledVideoDialog(result->path);
    return;
  }
  GetUI()->ShowMessageBox(result->error + " Without another try the film is lost. Try again?",
                          "Video Export", iplug::igraphics::kYesNo, [this](int answer) {
                            mAsksToTryAgain = false;
                            if (answer == iplug::igraphics::kResultYes)
                              return mRecorder->TryAgain();
                            *PluginOf(*this).capture.makesFilm = false;
                          });
}

// ---- Pointer

int VideoSampleOverlay::WaveAt(float x, float y) const {
  if (!ShowsAll()) return -1;
  for (const auto& [tile, place] : PlaceTiles()) {
    if (place.Contains(x, y)) return mShownTiles[size_t(tile)].playsVideo ? -1 : tile;
  }
  return -1;
}

iplug::Relaxed<float>& VideoSampleOverlay::Speed(int tile) const {
  LiveWaveforms& live = PluginOf(*this).waveforms;
  return tile < kOscillators ? live.oscillatorSpeed[size_t(tile)]
                             : live.trackSpeed[size_t(tile - kOscillators)];
}

void VideoSampleOverlay::SetSpeed(int tile, float speed, bool fine) {
  speed = std::clamp(speed, 0.05f, 20.0f);
  Speed(tile) = !fine && std::abs(speed - 1) < 0.03f ? 1 : speed;
  SetDirty(false);
}

void VideoSampleOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  switch (ButtonAt(x, y)) {
    case kClose:
      return editor.ShowOverlay(this, false);
    case kExpand:
      mIsExpanded = !mIsExpanded;
      return editor.Layout();
    case kAllOscillators:
      return ShowAll();
    case kAction:
      if (ShowsVideo() || IsRecording()) return ToggleSampledVideoExport();
      if (mMedia.image) editor.OpenImageToSample(mOscillator, mMedia.path, &*mMedia.image);
      return;
    default:
      break;
  }
  mDragged = WaveAt(x, y);
  if (mDragged < 0) return;
  mDragY = y;
  mDragSpeed = Speed(mDragged);
}

void VideoSampleOverlay::OnMouseDrag(float, float y, float, float, const IMouseMod& mod) {
  if (mDragged < 0) return;
  SetSpeed(mDragged, mDragSpeed * std::exp((mod.S ? 0.002f : 0.008f) * (mDragY - y)), mod.S);
}

void VideoSampleOverlay::OnMouseUp(float, float, const IMouseMod&) { mDragged = -1; }

void VideoSampleOverlay::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  const int tile = ButtonAt(x, y) == kNone ? WaveAt(x, y) : -1;
  tile >= 0 ? SetSpeed(tile, 1, false) : OnMouseDown(x, y, mod);
}

void VideoSampleOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  const int tile = mod.sideways ? -1 : WaveAt(x, y);
  if (tile >= 0) SetSpeed(tile, Speed(tile) * std::pow(mod.S ? 1.02f : 1.1f, notches), mod.S);
}

void VideoSampleOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const Button hovered = ButtonAt(x, y);
  if (std::exchange(mHovered, hovered) != hovered) SetDirty(false);
  Overlay::OnMouseOver(x, y, mod);
}

void VideoSampleOverlay::OnMouseOut() {
  mHovered = kNone;
  Overlay::OnMouseOut();
}

std::string VideoSampleOverlay::HintTextAt(float x, float y) const {
  const bool isImage = mMedia.image.has_value();
  switch (ButtonAt(x, y)) {
    case kClose:
      return "Close: Close the video and image preview overlay.";
    case kExpand:
      return mIsExpanded ? "Collapse: Return preview overlay to compact size."
                         : "Expand: Expand preview overlay across the main interface.";
    case kAllOscillators:
      return "All OSC: Open the Video Synth matrix for all enabled oscillators.";
    case kAction:
      if (isImage) {
        return "Edit Image: Open the Image to Sample synthesizer to customize parameters and "
               "sonify.";
      }
      return IsEncoding()    ? "Rendering Export: Video and audio are currently being rendered."
             : IsRecording() ? "Stop Recording: Stop live video/audio recording and export."
                             : "Export: Record and export audio with live video playback.";
    default:
      break;
  }
  if (ShowsAll()) {
    return WaveAt(x, y) >= 0 ? "Waveform Sliding Speed: Drag up or down to adjust sliding speed. "
                               "Double-click to reset (1.0x)."
                             : "Video Synth: Enabled oscillators and audio tracks show "
                               "synchronized video or their live audio waveform.";
  }
  if (y >= mRECT.B - kFooter) {
    return isImage        ? "Image Status: Shows active image interpretation mode and parameters."
           : IsEncoding() ? "Render Status: Video export render progress."
           : IsRecording()
               ? "Recording Status: Shows active live video and audio recording time."
               : "Playback Status: Shows voice playback tracking and active sample loop, "
                 "ping-pong, and reverse modes.";
  }
  if (y < mRECT.T + kHeader) {
    return isImage
               ? "Image Overlay: Preview attached image for this oscillator."
               : "Live Video Overlay: Preview and export video synchronized with sample playback.";
  }
  return isImage ? "Image Preview: Displays the source image attached to this oscillator."
                 : "Video Preview: Live video preview synchronized with sample playback.";
}

}  // namespace zarvine
