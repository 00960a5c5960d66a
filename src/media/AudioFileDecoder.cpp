#include "media/AudioFileDecoder.h"

#include <algorithm>
#include <new>
#include <numeric>

#include "framework/media/AudioDecoder.h"
#include "framework/os/Memory.h"

namespace zarvine {

namespace {

constexpr size_t kShareOfMemory = 2;
constexpr size_t kCopies = 2;  // where a file doesn't tell its length, and the buffer grows

// The whole sound at once: a buffer that grows is there twice each time.
void MakeRoom(const iplug::AudioDecoder& decoder, size_t mostSamples, DecodedAudio& audio) {
  const size_t told = size_t(std::max<int64_t>(decoder.ToldFrames(), 0)) * size_t(audio.channels);
  audio.samples.reserve(std::min(told, mostSamples));
}

// A damaged file may have told far too much.
void GiveRoomBack(std::vector<float>& samples) {
  if (samples.capacity() / 2 > samples.size()) samples.shrink_to_fit();
}

}  // namespace

size_t MostSamplesInMemory() {
  return iplug::FreeMemory() / sizeof(float) / kCopies / kShareOfMemory;
}

void AppendMean(const std::vector<float>& interleaved, int channels, std::vector<float>& mono) {
  const auto step = size_t(channels);
  for (size_t i = 0; i + step <= interleaved.size(); i += step) {
    const float* frame = interleaved.data() + i;
    mono.push_back(float(std::accumulate(frame, frame + step, 0.0) / channels));
  }
}

bool DecodeAudioFile(const std::string& path, DecodedAudio& result, std::string* error,
                     const std::atomic<bool>* stop, Channels channels, size_t mostSamples) {
  result = {};
  std::string reason;
  try {
    iplug::AudioDecoder decoder(path);
    const bool isMixed = channels == Channels::kMean && decoder.Channels() > 1;
    DecodedAudio audio{{}, isMixed ? 1 : decoder.Channels(), double(decoder.Rate())};
    MakeRoom(decoder, mostSamples, audio);
    for (std::vector<float> piece, mono; decoder.Read(piece);) {
      if (stop && *stop) return false;
      if (isMixed) {
        mono.clear();
        AppendMean(piece, decoder.Channels(), mono);
        piece.swap(mono);
      }
      if (audio.samples.size() + piece.size() > mostSamples) {
        reason = kTooLongForMemory;
        break;
      }
      audio.samples.insert(audio.samples.end(), piece.begin(), piece.end());
    }
    GiveRoomBack(audio.samples);
    if (reason.empty()) reason = decoder.Error();
    if (reason.empty() && audio.samples.empty()) reason = "It holds no sound.";
    if (reason.empty()) result = std::move(audio);
  } catch (const std::bad_alloc&) {
    reason = kTooLongForMemory;
  }
  if (error) *error = reason;
  return reason.empty();
}

}  // namespace zarvine
