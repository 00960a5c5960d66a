#include "engine/VoiceAllocator.h"

#include <algorithm>
#include <stdexcept>
#include <tuple>

namespace zarvine {

using iplug::SynthVoice;
using iplug::VoiceControlRamp;

namespace {

constexpr size_t kAllKeys = kMidiChannels * kKeys;

template <typename Key>
bool Contains(const std::vector<Key>& keys, const Key& key) {
  return std::find(keys.begin(), keys.end(), key) != keys.end();
}

}  // namespace

VoiceAllocator::VoiceAllocator()
    : pitchFunction([](int32_t key) { return float(key - 69) / 12.0f; }) {
  heldKeys.reserve(kAllKeys);
  sustainedKeys.reserve(kAllKeys);
  voices.reserve(kMaxVoices);
  rampDrivers.reserve(kMaxVoices);
}

void VoiceAllocator::AddVoice(SynthVoice* voice) {
  if (VoiceCount() >= kMaxVoices) {
    throw std::runtime_error("VoiceAllocator: max voices exceeded!");
  }
  voices.push_back(voice);
  rampDrivers.emplace_back();
  for (VoiceControlRamp& input : voice->inputs) input.Clear();
  voice->key = voice->lastKey = -1;
  voice->zone = 0;
}

bool VoiceAllocator::MakeVoiceAhead() {
  if (VoiceCount() >= activeVoiceCount) return false;
  addVoice();
  return true;
}

void VoiceAllocator::SetSampleRate(double rate) {
  sampleRate = rate;
  noteGlideSamples = int32_t(rate * noteGlideTime);
  controlGlideSamples = int32_t(rate * controlGlideTime);
}

void VoiceAllocator::SetActiveVoiceCount(int count) {
  const int before = ActiveVoices();
  activeVoiceCount = count;
  for (int i = before; i < ActiveVoices(); ++i) {
    for (int k = 0; k < iplug::kVoiceInputs; ++k) {
      ControlRampDriver& driver = rampDrivers[i].inputs[k];
      driver.samplesRemaining = 0;
      voices[i]->inputs[k] = {driver.target, driver.target, 0};
    }
    rampDrivers[i].settled = true;
  }
  for (int i = std::max(count, 0); i < before; ++i) {
    if (voices[i]->GetBusy()) StopVoice(i);
  }
}

void VoiceAllocator::Reset() {
  heldKeys.clear();
  sustainedKeys.clear();
  rotationIndex = 0;
  memo.fill({});
  ReleaseAll();
}

template <typename Function>
void VoiceAllocator::ForEach(const VoiceMask& set, Function&& function) {
  if (set.none()) return;
  for (int i = 0; i < VoiceCount(); ++i) {
    if (set[i]) function(i);
  }
}

VoiceMask VoiceAllocator::VoicesMatching(const VoiceAddress& address) const {
  using Address = VoiceAddress;
  VoiceMask set;
  int newest = -1;
  for (int i = 0; i < ActiveVoices(); ++i) {
    const SynthVoice& voice = *voices[i];
    if (address.zone != Address::kAny && voice.zone != address.zone) continue;
    if (!(address.flags & Address::kWholeZone)) {
      if (address.channel != Address::kAny && voice.channel != address.channel) continue;
      if (address.key != Address::kAny && voice.key != address.key) continue;
      if ((address.flags & Address::kBusyOnly) && !voice.GetBusy()) continue;
    }
    set[i] = true;
    if (newest < 0 || voice.startTime > voices[newest]->startTime) newest = i;
  }
  if ((address.flags & Address::kNewestOnly) && !(address.flags & Address::kWholeZone)) {
    set.reset();
    if (newest >= 0) set[newest] = true;
  }
  return set;
}

void VoiceAllocator::Play(const VoiceEvent& event, int64_t time) {
  switch (event.action) {
    case VoiceAction::NoteOn:
      NoteOn(event, time);
      break;
    case VoiceAction::NoteOff:
      if (event.address.flags == VoiceAddress::kWholeZone) {
        ReleaseAll();
      } else {
        NoteOff(event, time);
      }
      break;
    case VoiceAction::EndReleases:
      for (int i = 0; i < ActiveVoices(); ++i) {
        if (voices[i]->GetBusy()) voices[i]->EndRelease();
      }
      break;
    case VoiceAction::PitchBend:
    case VoiceAction::Pressure:
    case VoiceAction::Timbre: {
      const int input = iplug::kVoicePitchBend + int(event.action) - int(VoiceAction::PitchBend);
      SendControlRamp(VoicesMatching(event.address), input, event.value, controlGlideSamples);
      break;
    }
    case VoiceAction::Sustain:
      HandleSustain(event, time);
      break;
    case VoiceAction::Controller:
      ForEach(VoicesMatching(event.address),
              [&](int i) { voices[i]->ApplyController(event.controller, event.value); });
      break;
    case VoiceAction::ProgramChange:
      ForEach(VoicesMatching(event.address),
              [&](int i) { voices[i]->SelectProgram(event.controller); });
      break;
    case VoiceAction::None:
      break;
  }
}

void VoiceAllocator::Advance(int spanFrames) {
  for (int i = 0; i < ActiveVoices(); ++i) AdvanceInputs(i, spanFrames);
}

void VoiceAllocator::AdvanceInputs(int index, int frames) {
  VoiceDrivers& drivers = rampDrivers[index];
  if (drivers.settled) return;
  bool settled = true;
  for (int k = 0; k < iplug::kVoiceInputs; ++k) {
    VoiceControlRamp& input = voices[index]->inputs[k];
    ControlRampDriver& driver = drivers.inputs[k];
    input.startValue = input.endValue;
    if (driver.samplesRemaining == 0) continue;
    settled = false;
    if (driver.jumps) input.startValue = driver.target;
    if (driver.samplesRemaining > frames) {
      input.endValue = input.startValue + frames * driver.changePerSample;
      input.rampEnd = frames;
      driver.samplesRemaining -= frames;
    } else {
      input.endValue = driver.target;
      input.rampEnd = driver.samplesRemaining;
      driver.samplesRemaining = 0;
    }
  }
  drivers.settled = settled;
}

void VoiceAllocator::Drive(int index, int input, double target, int samples) {
  ControlRampDriver& driver = rampDrivers[index].inputs[input];
  driver.target = target;
  driver.samplesRemaining = std::max(1, samples);
  driver.jumps = samples <= 1;
  driver.changePerSample =
      (target - voices[index]->inputs[input].endValue) / driver.samplesRemaining;
  rampDrivers[index].settled = false;
}

void VoiceAllocator::SendControlRamp(const VoiceMask& set, int input, double value, int samples) {
  ForEach(set, [&](int i) { Drive(i, input, value, samples); });
}

void VoiceAllocator::StartVoice(int index, const Key& key, double velocity, int64_t time) {
  SynthVoice& voice = *voices[index];
  const double pitch = pitchFunction(key.key + int32_t(pitchOffset));
  Drive(index, iplug::kVoiceGate, velocity, 1);
  Drive(index, iplug::kVoicePitch, pitch, noteGlideSamples);
  const auto& controls = startControls[key.channel % kMidiChannels];
  for (int input : {iplug::kVoicePitchBend, iplug::kVoicePressure, iplug::kVoiceTimbre}) {
    voice.inputs[input].Clear();
    Drive(index, input, controls[size_t(input - iplug::kVoicePitchBend)], 1);
  }
  pedalVoices[size_t(index)] = false;
  voice.startTime = time;
  voice.zone = key.zone;
  voice.channel = key.channel;
  voice.key = voice.lastKey = key.key;
  voice.Trigger(velocity, false);
}

void VoiceAllocator::StopVoice(int index) {
  Drive(index, iplug::kVoiceGate, 0, 1);
  SynthVoice& voice = *voices[index];
  voice.key = -1;
  if (voice.GetBusy()) voice.Release();  // a free one would take it for a note that ends
}

void VoiceAllocator::StopVoices(const VoiceMask& set) {
  ForEach(set, [&](int i) { StopVoice(i); });
}

void VoiceAllocator::ReleaseAll() {
  heldKeys.clear();
  sustainedKeys.clear();
  sustainDown = false;
  for (int i = 0; i < VoiceCount(); ++i) StopVoice(i);
}

int VoiceAllocator::FindVoice(int key, int64_t time) {
  const int count = addVoice ? activeVoiceCount : ActiveVoices();
  if (count <= 0) return -1;
  int found = VoiceOfSameMoment(key, time, count);
  if (found < 0) {
    found = FreeVoice(count);
    if (found < 0) found = OldestVoice(key);
    if (IsKey(key)) memo[key] = {found, time};
  }
  if (rotateVoices) rotationIndex = found + 1;
  return found;
}

// A second note-on of one key at one frame goes to the voice that plays it already.
int VoiceAllocator::VoiceOfSameMoment(int key, int64_t time, int count) const {
  if (!IsKey(key)) return -1;
  const LastChoice& last = memo[key];
  if (last.time != time || last.voice < 0 || last.voice >= count) return -1;
  const SynthVoice& voice = *voices[last.voice];
  return voice.key == key || voice.lastKey == key ? last.voice : -1;
}

// A voice that is silent, or else the oldest whose key was let go.
int VoiceAllocator::FreeVoice(int count) {
  int released = -1;
  for (int i = 0; i < count; ++i) {
    const int index = (rotationIndex + i) % count;
    if (index == VoiceCount()) addVoice();
    const SynthVoice& voice = *voices[index];
    if (!voice.GetBusy()) return index;
    if (voice.key != -1) continue;
    if (released < 0 || voice.startTime < voices[released]->startTime) released = index;
  }
  return released;
}

// What the pedal alone holds ends before what a finger holds, and other keys before the new one.
int VoiceAllocator::OldestVoice(int newKey) const {
  const auto place = [&](int index) {
    const SynthVoice& voice = *voices[index];
    return std::tuple(!pedalVoices[size_t(index)], voice.lastKey == newKey, voice.startTime);
  };
  int oldest = 0;
  for (int i = 1; i < ActiveVoices(); ++i) {
    if (place(i) < place(oldest)) oldest = i;
  }
  return oldest;
}

bool VoiceAllocator::Plays(int index, const Key& key) const {
  const SynthVoice& voice = *voices[index];
  return voice.key >= 0 && Key{voice.zone, voice.channel, uint8_t(voice.key)} == key;
}

// The voice that leaves the last held key for a new one, or -1.
int VoiceAllocator::GlidingVoice() const {
  int gliding = -1;
  for (int i = 0; !heldKeys.empty() && i < ActiveVoices(); ++i) {
    const SynthVoice& voice = *voices[i];
    if (!Plays(i, heldKeys.back()) || !voice.GetBusy()) continue;
    if (gliding < 0 || voice.startTime >= voices[gliding]->startTime) gliding = i;
  }
  return gliding;
}

void VoiceAllocator::NoteOn(const VoiceEvent& event, int64_t time) {
  const Key key{event.address.zone, event.address.channel, event.address.key};
  if (!IsKey(key.key)) return;

  if (polyMode == PolyMode::MonoAll) {
    ForEach(VoicesMatching({key.zone}), [&](int i) { StartVoice(i, key, event.value, time); });
    sustainedKeys.clear();
  } else {
    int index = polyMode == PolyMode::Legato ? GlidingVoice() : -1;
    if (index < 0) index = FindVoice(key.key, time);
    if (index >= 0) StartVoice(index, key, event.value, time);
  }

  if (std::erase(heldKeys, key) == 0) legatoVelocity = std::min(legatoVelocity, event.value);
  heldKeys.push_back(key);
  if (!Contains(sustainedKeys, key)) sustainedKeys.push_back(key);
}

void VoiceAllocator::ReturnTo(int index, const Key& key, int64_t time) {
  StartVoice(index, key, legatoVelocity, time);
}

void VoiceAllocator::NoteOff(const VoiceEvent& event, int64_t time) {
  const Key key{event.address.zone, event.address.channel, event.address.key};
  std::erase(heldKeys, key);
  if (heldKeys.empty()) legatoVelocity = 1;
  if (voices.empty()) return;
  if (sustainDown) pedalVoices |= VoicesMatching(event.address);
  if (polyMode == PolyMode::MonoAll) return EndInUnison(key.zone, time);
  if (polyMode == PolyMode::Legato)
    EndLegato(VoicesMatching(event.address), time);
  else if (!sustainDown)  // else the voice keeps its key and sounds on
    EndPoly(VoicesMatching(event.address), time);
  if (!sustainDown) std::erase(sustainedKeys, key);
}

void VoiceAllocator::EndPoly(const VoiceMask& ended, int64_t time) {
  if (ActiveVoices() != 1 || heldKeys.empty()) return StopVoices(ended);
  if (!Plays(0, heldKeys.back())) ReturnTo(0, heldKeys.back(), time);
}

// The first of those that end returns to the last key still held.
void VoiceAllocator::EndLegato(VoiceMask ended, int64_t time) {
  if (!heldKeys.empty() && GlidingVoice() < 0) {
    for (int i = 0; i < ActiveVoices(); ++i) {
      if (!ended[i]) continue;
      ReturnTo(i, heldKeys.back(), time);
      ended[i] = false;
      break;
    }
  }
  if (!heldKeys.empty() || !sustainDown) StopVoices(ended);
}

void VoiceAllocator::EndInUnison(uint8_t zone, int64_t time) {
  const VoiceMask all = VoicesMatching({zone});
  const Key* next = nullptr;
  if (!heldKeys.empty()) {
    next = &heldKeys.back();
    if (!Plays(0, *next) && sustainDown) sustainedKeys.assign(1, *next);
  } else if (!sustainDown) {
    StopVoices(all);
  } else if (!sustainedKeys.empty()) {
    next = &sustainedKeys.back();
  }
  if (next && !Plays(0, *next)) {
    ForEach(all, [&](int i) { ReturnTo(i, *next, time); });
  }
}

void VoiceAllocator::HandleSustain(const VoiceEvent& event, int64_t time) {
  sustainDown = event.value >= 0.5f;
  if (sustainDown) return;
  std::erase_if(sustainedKeys, [&](const Key& key) { return !Contains(heldKeys, key); });
  // In a legato oscillator one voice goes on, though others may have its key, too.
  const int gliding = polyMode == PolyMode::Legato ? GlidingVoice() : -1;
  VoiceMask ended;
  ForEach(VoicesMatching({event.address.zone}), [&](int i) {
    const auto isPlayed = [&](const Key& key) { return Plays(i, key); };
    const bool goesOn =
        gliding >= 0 ? i == gliding : std::any_of(heldKeys.begin(), heldKeys.end(), isPlayed);
    ended[i] = voices[i]->key >= 0 && !goesOn;
  });
  if (ended.none()) return;
  polyMode == PolyMode::Poly ? EndPoly(ended, time) : StopVoices(ended);
}

}  // namespace zarvine
