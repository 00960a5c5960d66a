#pragma once

#include <array>
#include <atomic>
#include <bitset>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "media/LiveWaveformSnapshot.h"
#include "media/PictureDrawing.h"
#include "media/VideoMedia.h"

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
// its live wave. A few threads draw them while the engine plays on.
class VideoSynthRender {
 public:
  static constexpr size_t kMostPictures = 8;  // under way at once

  VideoSynthRender(int width, int height, const std::atomic<bool>& cancel);
  ~VideoSynthRender();

  // The engine writes them while it renders; PadSilence then brings those up to the same frame that
  // had nothing to write in the last block.
  WaveformTapSet waveforms;
  void PadSilence(int frames);

  // Takes what the next picture shows, and the memory to paint it in. Only while there is room.
  void Begin(const PictureSources& sources, ZarvineVideoMedia::Frame memory);
  size_t UnderWay() const { return mCount; }
  // The oldest one that is under way, as soon as it is whole. False: cancelled, or else `error`
  // says why.
  bool Finish(ZarvineVideoMedia::Frame& picture, std::string& error);

 private:
  // What a tile shows in one picture.
  struct View {
    TileRect rect;  // empty: it has no room
    OscillatorTileInfo info;
    WaveformSnapshot wave;
    std::string error;
  };
  struct Picture {
    ZarvineVideoMedia::Frame frame;
    std::array<View, kTiles> views;
    uint32_t waiting = 0;  // a bit for each tile that nobody draws yet
    int unfinished = 0;    // tiles
    std::exception_ptr thrown;
  };
  // What a tile keeps from picture to picture.
  struct Tile {
    std::unique_ptr<ZarvineVideoMedia::Reader> reader;
    std::string path;
    int maxDimension = 0;  // that the reader was opened with
    double time = -1;      // of the frame
    ZarvineVideoMedia::SharedFrame frame;
  };

  void Draw();
  bool DrawNext(std::unique_lock<std::mutex>& lock);
  void DrawTile(int index, View& view, ZarvineVideoMedia::Frame& picture);
  bool ShowVideo(Tile& tile, const View& view, std::string& error);
  Picture& Get(size_t index) { return mPictures[(mFirst + index) % kMostPictures]; }

  const int mWidth, mHeight;
  const std::atomic<bool>& mCancel;
  std::array<Tile, kTiles> mTiles;  // each one with who draws it
  std::mutex mMutex;                // of what follows
  std::condition_variable mChanged;
  std::array<Picture, kMostPictures> mPictures;  // a ring
  size_t mFirst = 0, mCount = 0;
  uint32_t mDrawn = 0;  // a bit for each tile that somebody draws
  bool mEnds = false;
  std::vector<std::thread> mThreads;
};

// Draws a wave into a rectangle of the picture, with its centre line.
void DrawWaveform(ZarvineVideoMedia::Frame& picture, const TileRect& rect,
                  const WaveformSnapshot& wave, LiveColour colour);

}  // namespace zarvine
