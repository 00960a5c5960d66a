#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace iplug {

// A sound that one of the libraries reads from its start to its end.
class SoundSource {
 public:
  virtual ~SoundSource() = default;
  // The next interleaved samples in the place of the old. False at the end and after a failure,
  // with a sentence in `error`.
  virtual bool Read(std::vector<float>& samples, std::string& error) = 0;

  int channels = 0, rate = 0;
  int64_t frames = 0;  // as the file tells; 0: unknown
};

// WAV and OGG with what libsndfile reads exactly. Null: it is something else, or broke off.
std::unique_ptr<SoundSource> OpenSampledSound(const std::string& path);
// The first sound of everything else. Null with an error.
std::unique_ptr<SoundSource> OpenCodedSound(const std::string& path, std::string& error);

}  // namespace iplug
