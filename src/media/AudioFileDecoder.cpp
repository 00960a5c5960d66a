#include "media/AudioFileDecoder.h"

#include <new>

#include "framework/media/AudioDecoder.h"
#include "framework/os/Memory.h"

namespace zarvine {

namespace {

constexpr size_t kShareOfMemory = 2;
constexpr size_t kCopies = 2;  // the buffer grows by moving into a larger one

}  // namespace

size_t MostSamplesInMemory() {
  return iplug::FreeMemory() / sizeof(float) / kCopies / kShareOfMemory;
}

bool DecodeAudioFile(const std::string& path, DecodedAudio& result, std::string* error,
                     const std::atomic<bool>* stop, size_t mostSamples) {
  result = {};
  std::string reason;
  try {
    iplug::AudioDecoder decoder(path);
    DecodedAudio audio{{}, decoder.Channels(), double(decoder.Rate())};
    for (std::vector<float> piece; decoder.Read(piece);) {
      if (stop && *stop) return false;
      if (audio.samples.size() + piece.size() > mostSamples) {
        reason = kTooLongForMemory;
        break;
      }
      audio.samples.insert(audio.samples.end(), piece.begin(), piece.end());
    }
    if (reason.empty()) reason = decoder.Error();
    if (reason.empty()) result = std::move(audio);
  } catch (const std::bad_alloc&) {
    reason = kTooLongForMemory;
  }
  if (error) *error = reason;
  return reason.empty();
}

}  // namespace zarvine
