#pragma once

#include <atomic>
#include <string>
#include <vector>

namespace zarvine {

// A whole sound in memory.
struct DecodedAudio {
  std::vector<float> samples;  // interleaved, in the file's own order of channels
  int channels = 0;
  double sampleRate = 44100;  // Hz, the file's own

  int Frames() const { return channels > 0 ? int(samples.size() / size_t(channels)) : 0; }
};

constexpr char kTooLongForMemory[] = "It is too long for the memory.";

// Hours of silence fit into a small file, and who takes more memory than there is gets killed: a
// sound may need half of what is free.
size_t MostSamplesInMemory();

// Appends the mean of the channels of each interleaved frame.
void AppendMean(const std::vector<float>& interleaved, int channels, std::vector<float>& mono);

enum class Channels { kAll, kMean };

// The first sound of any audio or video file, at least one frame. Any thread but the audio thread.
// False when it can't be read whole; `result` is empty then, and `error`, if there is one, says
// why. Another thread can make `stop` true when nobody waits for it any more.
bool DecodeAudioFile(const std::string& path, DecodedAudio& result, std::string* error = nullptr,
                     const std::atomic<bool>* stop = nullptr, Channels channels = Channels::kAll,
                     size_t mostSamples = MostSamplesInMemory());

}  // namespace zarvine
