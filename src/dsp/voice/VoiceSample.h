#pragma once

#include "dsp/voice/SampleHead.h"
#include "dsp/voice/VoiceSpan.h"
#include "dsp/voice/VoiceWaves.h"

namespace zarvine {

// Plays the oscillator's sample: each unison voice moves a head of its own through it and round its
// loop.
class VoiceSample {
 public:
  // `heads` are kMaxUnison of them, untouched until a note plays a sample.
  VoiceSample(int voice, SampleHead* heads) : mVoice(voice), mHeads(heads) {}

  struct Start {
    double phase;               // 0..1, when the note doesn't start in the loop
    double loopStart, loopEnd;  // 0..1
  };
  void StartNote(OscillatorState& state, const Start& note);
  void Silence() { mSample = nullptr, mGeneration = -1; }

  // Once per span: takes a sample that has replaced the one playing.
  void Refresh(OscillatorState& state);
  bool IsPlayable() const;
  // Draws the sound.
  void Render(OscillatorState& state, const VoiceWaves& waves, const VoiceSpan& span,
              VoiceFrames& frames);

 private:
  class Player;

  // The ends of a loop in frames, from places 0..1 in any order.
  struct Ends {
    double start, end;
  };
  Ends LoopEnds(const SlotValues& params, double from, double to) const;
  void Take(OscillatorState& state);
  void Place(const OscillatorState& state, int head, double position, double start, double end);

  const int mVoice;
  SampleHead* const mHeads;
  const SampleBuffer* mSample = nullptr;  // valid while the generation is the oscillator's
  int mGeneration = -1;
  double mBaseFrequency = 261.6255653005986;
};

}  // namespace zarvine
