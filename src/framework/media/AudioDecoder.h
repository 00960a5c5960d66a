#pragma once

#include <memory>
#include <string>
#include <vector>

namespace iplug {

class SoundSource;

// Reads the first sound of any audio or video file from its start to its end. One thread at a time.
class AudioDecoder {
 public:
  explicit AudioDecoder(const std::string& path);
  ~AudioDecoder();
  AudioDecoder(const AudioDecoder&) = delete;
  AudioDecoder& operator=(const AudioDecoder&) = delete;

  bool Ok() const { return mSource != nullptr; }
  int Channels() const;  // in the file's own order
  int Rate() const;      // Hz, the file's own
  // How long the file says that it is, to make room; 0: it doesn't.
  int64_t ToldFrames() const;

  // The next interleaved samples in the place of the old; full scale is 1, floats may pass it.
  // False at the end and after a failure.
  bool Read(std::vector<float>& samples);

  // A sentence for people: why the file can't be opened, or can't be read to its end. Else "".
  const std::string& Error() const { return mError; }

 private:
  std::string mError;
  std::unique_ptr<SoundSource> mSource;
  int64_t mFrames = 0;  // that were read
};

}  // namespace iplug
