#pragma once

namespace zarvine {

struct BlockValues;
class VoiceModulation;
struct VoiceFrames;
struct VoiceSpan;

// The voice's saturator, with a tone control behind it.
struct VoiceDistortion {
  static constexpr int kStepFrames = 32;
  int wait = 0;  // frames until the next update
  // Smoothed from one to the next.
  double driveKnob = 0, biasKnob = 0, toneKnob = 0, mixKnob = 0;

  double bias = 0, mix = 0, gain = 1, toneCoefficient = 1;
  int type = 0;
  double tone[2] = {};  // state of the tone control, per channel

  void Reset(const BlockValues& params);  // to the knobs as they stand
  // Follows knobs and modulation in steps of kStepFrames.
  void Run(const BlockValues& params, const VoiceSpan& span, VoiceFrames& frames);
  void Update(const BlockValues& params, const VoiceModulation& modulation);
  void Process(int channel, double* sound, int count);  // with the values as they stand
};

}  // namespace zarvine
