#include "media/VideoSynthRender.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace zarvine {

using ZarvineVideoMedia::Frame;

namespace {

constexpr uint8_t kBackground[4] = {7, 10, 18, 255};
constexpr LiveColour kCentreLine{35, 52, 65};
constexpr LiveColour kOscillatorWave{65, 220, 200}, kTrackWave{100, 185, 245};
constexpr float kHalfWidth = 0.75f;
constexpr float kWaveHeight = 0.45f;  // of the tile's, above and below the middle
constexpr int kLargestFrame = 1280;   // on the longer side; videos are read no larger

void Fill(Frame& picture, const TileRect& rect) {
  uint32_t pixel;
  std::memcpy(&pixel, kBackground, 4);
  auto* pixels = reinterpret_cast<uint32_t*>(picture.pixels.data());
  for (int y = rect.top; y < rect.bottom; ++y) {
    std::fill_n(pixels + size_t(y) * size_t(picture.width) + rect.left, rect.Width(), pixel);
  }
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

void VideoSynthRender::Look(const PictureSources& sources) {
  const auto isActive = [&](int i) {
    return i < kOscillators ? sources.oscillators[size_t(i)].active
                            : sources.tracks[size_t(i - kOscillators)];
  };
  int count = 0, place = 0;
  for (int i = 0; i < kTiles; ++i) count += isActive(i);
  for (int i = 0; i < kTiles; ++i) {
    Tile& tile = mTiles[i];
    if (!isActive(i)) {
      tile = {};
      continue;
    }
    tile.rect = ComputeTileRect(place++, count, mWidth, mHeight);
    const bool isOscillator = i < kOscillators;
    if (isOscillator) tile.info = sources.oscillators[size_t(i)];
    if (!tile.info.videoPath.empty()) continue;
    tile.reader.reset();
    ReadSnapshot(isOscillator ? waveforms.oscillators[size_t(i)]
                              : waveforms.tracks[size_t(i - kOscillators)],
                 tile.wave);
  }
}

bool VideoSynthRender::ComposeFrame(Frame& picture, std::string& error) {
  picture.width = mWidth;
  picture.height = mHeight;
  picture.pixels.resize(size_t(mWidth) * size_t(mHeight) * 4);
  std::atomic<bool> isEmpty{true};  // else the tiles cover all of it
  mTiles.Run([&](int index, Tile& tile) {
    if (mCancel || tile.rect.Width() < 1) return;
    isEmpty = false;
    RenderTile(index, tile, picture);
  });
  if (isEmpty) Fill(picture, {0, 0, mWidth, mHeight});
  for (int i = 0; i < kTiles; ++i) {
    if (mTiles[i].error.empty()) continue;
    error = std::exchange(mTiles[i].error, "");
    return false;
  }
  return !mCancel;
}

void VideoSynthRender::RenderTile(int index, Tile& tile, Frame& picture) {
  if (tile.info.videoPath.empty()) {
    Fill(picture, tile.rect);
    return DrawWaveform(picture, tile.rect, tile.wave,
                        index < kOscillators ? kOscillatorWave : kTrackWave);
  }
  std::string error;
  if (ShowVideo(tile, error)) return BlitCover(picture, tile.rect, *tile.frame);
  tile.error = "OSC " + std::to_string(index + 1) + ": " + error;
}

// Leaves the frame of the moment in the tile.
bool VideoSynthRender::ShowVideo(Tile& tile, std::string& error) {
  const OscillatorTileInfo& info = tile.info;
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
  if (time == tile.time && tile.frame) return true;
  if (!tile.reader->ReadFrame(time, tile.frame, error, [this] { return mCancel.load(); })) {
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
