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

// Composes the pictures of a render: a tile for each oscillator and audio track, with its video or
// its live wave. One thread works with it.
class VideoSynthRender {
 public:
  VideoSynthRender(int width, int height, const std::atomic<bool>& cancel);

  // The engine writes them while it renders; PadSilence then brings those up to the same frame that
  // had nothing to write in the last block.
  WaveformTapSet waveforms;
  void PadSilence(int frames);

  // False: cancelled, or else `error` says why.
  bool ComposeFrame(const PictureSources& sources, ZarvineVideoMedia::Frame& picture,
                    std::string& error);

 private:
  // What a tile keeps from picture to picture.
  struct Tile {
    TileRect rect;
    WaveformSnapshot wave;
    std::unique_ptr<ZarvineVideoMedia::Reader> reader;
    std::string path;
    int maxDimension = 0;  // that the reader was opened with
    double time = -1;      // of the frame
    ZarvineVideoMedia::Frame frame;
    std::string error;

    void Close() { *this = {}; }
  };

  void RenderTile(int index, Tile& tile, const PictureSources& sources,
                  ZarvineVideoMedia::Frame& picture);
  bool ShowVideo(const OscillatorTileInfo& info, Tile& tile, std::string& error);

  const int mWidth, mHeight;
  const std::atomic<bool>& mCancel;
  TileWorkerPool<Tile> mTiles{kOscillators + kWaveformTracks};
};

// In a rectangle of the picture, with its centre line.
void DrawWaveform(ZarvineVideoMedia::Frame& picture, const TileRect& rect,
                  const WaveformSnapshot& wave, LiveColour colour);

}  // namespace zarvine
