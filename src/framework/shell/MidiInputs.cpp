#include "framework/shell/MidiInputs.h"

#include <algorithm>

#include "framework/core/Clock.h"

namespace iplug {

void MidiInputs::Open(const std::optional<std::vector<std::string>>& names) {
  Close();
  std::vector<std::string> inputs = mBackend->Inputs();
  if (names) {
    std::erase_if(inputs, [&](const std::string& input) {
      return std::find(names->begin(), names->end(), input) == names->end();
    });
  }
  for (size_t i = 0; i < std::min(inputs.size(), kMostInputs); ++i) {
    mBackend->Open(inputs[i], [&ring = mRings[i]](const uint8_t* bytes, size_t count) {
      if (count < 1 || count > 3) return;  // system exclusive
      const auto byte = [&](size_t k) { return k < count ? bytes[k] : uint8_t(0); };
      ring.Push({Now(), {0, byte(0), byte(1), byte(2)}});
    });
  }
}

void MidiInputs::Close() { mBackend->Close(); }

std::span<const IMidiMsg> MidiInputs::Take(int frames, double sampleRate) {
  const int64_t start = Now();
  size_t count = 0;
  TimedMessage timed;
  for (auto& ring : mRings) {
    while (count < mTaken.size() && ring.Pop(timed)) {
      const double offset = double(timed.time - mLastStart) * 1e-9 * sampleRate;
      timed.message.offset = int32_t(std::clamp(offset, 0.0, double(frames - 1)));
      mTaken[count++] = timed.message;
    }
  }
  mLastStart = start;
  return {mTaken.data(), count};
}

}  // namespace iplug
