#include "ui/overlays/SampleSlicerOverlay.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <utility>

#include "media/MediaPaths.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "media/UnfinishedSlices.h"
#include "plugin/PreviewSound.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

constexpr double kZoomStep = 1.5, kWheelStep = 1.15, kMostZoom = 1000;

std::string WithPrefix(const std::string& prefix, const std::string& stem) {
  return stem.starts_with(prefix) ? stem : prefix + stem;
}

}  // namespace

SampleSlicerOverlay::~SampleSlicerOverlay() { DeleteImage(mImage); }

void SampleSlicerOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

void SampleSlicerOverlay::OpenForOscillator(int oscillator, const std::string& path) {
  Zarvine& plugin = PluginOf(*this);
  if (IsPlaying()) plugin.StopPreviewPlayback();
  mOscillator = oscillator;
  mPath = NormalizeDroppedPath(path);
  mSource.reset();
  mStatus.clear();
  mView.Reset();
  mStart = 0;
  mEnd = 1;
  const auto media = plugin.media[size_t(oscillator)].Get();
  std::error_code error;
  const std::string& video = media->videoPath;
  if (IsVideoFileName(video) && fs::exists(video, error)) {
    if (mPath.empty() || mPath == media->samplePath) mPath = video;
    if (fs::equivalent(mPath, video, error) && media->videoTrimStart < media->videoTrimEnd) {
      mStart = std::clamp(media->videoTrimStart, 0.0, 1.0);
      mEnd = std::clamp(media->videoTrimEnd, 0.0, 1.0);
    }
  }
  mIsVideo = IsVideoFileName(mPath);
  mIsLoading = !mPath.empty();
  LeaveSlice();
  if (mIsLoading) mWorker->Load(mPath);
  if (mIsVideo) mWorker->OpenVideo(mPath, (mStart + mEnd) / 2);
  SetDirty(false);
}

// What else the worker did, ends.
void SampleSlicerOverlay::LeaveSlice() { mWorker = std::make_shared<SliceWorker>(); }

// Another sound may have brought another sample.
void SampleSlicerOverlay::OnSoundLoaded() {
  if (IsHidden()) return;
  LeaveSlice();
  Close();
}

void SampleSlicerOverlay::Close() { EditorOf(*this).ShowOverlay(this, false); }

void SampleSlicerOverlay::CloseOthers() { MakeRoomFor(*this); }

void SampleSlicerOverlay::Hide(bool hide) {
  if (hide && mWorker) {
    if (IsPlaying()) PluginOf(*this).StopPreviewPlayback();
    PluginOf(*this).unfinishedSlices.Remove(mWorker);
    mWorker.reset();
    mSource.reset();
    mDragged = mHovered = kNothing;
    mPinch = {};
  }
  Overlay::Hide(hide);
}

void SampleSlicerOverlay::OnIdleTick() {
  if (IsHidden() || !mWorker) return;
  if (mIsVideo && !mWorker->Preview().isThere) {
    mIsVideo = false;
    SetDirty(false);
  }
  if (mIsLoading) TakeSource();
  TakeSlice();
  if (!mWorker) return;  // it has closed
  const bool isPlaying = IsPlaying();
  if (mIsVideo && isPlaying && mDragged == kNothing) mWorker->ShowPicture(PlayedPlace());
  if (isPlaying || mWasPlaying || mIsLoading || mWorker->IsWriting() ||
      mWorker->Preview().version != mPreviewVersion) {
    SetDirty(false);
  }
  mWasPlaying = isPlaying;
}

void SampleSlicerOverlay::TakeSource() {
  auto source = mWorker->TakeSource();
  if (!source) return;
  mIsLoading = false;
  mStatus = source->error;
  if (source->audio.Frames() > 0) mSource = std::move(source);
  SetDirty(false);
}

// ---- Cutting

void SampleSlicerOverlay::SliceAndImport() {
  Zarvine& plugin = PluginOf(*this);
  if (IsPlaying()) plugin.StopPreviewPlayback();
  if (mIsLoading) return;
  if (!mSource) return Close();
  const DecodedAudio& audio = mSource->audio;
  const int frames = audio.Frames();
  const int first = std::clamp(int(frames * mStart), 0, frames - 1);
  const int last = std::max(std::min(frames, int(frames * mEnd)), first + 1);

  const std::string& samples = plugin.sampleFolders.userSamples;
  const std::string stem = fs::path(mPath).stem();
  std::error_code error;
  fs::create_directories(samples, error);
  SliceJob job{.wavPath = UnusedPath(samples, WithPrefix("sliced_", stem), ".wav"),
               .source = mPath};
  if (mIsVideo) {
    const std::string videos = plugin.sampleFolders.importedSamples + "/Videos";
    fs::create_directories(videos, error);
    if (error) {
      mStatus = "The Imported Samples/Videos folder could not be created.";
      return;
    }
    const std::string name = stem.empty() ? "video_sample" : stem;
    job.videoPath = UnusedPath(videos, WithPrefix("cropped_", name), ".mp4");
    mStatus = "Creating a cropped video copy...";
  }
  const auto from = audio.samples.begin() + ptrdiff_t(first) * audio.channels;
  const auto to = audio.samples.begin() + ptrdiff_t(last) * audio.channels;
  job.part = {mStart, mEnd, {from, to}, audio.channels, audio.sampleRate};
  mWorker->Write(std::move(job));
  plugin.unfinishedSlices.Add({mWorker, mOscillator, plugin.media[size_t(mOscillator)].Get()});
}

void SampleSlicerOverlay::TakeSlice() {
  const auto slice = mWorker->TakeResult();
  if (!slice) return;
  SetDirty(false);
  Zarvine& plugin = PluginOf(*this);
  plugin.unfinishedSlices.Remove(mWorker);
  mStatus = slice->error.empty() ? plugin.UseSlice(mOscillator, *slice) : slice->error;
  if (mStatus.empty()) return Close();
  if (mIsVideo) mWorker->OpenVideo(mPath, (mStart + mEnd) / 2);  // it was closed for the cut
}

// ---- Listening

bool SampleSlicerOverlay::IsPlaying() const { return PluginOf(*this).preview.currentFrame >= 0; }

double SampleSlicerOverlay::PlayedPlace() const {
  const int frame = PluginOf(*this).preview.blockStartFrame;
  if (!IsPlaying() || !mSource || frame < 0) return -1;
  return std::min(double(frame) / mSource->audio.Frames(), 1.0);
}

void SampleSlicerOverlay::TogglePlay() {
  Zarvine& plugin = PluginOf(*this);
  if (IsPlaying()) return plugin.StopPreviewPlayback();
  if (!mSource) return;
  const DecodedAudio& audio = mSource->audio;
  plugin.StartPreviewPlayback(audio.samples, audio.channels, audio.sampleRate, mStart, mEnd);
  ShowSelected(mStart);
}

void SampleSlicerOverlay::ShowSelected(double place) {
  if (mIsVideo) mWorker->ShowPicture(place);
}

// ---- What lies where

auto SampleSlicerOverlay::Place() -> Layout {
  const OverlayFrame frame(mRECT);
  const float width = mRECT.Width(), left = mRECT.L + frame.side, right = mRECT.R - frame.side;
  const float bottom = mRECT.B - frame.edge, top = bottom - 28;
  const float importLeft = right - std::clamp(0.16f * width, 110.0f, 150.0f);
  const float cancelLeft = importLeft - 8 - std::clamp(0.1f * width, 70.0f, 90.0f);
  Layout at{.frame = frame,
            .video = {},
            .wave = {left, mRECT.T + frame.header + 8, right, bottom - 80},
            .import = {importLeft, top, right, bottom},
            .cancel = {cancelLeft, top, importLeft - 8, bottom},
            .play = {cancelLeft - 8 - std::clamp(0.13f * width, 90.0f, 120.0f), top, cancelLeft - 8,
                     bottom},
            .status = {left, top - 23, right, top - 5}};
  if (mIsVideo) {  // its picture shares the room with the wave
    const float videoTop = mRECT.T + frame.edge + frame.HeaderButtonHeight() + 8;
    const float room = at.wave.B - videoTop, gap = std::clamp(0.012f * mRECT.Height(), 6.0f, 10.0f);
    const float most = room - std::clamp(0.3f * room, 52.0f, 160.0f) - gap;
    const float height = std::min(most, std::clamp(0.58f * room, 76.0f, 320.0f));
    if (most >= 52 && right - left >= 96) {
      const float picture = std::max(height - std::clamp(0.13f * height, 13.0f, 19.0f) -
                                         std::clamp(0.12f * height, 12.0f, 18.0f),
                                     1.0f);
      const float half = std::min(right - left, std::max(96.0f, picture * 16 / 9 + 6)) / 2;
      at.video = {mRECT.CentreX() - half, videoTop, mRECT.CentreX() + half, videoTop + height};
      at.wave.T = at.video.B + gap;
    }
  }
  mView.plot = at.wave;
  mView.scrollBarGap = 30;
  at.start = mView.ToX(mStart);
  at.end = mView.ToX(mEnd);
  at.endDrop = std::abs(at.end - at.start) < 34.5f ? 1.1f * at.kMarker : 0;
  return at;
}

auto SampleSlicerOverlay::PartAt(float x, float y) -> Part {
  const Layout at = Place();
  if (at.import.Contains(x, y)) return kImport;
  if (at.cancel.Contains(x, y)) return kCancel;
  if (at.play.Contains(x, y)) return kPlay;
  if (at.frame.HeaderButtonRect(0).Contains(x, y)) return kResetView;
  if (at.frame.HeaderButtonRect(1).Contains(x, y)) return kZoomIn;
  if (at.frame.HeaderButtonRect(2).Contains(x, y)) return kZoomOut;
  if (!mSource) return kNothing;
  const float spare = at.endDrop > 0 ? 0 : 6, base = at.wave.B;
  const IRECT start{at.start - 21, base - 30, at.start + 21, base + spare};
  const IRECT end{at.end - 21, base + at.endDrop - at.kMarker - spare, at.end + 21,
                  base + at.endDrop + 6};
  const bool onStart = start.Contains(x, y), onEnd = end.Contains(x, y);
  if (onStart && onEnd) {
    const auto distance = [&](float toX, float toY) { return std::hypot(x - toX, y - toY); };
    return distance(at.end, base + at.endDrop - 12) < distance(at.start, base - 12) ? kEnd : kStart;
  }
  if (onStart || onEnd) return onStart ? kStart : kEnd;
  if (at.wave.Contains(x, y) && x >= at.start && x < at.end) return kSelection;
  return mView.TrackX().Contains(x, y) ? kScrollBar : kNothing;
}

std::string SampleSlicerOverlay::HintTextAt(float x, float y) const {
  switch (const_cast<SampleSlicerOverlay*>(this)->PartAt(x, y)) {
    case kResetView:
      return "Reset View: Show the whole file.";
    case kZoomIn:
      return "Zoom In: Magnify the waveform.";
    case kZoomOut:
      return "Zoom Out: View more of the waveform.";
    case kStart:
      return "Start: Drag to where the slice begins.";
    case kEnd:
      return "End: Drag to where the slice ends.";
    case kSelection:
      return "Selection: Drag to move the slice as a whole.";
    case kPlay:
      return "Play Preview: Listen to the slice.";
    case kCancel:
      return "Cancel: Close the slicer and leave the oscillator as it is.";
    case kImport:
      return "Import: Save the slice among your samples and let this oscillator play it.";
    default:
      return "Sample Slicer: Choose the part of a sound or video that becomes the sample.";
  }
}

// ---- Pointer

void SampleSlicerOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  const Part hovered = PartAt(x, y);
  if (std::exchange(mHovered, hovered) != hovered) SetDirty(false);
  IControl::OnMouseOver(x, y, mod);
}

void SampleSlicerOverlay::OnMouseOut() {
  mHovered = kNothing;
  IControl::OnMouseOut();
}

void SampleSlicerOverlay::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mPinch = {};
  OnMouseOver(x, y, mod);
  SetDirty(false);
  const Part part = mHovered;
  if (!mWorker || (mWorker->IsWriting() && part != kCancel)) return;
  if (part == kScrollBar) {
    mDragged = part;
    if (!mView.ThumbX().Contains(x, y)) mView.JumpToX(x);
    return;
  }
  if (part != kStart && part != kEnd && part != kSelection) return Press(part);
  mDragged = part;
  mDragPlace = mView.PositionAt(x);
  mDragStart = mStart;
  mDragEnd = mEnd;
  mIsFine = mod.S || mod.C;
  DragTo(0);
}

void SampleSlicerOverlay::Press(Part part) {
  Zarvine& plugin = PluginOf(*this);
  const float x = mView.plot.CentreX(), y = mView.plot.CentreY();
  switch (part) {
    case kImport:
      return SliceAndImport();
    case kCancel:
      Close();
      if (plugin.OscillatorHasVideo(mOscillator)) plugin.ShowOscillatorVideo(mOscillator);
      return;
    case kPlay:
      return TogglePlay();
    case kZoomIn:
      return mView.ZoomTo(mView.zoomX * kZoomStep, 1, x, y);
    case kZoomOut:
      return mView.ZoomTo(mView.zoomX / kZoomStep, 1, x, y);
    case kResetView:
      return mView.Reset();
    default:
      return;
  }
}

void SampleSlicerOverlay::OnMouseDrag(float x, float, float dX, float, const IMouseMod& mod) {
  if (mDragged == kNothing || mPinch.active) return;
  SetDirty(false);
  if (mDragged == kScrollBar) return mView.DragThumbX(dX);
  if ((mod.S || mod.C) != mIsFine) {  // goes on from here, at another pace
    mIsFine = !mIsFine;
    mDragPlace = mView.PositionAt(x);
    mDragStart = mStart;
    mDragEnd = mEnd;
  }
  DragTo((mView.PositionAt(x) - mDragPlace) * (mIsFine ? 0.1 : 1));
}

void SampleSlicerOverlay::DragTo(double way) {
  if (mDragged == kStart) {
    mStart = std::clamp(mDragStart + way, 0.0, mEnd);
    ShowSelected(mStart);
  } else if (mDragged == kEnd) {
    mEnd = std::clamp(mDragEnd + way, mStart, 1.0);
    ShowSelected(mEnd);
  } else {
    way = std::clamp(way, -mDragStart, 1 - mDragEnd);
    mStart = mDragStart + way;
    mEnd = mDragEnd + way;
    ShowSelected((mStart + mEnd) / 2);
  }
  PluginOf(*this).preview.Move(mStart, mEnd, mDragged != kEnd);
}

void SampleSlicerOverlay::EndDrag() {
  mDragged = kNothing;
  SetDirty(false);
}

void SampleSlicerOverlay::OnMouseWheel(float x, float, const IMouseMod& mod, float notches) {
  Place();
  if (mod.C) {
    const double zoom = mView.zoomX * std::pow(kWheelStep, notches);
    mView.ZoomTo(std::min(zoom, kMostZoom), 1, x, mView.plot.CentreY());
  } else {
    mView.scrollX -= 0.05 * double(notches) / mView.zoomX;
    mView.Clamp();
  }
  SetDirty(false);
}

bool SampleSlicerOverlay::OnGesture(const IGestureInfo& info) {
  if (info.type != IGestureInfo::Type::Pinch) return false;
  Place();
  if (mPinch.Follow(info, mView, kMostZoom)) EndDrag();
  SetDirty(false);
  return true;
}

}  // namespace zarvine
