#pragma once

#include "dsp/FrameMath.h"

namespace zarvine {

struct SlotValues;
class VoiceModulation;
struct VoiceFrames;
struct VoiceSpan;

// The voice's saturator, with a tone control behind it.
struct VoiceDistortion {
  static constexpr int kStepFrames = 32;
  int wait = 0;  // frames until the next update
  // The knobs' values, smoothed from one update to the next.
  double driveKnob = 0, biasKnob = 0, toneKnob = 0, mixKnob = 0;

  Glide gain, bias, mix, toneCoefficient;
  int type = 0;
  double tone[2] = {};  // state of the tone control, per channel
  double sampleRate = 48000;

  void Reset(const SlotValues& params, double newSampleRate);  // to the knobs as they stand
  // Follows knobs and modulation in steps of kStepFrames.
  void Run(const SlotValues& params, const VoiceSpan& span, VoiceFrames& frames);
  void Update(const SlotValues& params, const VoiceModulation& modulation, int frame);
  // Moves on to new values, 0..1 but for `newBias`, and is there after `frames`.
  void MoveTo(double drive, double newBias, double newTone, double newMix, int frames,
              bool jumps = false);
  void Process(double* const* sound, int channels, int count);
};

}  // namespace zarvine
