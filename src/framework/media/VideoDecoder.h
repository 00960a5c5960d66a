#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct AVFrame;  // of FFmpeg

namespace iplug {

constexpr char kVideoLacksMemory[] = "There is not enough memory for this video.";

// False: there is sound alone, or nothing that can be read.
bool HasPictures(const std::string& path);

// Reads the pictures of a video file in the order in which they are shown. Times are seconds from
// the start of the file. One thread at a time.
class VideoDecoder {
 public:
  struct Info {
    int width = 0, height = 0;  // as they are stored, at most 8192
    int rotation = 0;           // degrees clockwise that make them upright: 0, 90, 180 or 270
    double pixelAspect = 1;     // width / height of a stored pixel, where it is shown
    double frameRate = 0;       // 0: unknown, or it varies
    double duration = 0;        // of the whole file, 0: unknown
    double pictureStart = 0;
    bool hasSound = false;
    double soundStart = 0;
    double soundLength = 0;  // 0: unknown
  };
  enum class Result { kPicture, kEnd, kError };

  // `threads` that decode: more are faster, but need more memory.
  explicit VideoDecoder(const std::string& path, int threads = 1);
  ~VideoDecoder();
  VideoDecoder(const VideoDecoder&) = delete;
  VideoDecoder& operator=(const VideoDecoder&) = delete;

  bool Ok() const { return mInfo.width > 0; }
  const std::string& Error() const { return mError; }  // a sentence for people
  const Info& GetInfo() const { return mInfo; }

  // Next will find the last key picture at or before the time, or else the first picture. False:
  // the file can't be read there.
  bool Seek(double time);
  Result Next();

  // ---- Of the picture that Next has found
  double Time() const { return mTime; }  // -1: none yet
  double End() const { return mEnd; }    // when the next picture takes its place; infinite: never
  // It takes far less memory as it was decoded, and can be kept and converted later.
  using Picture = std::shared_ptr<const AVFrame>;
  Picture Keep() const;  // null: there is no memory for it
  // Its rows in this size, as R, G, B, A (255) from top to bottom; not turned upright. False: its
  // colours can't be converted.
  bool Convert(const Picture& picture, int width, int height, std::vector<uint8_t>& pixels);

 private:
  struct Stream;
  void ReadInfo(const std::string& path);
  bool DecodeAhead();

  std::string mError;  // before the stream, which may fail to open
  std::unique_ptr<Stream> mStream;
  Info mInfo;
  double mTime = -1, mEnd = -1;
  std::vector<uint8_t> mWideRows;
};

}  // namespace iplug
