#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "framework/shell/AudioBackend.h"

namespace iplug {

// Carries the sound of an input-only stream to the main stream, whose device has a clock and maybe
// a rate of its own. One thread writes, one reads, and neither ever waits: when the reader stands
// still, new frames are dropped; when it has fallen behind, it skips the old ones.
class InputRing {
 public:
  // `streamChannels` come in, `pluginInputs` go out: a channel that the stream lacks repeats the
  // first one, so a mono microphone feeds both sides.
  InputRing(int pluginInputs, int streamChannels, int sampleRate, SampleFormat format);

  // Channels one after the other. `age`: seconds since the first frame was recorded.
  void Write(const void* samples, int frames, double age = 0);
  // One block of `frames` for each plug-in input, at the main stream's rate. Silence where not
  // enough has come in.
  void Read(double* output, int frames, double streamSampleRate);
  double Age() const;  // of what is read next, in seconds

 private:
  template <typename Sample>
  void WriteSamples(const Sample* samples, int frames);
  // `wanted`: frames that should wait.
  void Begin(double wanted);
  double Pull(double wanted) const;  // how much faster to read, as a part of the speed

  const int pluginInputs, ringChannels;
  const int64_t ringCapacity;  // frames
  const double inputSampleRate;
  const SampleFormat inputFormat;
  std::vector<double> ringSamples;  // ringCapacity frames of each plug-in input
  // Frames written and read since the start; each has one writer.
  std::atomic<int64_t> ringWrite{0}, ringRead{0};
  std::atomic<int> writtenFrames{0};  // at once, the last time
  std::atomic<double> startTime{0};   // seconds; when the first frame was recorded

  // ---- The reader
  double readFraction = 0;      // how far it is on its way from one frame to the next
  bool runs = false;            // enough has come in; false again after a gap
  double silentSeconds = 1e9;   // in this gap; for ever before the first sound
  double waiting = 0;           // frames, on average
  double spareSeconds = 0.003;  // for late writers; more after each gap that they made
};

}  // namespace iplug
