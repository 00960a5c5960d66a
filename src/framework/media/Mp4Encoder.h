#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace iplug {

// Writes an MP4 file: H.264 pictures at a steady rate and AAC sound. Pictures and sound may come
// from a thread each.
class Mp4Encoder {
 public:
  struct Format {
    int width = 1280, height = 720;  // both even
    int frameRate = 30;              // pictures a second
    int sampleRate = 44100;          // Hz, any; what AAC doesn't know is converted
    int channels = 2;                // 1 or 2
  };

  Mp4Encoder(const std::string& path, const Format& format);  // replaces the file
  ~Mp4Encoder();  // without Finish the file can't be played
  Mp4Encoder(const Mp4Encoder&) = delete;
  Mp4Encoder& operator=(const Mp4Encoder&) = delete;

  bool Ok() const { return mOpen; }
  const std::string& Error() const { return mError; }  // a sentence for people

  // A picture as films keep it: the brightness of each pixel, then how blue and how red each square
  // of four is. BT.709, from 16 to 235 and 240.
  struct Planes {
    uint8_t* data[3];
    int stride[3];  // bytes from row to row
  };
  // `paint` paints all of it. It shows from index / frameRate on.
  bool AddPicture(int64_t index, const std::function<void(const Planes&)>& paint);
  // Interleaved; `first` counts frames from the start. What was left out before it is silent.
  bool AddSound(const float* samples, int frames, int64_t first);
  // Pictures and sound may come in any turn. True only when the whole file was written.
  bool Finish();

 private:
  struct Streams;
  bool OpenPictures();
  bool OpenSound();
  bool OpenFile(const std::string& path);
  bool EncodeSound(const float* samples, int frames);

  const Format mFormat;
  std::unique_ptr<Streams> mStreams;
  std::vector<float> mSamples;  // on their way to the encoder
  int64_t mSoundEnd = 0;        // frames taken so far
  bool mOpen = false;
  std::string mError;
};

}  // namespace iplug
