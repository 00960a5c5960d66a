#pragma once

#include "dsp/OscillatorState.h"
#include "dsp/ResonanceLimit.h"
#include "dsp/voice/UnisonSpread.h"
#include "dsp/voice/VoiceModulation.h"

namespace zarvine {

// The stretch in which a voice renders: each stage runs over all of it before the next begins.
constexpr int kFramesAtOnce = 128;

// What holds for one call of a voice's render, the time between two events.
struct VoiceSpan {
  VoiceSpan() {}  // a default one would be filled with zeros first, which takes long

  int first = 0, frames = 0;                           // in the lanes of the block
  const double *volume = nullptr, *sustain = nullptr;  // levels for each frame of the block

  VoiceModulation modulation;
  bool holdsSteps = false;  // stepped parameters keep their values
  double pitch = 69;        // of the note in semitones, 69 = A4, with tuning and bend
  double keyPitch = 69;     // of the key alone
  const iplug::VoiceControlRamp* bend = nullptr;  // of this note, in octaves; `pitch` has its end
  bool released = false;
  struct Note {
    double velocity, pressure, keytrack, flipFlop;
  } note{};  // as modulation sources

  int ownLane = -1;     // where other oscillators hear this voice
  int sourceLane = -1;  // where this voice hears them
  bool hasFm = false, hasAm = false;
  bool hasInputs = false;  // these, blends or the sidechain change the plain wave
  bool stereoFm = false;   // the sidechain's sides differ
  struct Blend {
    int source;        // oscillator
    double mode;       // where it goes: 0..23, see MorphBlend
    double step;       // its way there in each frame
    int framesToMode;  // until it is there, which may be after the span's end
    int lane;          // -1 none
  };
  Blend blend[kOscillators];
  int blends = 0;
  bool blendJumps = false;  // one of them became another, or came or went
  bool sends = false;       // somebody takes the sound of single notes
  bool taps = false;        // pedals between oscillators do
  bool vocoder = false;

  int waveform = 0;
  int unison = 1;
  int filterType = 0, filterStyle = 0;  // type 0: no filter
};

// One value for each frame of a stretch.
using Frames = double[kFramesAtOnce];

// A stretch of a voice: first the controls, none of which depends on any sound, then the sound.
struct VoiceFrames {
  int first = 0;  // in the lanes of the block
  int count = 0;  // frames in which the voice is heard
  int ends = 0;   // frames after which the note is over; 0: it goes on

  alignas(64) Frames velocity;     // 0..1
  alignas(64) Frames increment;    // cycles per frame, before unison and FM
  alignas(64) Frames phaseOffset;  // cycles
  alignas(64) Frames pulseWidth;   // 0.01..0.99
  bool steadyWidth;                // it is the same in all frames
  alignas(64) Frames gain;         // envelope, velocity, volume and the last fade
  alignas(64) Frames sendGain;     // the same for other oscillators
  alignas(64) Frames fade;         // the last fade alone
  int rising;                      // first frames in which the sound after a switch fades in
  alignas(64) Frames rise;         // ... by this
  alignas(64) Frames cutoff;       // Hz
  alignas(64) Frames resonance;    // 0..0.99
  bool steadyFilter;               // only the first cutoff and resonance are there, for all frames
  bool steepSine;                  // the wave itself is shaped by the filter

  // From other oscillators and the sidechain, left and right.
  alignas(64) Frames phaseShift[2];  // cycles
  alignas(64) Frames frequencyRatio[2];
  alignas(64) Frames amGain[2];

  bool stereo;  // else only the left side is there, and both are equal
  alignas(64) Frames sound[2];
  alignas(64) Frames forOthers[2];  // without pan and gain
  bool panned;
  alignas(64) Frames panCosine, panSine;

  alignas(64) EnteringLevel entering;  // of the filter
  alignas(64) Frames plainSine;        // what a steepSine was before
  alignas(64) Frames steepIncrement;   // at which that is filtered, before unison
};

}  // namespace zarvine
