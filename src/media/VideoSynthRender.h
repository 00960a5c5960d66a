#pragma once

#include <array>
#include <atomic>
#include <bitset>
#include <memory>
#include <string>

#include "media/LiveWaveformSnapshot.h"
#include "media/PictureDrawing.h"
#include "media/TileWorkerPool.h"

namespace zarvine {

// What an oscillator contributes to a picture.
struct OscillatorTileInfo {
  bool active = false;
  std::string videoPath;              // "": its wave shows
  double trimStart = 0, trimEnd = 1;  // the part of the video that is its sample, 0..1
  double position = 0;                // in the sample, 0..1
};

// The sources of one moment. Only active ones take room in the picture.
struct PictureSources {
  std::array<OscillatorTileInfo, kOscillators> oscillators;
  std::bitset<kWaveformTracks> tracks;
};

constexpr int kTiles = kOscillators + kWaveformTracks;

// Composes the pictures of a render: a tile for each oscillator and audio track, with its video or
// its live wave.
class VideoSynthRender {
 public:
  VideoSynthRender(int width, int height, const std::atomic<bool>& cancel);

  // The engine writes them while it renders; PadSilence then brings those up to the same frame that
  // had nothing to write in the last block.
  WaveformTapSet waveforms;
  void PadSilence(int frames);

  // Takes what the next picture shows; the engine can play on while another thread composes it.
  void Look(const PictureSources& sources);
  // False: cancelled, or else `error` says why.
  bool ComposeFrame(ZarvineVideoMedia::Frame& picture, std::string& error);

 private:
  struct Tile {
    // ---- What Look has found
    TileRect rect;  // empty: it has no room
    OscillatorTileInfo info;
    WaveformSnapshot wave;
    // ---- What stays from picture to picture
    std::unique_ptr<ZarvineVideoMedia::Reader> reader;
    std::string path;
    int maxDimension = 0;  // that the reader was opened with
    double time = -1;      // of the frame
    ZarvineVideoMedia::SharedFrame frame;
    std::string error;
  };

  void RenderTile(int index, Tile& tile, ZarvineVideoMedia::Frame& picture);
  bool ShowVideo(Tile& tile, std::string& error);

  const int mWidth, mHeight;
  const std::atomic<bool>& mCancel;
  TileWorkerPool<Tile> mTiles{kTiles};
};

// In a rectangle of the picture, with its centre line.
void DrawWaveform(ZarvineVideoMedia::Frame& picture, const TileRect& rect,
                  const WaveformSnapshot& wave, LiveColour colour);

}  // namespace zarvine
