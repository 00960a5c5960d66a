#pragma once

#include <cstdint>
#include <string>

namespace iplug {

// Writes a WAV file of interleaved samples. The same samples always give the same bytes.
class WavWriter {
 public:
  enum class Format { Pcm16, Float32 };
  WavWriter(const std::string& path, int rate, int channels, Format format);
  // Goes on with a file that was closed, after its first `frames`; what follows them is replaced.
  WavWriter(const std::string& path, uint64_t frames);
  ~WavWriter();
  WavWriter(const WavWriter&) = delete;
  WavWriter& operator=(const WavWriter&) = delete;

  bool Ok() const { return mFile != nullptr; }  // false: the file could not be opened
  // Returns the frames taken: fewer when the disk is full or the file would pass 4 GB.
  uint64_t Write(const int16_t* samples, uint64_t frames);
  uint64_t Write(const float* samples, uint64_t frames);
  bool Close();  // true only when everything was written

 private:
  void Open(void* info, int mode);
  template <typename Sample, typename WriteFrames>
  uint64_t WriteWith(WriteFrames writeFrames, const Sample* samples, uint64_t frames);

  void* mFile = nullptr;
  int mDescriptor = -1;
  uint64_t mRoom = 0;  // frames that still fit
  bool mGood = true;
};

}  // namespace iplug
