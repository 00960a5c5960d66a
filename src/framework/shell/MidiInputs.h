#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "framework/core/IMidiMsg.h"
#include "framework/core/SpscRing.h"
#include "framework/shell/MidiBackend.h"

namespace iplug {

// Brings what MIDI devices send to the audio thread. UI thread, except Take.
class MidiInputs {
 public:
  explicit MidiInputs(std::unique_ptr<MidiBackend> backend) : mBackend(std::move(backend)) {}
  ~MidiInputs() { Close(); }

  std::vector<std::string> Names() { return mBackend->Inputs(); }
  // All inputs, or those of the names that are there.
  void Open(const std::optional<std::vector<std::string>>& names);
  void Close();

  // Audio thread, at the start of each buffer: what came in since the last one, each message as far
  // into the new buffer as it came after the last one's start. So all are one buffer late, but
  // evenly so. Valid until the next call.
  std::span<const IMidiMsg> Take(int frames, double sampleRate);

 private:
  struct TimedMessage {
    int64_t time = 0;  // of arrival, ns
    IMidiMsg message;
  };
  static constexpr size_t kMostInputs = 32;

  std::unique_ptr<MidiBackend> mBackend;
  // One for each open input, because each has a driver thread of its own.
  std::array<SpscRing<TimedMessage, 512>, kMostInputs> mRings;
  std::array<IMidiMsg, 2048> mTaken;
  int64_t mLastStart = 0;  // ns; audio thread
};

}  // namespace iplug
