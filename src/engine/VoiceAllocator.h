#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <functional>
#include <vector>

#include "dsp/Slots.h"
#include "dsp/voice/SynthVoice.h"

namespace zarvine {

inline constexpr int kMaxVoices = 254;
inline constexpr int kMidiChannels = 16;
using VoiceMask = std::bitset<256>;  // over voice indices

// Which voices an event means; kAny in a field leaves that field open.
struct VoiceAddress {
  static constexpr uint8_t kAny = 255;
  enum Flags : uint8_t { kBusyOnly = 1, kNewestOnly = 2, kWholeZone = 4 };

  uint8_t zone = 0, channel = kAny, key = kAny, flags = 0;
};

enum class VoiceAction : int32_t {
  None,
  NoteOn,
  NoteOff,
  EndReleases,
  PitchBend,
  Pressure,
  Timbre,
  Sustain,
  Controller,
  ProgramChange
};

struct VoiceEvent {
  VoiceAddress address;
  VoiceAction action = VoiceAction::None;
  int32_t controller = 0;
  float value = 0;
};

enum class PolyMode : int32_t {
  Poly = 0,
  MonoAll = 1,  // every voice of the zone plays the one note
  Legato = 2    // one voice glides between the held keys
};

// Decides which voice plays which note and drives the voices' control inputs as linear ramps, so
// that notes and controllers land on their frames. Runs under the engine lock; a span allocates
// nothing.
class VoiceAllocator {
 public:
  VoiceAllocator();

  // The voice stays its owner's. Allocates nothing; throws beyond kMaxVoices.
  void AddVoice(iplug::SynthVoice* voice);
  void SetActiveVoiceCount(int count);
  void SetSampleRate(double rate);

  // What happens at the start of the coming span; `time` is the running frame count there.
  void Play(const VoiceEvent& event, int64_t time);
  void Advance(int spanFrames);  // then: moves the voices' control inputs over the span
  // Forgets held keys and releases every voice.
  void Reset();

  VoiceMask VoicesMatching(const VoiceAddress& address) const;
  void NoteOn(const VoiceEvent& event, int64_t time);
  void NoteOff(const VoiceEvent& event, int64_t time);
  int FindVoice(int key, int64_t time);  // -1 without voices
  void ReleaseAll();
  // For blocks in which nothing plays: adds one of the voices that the polyphony allows. Their
  // memory is new, and a chord that needs many at once would wait for it. False when there are all.
  bool MakeVoiceAhead();

  int VoiceCount() const { return int(voices.size()); }
  int ActiveVoices() const { return std::min(activeVoiceCount, VoiceCount()); }
  iplug::SynthVoice* Voice(int index) const { return voices[index]; }

  int32_t activeVoiceCount = 64;  // polyphony; change it by SetActiveVoiceCount
  // Adds one more for a new note. Null: there are all voices already.
  std::function<void()> addVoice;
  PolyMode polyMode = PolyMode::Poly;
  std::function<float(int32_t key)> pitchFunction;    // octaves relative to A4
  double pitchOffset = 0;                             // semitones, whole ones count
  double noteGlideTime = 0, controlGlideTime = 0.01;  // seconds
  bool rotateVoices = true;
  // What the notes of a channel begin with: bend, pressure and timbre.
  std::array<std::array<float, 3>, kMidiChannels> startControls{};

 private:
  // Moves one control input of a voice towards its target.
  struct ControlRampDriver {
    double target = 0, changePerSample = 0;
    int32_t samplesRemaining = 0;
    bool jumps = false;  // at once
  };
  struct VoiceDrivers {
    ControlRampDriver inputs[iplug::kVoiceInputs];
    bool settled = true;  // nothing moves and every input holds one value
  };
  // A key of one channel: MPE controllers, or the player beside the arrangement, can hold the same
  // one on several.
  struct Key {
    uint8_t zone = 0, channel = 0, key = 0;
    bool operator==(const Key&) const = default;
  };
  struct LastChoice {
    int32_t voice = -1;
    int64_t time = -1;
  };

  void Drive(int index, int input, double target, int samples);
  void SendControlRamp(const VoiceMask& set, int input, double value, int samples);
  void StartVoice(int index, const Key& key, double velocity, int64_t time);
  void StopVoices(const VoiceMask& set);
  void StopVoice(int index);
  void ReturnTo(int index, const Key& key, int64_t time);
  bool Plays(int index, const Key& key) const;
  int GlidingVoice() const;
  // What a note-off does in each mode.
  void EndPoly(const VoiceMask& ended, int64_t time);
  void EndLegato(VoiceMask ended, int64_t time);
  void EndInUnison(uint8_t zone, int64_t time);
  void HandleSustain(const VoiceEvent& event, int64_t time);
  void AdvanceInputs(int index, int frames);
  int VoiceOfSameMoment(int key, int64_t time, int count) const;
  int FreeVoice(int count);
  int OldestVoice(int newKey) const;
  template <typename Function>
  void ForEach(const VoiceMask& set, Function&& function);

  std::vector<iplug::SynthVoice*> voices;
  std::vector<VoiceDrivers> rampDrivers;
  VoiceMask pedalVoices;           // whose key was let go while the pedal was down
  std::vector<Key> heldKeys;       // in order of arrival
  std::vector<Key> sustainedKeys;  // started and not yet let go by key and pedal
  std::array<LastChoice, kKeys> memo;
  int32_t noteGlideSamples = 0, controlGlideSamples = 0;
  double sampleRate = 0;
  int32_t rotationIndex = 0;  // where the search for a free voice starts
  bool sustainDown = false;
  float legatoVelocity = 1;  // lowest since no key was held; for returns to a held key
};

}  // namespace zarvine
