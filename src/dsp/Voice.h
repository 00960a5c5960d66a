#pragma once

#include <cstdint>
#include <span>

#include "dsp/EnvelopeGenerator.h"
#include "dsp/LfoGenerator.h"
#include "dsp/MultiModeFilter.h"
#include "dsp/NoteTail.h"
#include "dsp/OscillatorState.h"
#include "dsp/SynthVoice.h"

namespace zarvine {

constexpr int kMaxUnison = 64;
struct VoiceExtras;

// One voice of an oscillator: plays a note with the oscillator's waveform, unison, filter,
// envelopes, LFOs and effects, and adds it to the oscillator's output and to what the oscillator
// sends to others. The allocator starts and releases it; it frees itself when it has faded out.
// Audio thread only. Each .cpp file Voice*.cpp holds one stage.
class Voice final : public iplug::SynthVoice {
 public:
  Voice(OscillatorState& state, int index, VoiceExtras& extras);

  bool GetBusy() const override;
  bool IsGainStageActive() const override { return closingFadeCount > 0; }
  void Trigger(double level, bool isRetrigger) override;
  void Release() override;
  // `inputs`: lane 1 is the amplitude envelope's sustain level for each frame.
  void ProcessSamplesAccumulating(double** inputs, double** outputs, int inputCount,
                                  int outputCount, int startIndex, int frameCount) override;
  void SetSampleRateAndBlockSize(double sampleRate, int blockSize) override;

  // Silence at once.
  void HardReset();
  // Free at once; what still sounds runs out in a few milliseconds.
  void HandOffToTail();
  // Starts the bands of the vocoder afresh.
  void SetVocoderBands(int count);

  OscillatorState& state;
  const int index;

  // The note.
  int closingFadeCount = -1;  // -1 free, 0 sounding, else frames left of the last fade
  bool noteReleased = true;
  int laneKey = -1;  // lane in which other oscillators hear the note
  int currentKey = -1, rampKey = -1, lastTriggeredKey = -1;
  int pitchClass = -1;  // after scale and MIDI map
  double amplitudeLevel = 0;
  int64_t arpPhraseId = 0;
  double arpNoteOffset = 0, arpNoteOffsetInUse = 0;  // semitones

  // Pitch in Hz. To glide, set glideStartFrequency and currentFrequency to the start and
  // glidePending.
  double targetFrequency = 440;
  double currentFrequency = -1;  // -1: takes the target
  double glideStartFrequency = 0;
  bool glidePending = false;

  EnvelopeGenerator gainEnvelope{"gain"}, filterEnvelope{"filter"};
  LfoGenerator lfos[kLfos];
};

inline std::span<Voice> OscillatorState::ActiveVoices() const {
  return {voices, size_t(activeVoices)};
}

}  // namespace zarvine
