#include "framework/shell/MidiInputs.h"

#include <algorithm>

#include "framework/core/Clock.h"

namespace iplug {

namespace {

constexpr int64_t kOldest = 500'000'000;  // ns; earlier keys, without a device, are past
constexpr int kSustain = 64;
constexpr int kCentre = 64;

// What is held on a channel: its keys, then these.
constexpr int kKeyPressure = 128, kPedal = 256, kWheel = 257, kPressure = 258;

struct Hold {
  int part = -1;  // none
  bool ends = false;
};

Hold HoldOf(const IMidiMsg& message) {
  const int data1 = message.data1 & 127, data2 = message.data2 & 127;
  if (message.IsNoteOn() || message.IsNoteOff()) return {data1, message.IsNoteOff()};
  switch (message.Kind()) {
    case IMidiMsg::kPolyPressure:
      return {kKeyPressure + data1, data2 == 0};
    case IMidiMsg::kController:
      if (data1 == kSustain) return {kPedal, data2 < 64};
      break;
    case IMidiMsg::kPitchBend:
      return {kWheel, data1 == 0 && data2 == kCentre};
    case IMidiMsg::kChannelPressure:
      return {kPressure, data1 == 0};
  }
  return {};
}

IMidiMsg EndOf(int channel, int part) {
  switch (part) {
    case kPedal:
      return IMidiMsg::Make(IMidiMsg::kController, channel, kSustain, 0);
    case kWheel:
      return IMidiMsg::Make(IMidiMsg::kPitchBend, channel, 0, kCentre);
    case kPressure:
      return IMidiMsg::Make(IMidiMsg::kChannelPressure, channel, 0, 0);
  }
  const bool isKey = part < kKeyPressure;
  return IMidiMsg::Make(isKey ? IMidiMsg::kNoteOff : IMidiMsg::kPolyPressure, channel, part % 128,
                        0);
}

}  // namespace

void MidiInputs::Line::Send(const IMidiMsg& message) {
  const Hold hold = HoldOf(message);
  const size_t place = size_t(message.Channel() * kHeldParts + std::max(hold.part, 0));
  // Nobody takes them while no device plays. What lets go finds room all the same, or a note would
  // sound for ever, and all keys stay out of tune.
  const bool letsGo = hold.ends && held[place];
  if (!letsGo && ring.Count() >= kRingSize / 2) return;
  if (hold.part >= 0) held[place] = !hold.ends;
  ring.Push({Now(), message});
}

// What was held when a keyboard is pulled out would be held for ever.
void MidiInputs::Line::ReleaseAll() {
  for (int place = 0; place < int(held.size()); ++place) {
    if (held[size_t(place)]) Send(EndOf(place / kHeldParts, place % kHeldParts));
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
