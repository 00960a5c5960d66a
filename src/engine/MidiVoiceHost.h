#pragma once

#include <array>
#include <cstdint>

#include "engine/MidiEventQueue.h"
#include "engine/VoiceAllocator.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

// What one MIDI channel has said last.
struct MidiChannelState {
  static constexpr uint8_t kNoData = 255;  // no data entry since the parameter was selected

  uint8_t rpnMsb = 0, rpnLsb = 0;
  uint8_t dataEntryMsb = 0, dataEntryLsb = 0;
  uint8_t pitchBendRange = 12;  // semitones
  float pitchBend = 0, pressure = 0, timbre = 0;
};

// Turns timed MIDI into voice events and renders the voices: a block is cut into spans wherever a
// message is due, so every note starts on its own frame. Understands bend ranges (RPN 0) and MPE
// zones (RPN 6). Every caller holds the engine lock.
class MidiVoiceHost {
 public:
  MidiVoiceHost();
  virtual ~MidiVoiceHost() = default;

  void SetSampleRateAndBlockSize(double sampleRate, int blockSize);
  void Reset();

  void DropQueuedMidi();  // only where its wheels and registered parameters are still counts

  void QueueMidiMessage(const iplug::IMidiMsg& message) { queue.Add(message); }
  // Adds the voices to the outputs. True when there was nothing to do: no message, no busy voice.
  bool ProcessBlock(double** inputs, double** outputs, int nFrames);
  // The same span by span: the messages of a frame; then the voices, until the next ones are due.
  int TakeMessages(int start, int nFrames);  // returns until which frame
  void PlaySpan(double** inputs, double** outputs, int start, int end);
  void EndSpans(int nFrames);

  void SetMpeZones(int channel, int memberCount);
  void SetChannelPitchBendRange(int channel, int semitones);

  iplug::SynthVoice* GetVoice(int index) const { return allocator.Voice(index); }
  int GetActiveVoiceCount() const { return allocator.ActiveVoices(); }
  bool AreVoicesActive() const { return voicesActive; }
  bool IsMidiQueueEmpty() const { return queue.IsEmpty(); }
  template <typename Function>
  void ForEachActiveVoice(Function&& function) {
    for (int i = 0; i < GetActiveVoiceCount(); ++i) function(*GetVoice(i));
  }

  VoiceAllocator allocator;
  MidiEventQueue queue;
  std::array<float, 128> velocityCurve, pressureCurve;
  std::array<MidiChannelState, kMidiChannels> channels;
  bool mpeEnabled = false;
  int defaultPitchBendRange = 12;  // semitones, for channels outside MPE

 protected:
  // Adds the busy voices' sound between two messages.
  virtual void RenderSpan(double** inputs, double** outputs, int start, int frames);
  // For what a channel says while nobody plays: its next notes begin with it.
  void RememberControls(const iplug::IMidiMsg& message) { ToVoiceEvent(message); }
  // Before notes start and voices render at a frame of the block. Returns for how many of the
  // coming frames they may do so.
  virtual int BeginSpan(int /*start*/, int frames) { return frames; }
  // Takes what selects or sets registered parameters, which doesn't reach the voices; else false.
  bool HandleRpn(const iplug::IMidiMsg& message);

  int64_t sampleTime = 0;  // frames since the last reset
  iplug::Relaxed<bool> voicesActive = false;

 private:
  struct ChannelSpan {
    int first, last;
  };

  VoiceEvent ToVoiceEvent(const iplug::IMidiMsg& message);
  void ApplyChannelValue(VoiceEvent& event, float MidiChannelState::*value, int channel);
  void SetStartControl(const VoiceEvent& event, int channel);
  ChannelSpan ZoneOf(int channel) const;

  // The master channels of the two MPE zones.
  static constexpr int kLowerMaster = 0, kUpperMaster = kMidiChannels - 1;
  static bool IsMaster(int channel) { return channel == kLowerMaster || channel == kUpperMaster; }

  int lowerZoneSize = 0, upperZoneSize = 0;  // channels with the master; 0: no zone
};

}  // namespace zarvine
