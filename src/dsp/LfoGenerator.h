#pragma once

#include <algorithm>
#include <cstdint>

#include "dsp/EnvelopeGenerator.h"
#include "dsp/LfoShapes.h"
#include "dsp/Slots.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

enum LfoRetrigMode : int { kLfoRetrigOff, kLfoRetrig, kLfoRetrigPRate };

// What the user sets of an LFO. The editor writes the two flags, the audio thread all else.
struct LfoSettings {
  double rate = 1;  // Hz, 0.1..100
  double gain = 0;
  bool sync = false;
  int retrigMode = kLfoRetrigOff;
  bool hold = false;  // run one cycle, then stay
  iplug::Relaxed<bool> mirror = false;
  iplug::Relaxed<bool> perNoteRandom = false;  // restarts take a random phase or random values
  int shape = kLfoSine;
  double startPhase = 0;  // cycles
  double envAmount = 0;   // stays 0 in the LFOs of an engine
  double sustain = 1;
  double attackMs = 1, decayMs = 100, releaseMs = 300;
};

// How far an LFO has come. From the same place it goes on in the same way.
struct LfoMotion {
  double phase = 0;  // cycles, 0 <= phase < 1
  bool holdFinished = false;
  EnvelopeGenerator envelope{"lfo"};
  double output = 0;

  double phaseOffset = 0;  // startPhase + startPhaseMod, smoothed
  double heldRandom = 0;
  double prevPhase = -1;
  int randomCounter = 0;  // which random value the current cycle has
  int seedCounter = 0;
  double gainLag = 0;            // what the gain still lacks after somebody has turned it
  double holdProgress = 0;       // part of the held cycle that is done
  double prevShapeOutput = 0;    // -100: none
  double syncSmoothedRate = -1;  // rateHz while the LFO follows the song
  double syncLastTime = 0;       // seconds at the tempo of that moment
  double syncTempo = 120;        // of that moment
  double syncTimeShift = 0;      // seconds that changes of tempo have taken from the song
  bool syncInitialised = false;
};

// One LFO: a shape at a free or synced rate, faded by an envelope of its own. An engine has four
// that all its voices share, and every voice four for notes that restart them. Once: SetSampleRate.
// Per note: Retrigger. Per block: UpdateRate, then Tick for every sample. Audio thread.
struct LfoGenerator : LfoSettings, LfoMotion {
  // Modulation in knob travel: 1 is the whole way. The owner writes them before each block,
  // startPhaseMod also for each sample.
  double rateMod = 0, gainMod = 0, envAmountMod = 0;
  double attackMod = 0, decayMod = 0, sustainMod = 0, releaseMod = 0;
  double startPhaseMod = 0;
  // Sets all of these but startPhaseMod; `offset` gives the modulation of an LfoField.
  // `gainGlides`: by somebody's hand, and a step would be heard.
  template <typename F>
  void SetModulation(bool gainGlides, F&& offset) {
    rateMod = offset(kLfoRate);
    const double before = Gain();
    gainMod = offset(kLfoGain);
    if (gainGlides) gainLag += before - Gain();
    envAmountMod = offset(kLfoEnvAmount);
    attackMod = offset(kLfoAttack);
    decayMod = offset(kLfoDecay);
    sustainMod = offset(kLfoSustain);
    releaseMod = offset(kLfoRelease);
  }

  double Gain() const { return std::clamp(gain + gainMod, 0.0, 1.0); }  // to which it glides
  void TurnGain(double to) {
    const double before = Gain();
    gain = to;
    gainLag += before - Gain();
  }

  double phaseOffsetCoefficient = 0.0279;
  double sampleRate = 44100;
  double syncRateCoefficient = 0.0002834015;
  double rateHz = 0;  // cycles per second, by UpdateRate
  double swing = 0;   // of the song, 0..1

  // Also recomputes the envelope from attackMs, decayMs and releaseMs; call it when those change.
  void SetSampleRate(double newSampleRate);

  // Restarts. An engine's LFO passes (true, 0, 0, 0); a voice's passes the engine's phase and
  // randomCounter, which it goes on from unless its settings ask for a new start, and a seed.
  void Retrigger(bool noteOn, double newPhase, uint32_t seed, int counter);

  // For new settings: a held cycle runs again, and a free one takes the song's place.
  void RestartCycle() {
    holdProgress = 0;
    holdFinished = syncInitialised = false;
  }

  void UpdateRate(double tempo);
  double Increment(double tickSampleRate) const;  // cycles per frame

  // Moves the phase to where the song is, for LFOs that are neither restarted nor held. Then Tick
  // without advance.
  void SyncToTransport(double beatPosition, double tempo);

  // One sample. `customTable` is CustomShape::AudioTable, or nullptr: a sine then.
  double Tick(double tickSampleRate, const double* customTable, bool advance);

  // The same as Tick with advance for a span of frames in which no modulation moves; much faster.
  void Render(double tickSampleRate, const double* customTable, double* outputs, int frames);

  // The shape at 0 <= x < 1, before gain and envelope.
  double ShapeValue(double x, const double* customTable);

  void RefreshRandom() { heldRandom = RandomHash(randomCounter); }
  bool FollowsSong() const { return retrigMode == kLfoRetrigOff && !hold; }

 private:
  void SetEnvelopeTimes(double attack, double decay, double release);
  void FollowTempo(double tempo);
  void JumpTo(double cycles);  // of the song
  void GlideTowards(double cycles, double elapsed);
  void Advance(double increment);
  double Offset() const;  // cycles that the shape is ahead of the phase
  double SoftenJump(double value);

  int mRandomNumber = -1;  // mRandomPair holds the random values of this number and the next
  double mRandomPair[2] = {RandomHash(-1), RandomHash(0)};
};

}  // namespace zarvine
