#include "media/VideoSynthRender.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace zarvine {

using ZarvineVideoMedia::Frame;

namespace {

constexpr uint8_t kBackground[4] = {7, 10, 18, 255};
constexpr LiveColour kCentreLine{35, 52, 65};
constexpr LiveColour kOscillatorWave{65, 220, 200}, kTrackWave{100, 185, 245};
constexpr float kHalfWidth = 0.75f;
constexpr float kWaveHeight = 0.45f;  // of the tile's, above and below the middle
constexpr int kLargestFrame = 1280;   // on the longer side; videos are read no larger

void Fill(Frame& picture, int width, int height) {
  picture.width = width;
  picture.height = height;
  picture.pixels.resize(size_t(width) * size_t(height) * 4);
  uint32_t pixel;
  std::memcpy(&pixel, kBackground, 4);
  std::fill_n(reinterpret_cast<uint32_t*>(picture.pixels.data()), picture.pixels.size() / 4, pixel);
}

}  // namespace

VideoSynthRender::VideoSynthRender(int width, int height, const std::atomic<bool>& cancel)
    : mWidth(width), mHeight(height), mCancel(cancel) {}

void VideoSynthRender::PadSilence(int frames) {
  const auto pad = [&](auto& rings, std::atomic<uint32_t>& written) {
    const uint32_t mask = written.exchange(0);
    for (size_t i = 0; i < rings.size(); ++i) {
      if (!(mask >> i & 1)) rings[i].Write(nullptr, nullptr, frames, 1, -1, -1);
    }
  };
  pad(waveforms.oscillators, waveforms.writtenOscillators);
  pad(waveforms.tracks, waveforms.writtenTracks);
}

bool VideoSynthRender::ComposeFrame(const PictureSources& sources, Frame& picture,
                                    std::string& error) {
  if (mCancel) return false;
  Fill(picture, mWidth, mHeight);
  std::array<int, kOscillators + kWaveformTracks> places;
  int count = 0;
  for (size_t i = 0; i < places.size(); ++i) {
    const bool isActive =
        i < kOscillators ? sources.oscillators[i].active : sources.tracks[i - kOscillators];
    places[i] = isActive ? count++ : -1;
  }
  std::array<std::string, kOscillators> errors;
  mTiles.Run([&](int index, Tile& tile) {
    const int place = places[size_t(index)];
    if (mCancel) return;
    if (place < 0) return tile.Close();
    tile.rect = ComputeTileRect(place, count, mWidth, mHeight);
    RenderTile(index, tile, sources, picture);
    if (index < kOscillators) errors[size_t(index)] = std::move(tile.error);
    tile.error.clear();
  });
  for (std::string& text : errors) {
    if (text.empty()) continue;
    error = std::move(text);
    return false;
  }
  return !mCancel;
}

void VideoSynthRender::RenderTile(int index, Tile& tile, const PictureSources& sources,
                                  Frame& picture) {
  if (index >= kOscillators) {
    ReadSnapshot(waveforms.tracks[size_t(index - kOscillators)], tile.wave);
    return DrawWaveform(picture, tile.rect, tile.wave, kTrackWave);
  }
  const OscillatorTileInfo& info = sources.oscillators[size_t(index)];
  if (info.videoPath.empty()) {
    tile.reader.reset();
    ReadSnapshot(waveforms.oscillators[size_t(index)], tile.wave);
    return DrawWaveform(picture, tile.rect, tile.wave, kOscillatorWave);
  }
  std::string error;
  if (ShowVideo(info, tile, error)) return BlitCover(picture, tile.rect, tile.frame);
  tile.error = "OSC " + std::to_string(index + 1) + ": " + error;
}

// Leaves the frame of the moment in the tile.
bool VideoSynthRender::ShowVideo(const OscillatorTileInfo& info, Tile& tile, std::string& error) {
  const int wanted = std::min(kLargestFrame, 2 * std::max(tile.rect.Width(), tile.rect.Height()));
  if (!tile.reader || tile.path != info.videoPath || tile.maxDimension != wanted) {
    tile.path = info.videoPath;
    tile.maxDimension = wanted;
    tile.time = -1;
    tile.reader = ZarvineVideoMedia::CreateReader(info.videoPath, error, wanted, false);
    if (!tile.reader) {
      if (error.empty()) error = "Could not open video.";
      return false;
    }
  }
  const double part = std::max(info.trimEnd - info.trimStart, 0.0);
  const double time =
      MapClipTime(tile.reader->Info(), info.trimStart + std::clamp(info.position, 0.0, 1.0) * part);
  if (time == tile.time && tile.frame.IsValid()) return true;
  if (!tile.reader->ReadFrame(time, tile.frame, error)) {
    if (error.empty()) error = "Could not decode video.";
    return false;
  }
  tile.time = time;
  return true;
}

void DrawWaveform(Frame& picture, const TileRect& rect, const WaveformSnapshot& wave,
                  LiveColour colour) {
  const float width = float(rect.Width()), height = float(rect.Height());
  if (width < 2 || height < 2) return;
  const float middle = float(rect.top) + height / 2;
  DrawLine(picture, rect, {float(rect.left), middle, float(rect.right - 1), middle}, kHalfWidth,
           kCentreLine);
  const auto yOf = [&](float value) {
    return float(rect.top) + (0.5f - std::clamp(value, -1.0f, 1.0f) * kWaveHeight) * height;
  };
  float lastX = float(rect.left), lastY = yOf(wave.points[0].max);
  const auto lineTo = [&](float x, float y) {
    DrawLine(picture, rect, {lastX, lastY, x, y}, kHalfWidth, colour);
    lastX = x;
    lastY = y;
  };
  for (int i = 0; i < WaveformSnapshot::kPoints; ++i) {
    const float x = float(rect.left) + float(i) * width / (WaveformSnapshot::kPoints - 1);
    const WaveformSnapshot::Point& point = wave.points[size_t(i)];
    const float top = yOf(point.max), bottom = yOf(point.min);
    if (std::abs(top - bottom) < 0.5f) {
      if (i > 0) lineTo(x, top);
    } else if (i % 2 == 1) {  // bars go up and down in turn
      lineTo(x, top);
      lineTo(x, bottom);
    } else {
      if (i > 0) lineTo(x, bottom);
      lastY = bottom;
      lineTo(x, top);
    }
  }
}

}  // namespace zarvine
