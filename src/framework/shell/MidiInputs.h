#pragma once

#include <array>
#include <bitset>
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
  ~MidiInputs() { Open(std::vector<std::string>()); }

  std::vector<std::string> Names();
  // All inputs, or those of the names. Those that are open stay so.
  void Open(std::optional<std::vector<std::string>> names);
  // Now and then: also opens those of them that are plugged in later, or again.
  void Follow();

  // Audio thread, at the start of each buffer: what came in since the last one, each message as far
  // into the new buffer as it came after the last one's start. So all are one buffer late, but
  // evenly so. Valid until the next call.
  std::span<const IMidiMsg> Take(int frames, double sampleRate);

 private:
  static constexpr size_t kRingSize = 512;
  static constexpr int kHeldParts = 128 + 128 + 3;  // keys, pressure on each, and what all share
  struct TimedMessage {
    int64_t time = 0;  // of arrival, ns
    IMidiMsg message;
  };
  // An input that is open, or room for one. Each has a driver thread of its own.
  struct Line {
    std::optional<int> input;  // its id
    SpscRing<TimedMessage, kRingSize> ring;
    std::bitset<16 * kHeldParts> held;  // by hands and feet, by channel

    void Send(const IMidiMsg& message);
    void ReleaseAll();
  };

  void OpenWanted();

  std::unique_ptr<MidiBackend> mBackend;
  std::optional<std::vector<std::string>> mWanted;
  std::array<Line, 32> mLines;
  std::array<IMidiMsg, 2048> mTaken;
  int64_t mLastStart = 0;  // ns; audio thread
};

}  // namespace iplug
