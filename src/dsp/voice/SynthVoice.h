#pragma once

#include <cstdint>

namespace iplug {

// One control input of a voice over one render span. The value moves in a straight line from
// `startValue` to `endValue` at frame `rampEnd` of the span and stays there.
struct VoiceControlRamp {
  double startValue = 0, endValue = 0;
  int32_t rampEnd = 0;

  void Clear() { *this = VoiceControlRamp(); }

  // Within the span; what jumps has its new value from the first frame on.
  bool Moves() const { return startValue != endValue; }
  double FirstValue() const { return startValue; }
  double ValueAt(int frame) const {
    if (frame >= rampEnd) return endValue;
    return startValue + double(frame) / rampEnd * (endValue - startValue);
  }
};

enum VoiceInput : int {
  kVoiceGate,       // level of the note, 0..1; 0 once released
  kVoicePitch,      // octaves from A4
  kVoicePitchBend,  // octaves
  kVoicePressure,   // 0..1
  kVoiceTimbre,     // 0..1
  kVoiceInputs
};

// What a voice allocator plays. It writes the fields before each span; all calls come from the
// audio thread.
class SynthVoice {
 public:
  virtual ~SynthVoice() = default;

  virtual bool GetBusy() const = 0;  // still makes sound
  virtual bool IsGainStageActive() const { return false; }
  virtual void Trigger(double /*level*/, bool /*isRetrigger*/) {}
  virtual void Release() {}
  virtual void EndRelease() {}  // softly, but now

  // Adds frames startIndex..startIndex+frameCount-1 to the outputs.
  virtual void ProcessSamplesAccumulating(double** /*inputs*/, double** /*outputs*/,
                                          int /*inputCount*/, int /*outputCount*/,
                                          int /*startIndex*/, int /*frameCount*/) {}
  virtual void SetSampleRateAndBlockSize(double /*sampleRate*/, int /*blockSize*/) {}
  virtual void SelectProgram(int /*program*/) {}
  virtual void ApplyController(int /*controller*/, float /*value*/) {}

  VoiceControlRamp inputs[kVoiceInputs];
  int64_t startTime = -1;  // sample counter of the host at the start of the span it started in
  uint8_t zone = 0;        // 0 lower, 1 upper
  uint8_t channel = 0;
  int32_t key = -1;      // -1 once released
  int32_t lastKey = -1;  // stays after the release
};

}  // namespace iplug
