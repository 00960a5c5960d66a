#include "media/AudioFileDecoder.h"

#include <unistd.h>

#include <new>

#include "framework/media/AudioDecoder.h"

namespace zarvine {

namespace {

constexpr char kTooLong[] = "It is too long for the memory.";
constexpr size_t kShareOfMemory = 4;  // the buffer grows by moving into a larger one

}  // namespace

size_t MostSamplesInMemory() {
  const size_t bytes = size_t(sysconf(_SC_PHYS_PAGES)) * size_t(sysconf(_SC_PAGESIZE));
  return bytes / sizeof(float) / kShareOfMemory;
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
        reason = kTooLong;
        break;
      }
      audio.samples.insert(audio.samples.end(), piece.begin(), piece.end());
    }
    if (reason.empty()) reason = decoder.Error();
    if (reason.empty()) result = std::move(audio);
  } catch (const std::bad_alloc&) {
    reason = kTooLong;
  }
  if (error) *error = reason;
  return reason.empty();
}

}  // namespace zarvine
