#include "media/AudioFileDecoder.h"

#include <new>

#include "framework/media/AudioDecoder.h"

namespace zarvine {

bool DecodeAudioFile(const std::string& path, DecodedAudio& result, std::string* error,
                     const std::atomic<bool>* stop) {
  result = {};
  std::string reason;
  try {
    iplug::AudioDecoder decoder(path);
    DecodedAudio audio{{}, decoder.Channels(), double(decoder.Rate())};
    for (std::vector<float> piece; decoder.Read(piece);) {
      if (stop && *stop) return false;
      audio.samples.insert(audio.samples.end(), piece.begin(), piece.end());
    }
    reason = decoder.Error();
    if (reason.empty()) result = std::move(audio);
  } catch (const std::bad_alloc&) {
    reason = "It is too long for the memory.";
  }
  if (error) *error = reason;
  return reason.empty();
}

}  // namespace zarvine
