#include "framework/shell/MidiInputs.h"

#include <algorithm>

#include "framework/core/Clock.h"

namespace iplug {

namespace {
constexpr uint8_t kSustain = 64;
constexpr int64_t kOldest = 500'000'000;  // ns; earlier keys, without a device, are past
}  // namespace

void MidiInputs::Line::Send(const IMidiMsg& message) {
  const size_t channel = size_t(message.Channel());
  const size_t key = channel * 128 + (message.data1 & 127);
  const bool isKey = message.IsNoteOn() || message.IsNoteOff();
  const bool isPedal = message.Kind() == IMidiMsg::kController && message.data1 == kSustain;
  // Nobody takes them while no device plays. What ends a note finds room all the same, or the note
  // would sound for ever.
  const bool endsNotes =
      (message.IsNoteOff() && held[key]) || (isPedal && message.data2 < 64 && pedals[channel]);
  if (!endsNotes && ring.Count() >= kRingSize / 2) return;
  if (isKey) held[key] = message.IsNoteOn();
  if (isPedal) pedals[channel] = message.data2 >= 64;
  ring.Push({Now(), message});
}

// What was held when a keyboard is pulled out would sound for ever.
void MidiInputs::Line::ReleaseAll() {
  for (int key = 0; key < int(held.size()); ++key) {
    if (held[size_t(key)]) Send(IMidiMsg::Make(IMidiMsg::kNoteOff, key / 128, key % 128, 0));
  }
  for (int channel = 0; channel < int(pedals.size()); ++channel) {
    if (!pedals[size_t(channel)]) continue;
    Send(IMidiMsg::Make(IMidiMsg::kController, channel, kSustain, 0));
  }
}

std::vector<std::string> MidiInputs::Names() {
  std::vector<std::string> names;
  for (const MidiInput& input : mBackend->Inputs()) names.push_back(input.name);
  return names;
}

void MidiInputs::Open(std::optional<std::vector<std::string>> names) {
  mWanted = std::move(names);
  mBackend->HasNews();
  OpenWanted();
}

void MidiInputs::Follow() {
  if (mBackend->HasNews()) OpenWanted();
}

void MidiInputs::OpenWanted() {
  std::vector<MidiInput> inputs = mBackend->Inputs();
  std::erase_if(inputs, [this](const MidiInput& input) {
    return mWanted && std::find(mWanted->begin(), mWanted->end(), input.name) == mWanted->end();
  });
  for (Line& line : mLines) {
    if (!line.input) continue;
    const auto isIt = [&line](const MidiInput& input) { return input.id == *line.input; };
    if (std::erase_if(inputs, isIt) > 0) continue;  // open already
    mBackend->Close(*line.input);
    line.ReleaseAll();
    line.input.reset();
  }
  for (const MidiInput& input : inputs) {
    const auto line = std::find_if(mLines.begin(), mLines.end(),
                                   [](const Line& candidate) { return !candidate.input; });
    if (line == mLines.end()) return;
    const auto take = [&line = *line](const uint8_t* bytes, size_t count) {
      if (count < 1 || count > 3) return;  // system exclusive
      const auto byte = [&](size_t i) { return i < count ? bytes[i] : uint8_t(0); };
      line.Send({0, byte(0), byte(1), byte(2)});
    };
    if (mBackend->Open(input, take)) line->input = input.id;
  }
}

std::span<const IMidiMsg> MidiInputs::Take(int frames, double sampleRate) {
  const int64_t start = Now();
  size_t count = 0;
  TimedMessage timed;
  for (Line& line : mLines) {
    while (count < mTaken.size() && line.ring.Pop(timed)) {
      if (timed.message.IsNoteOn() && start - timed.time > kOldest) continue;
      const double offset = double(timed.time - mLastStart) * 1e-9 * sampleRate;
      timed.message.offset = int32_t(std::clamp(offset, 0.0, double(frames - 1)));
      mTaken[count++] = timed.message;
    }
  }
  mLastStart = start;
  return {mTaken.data(), count};
}

}  // namespace iplug
