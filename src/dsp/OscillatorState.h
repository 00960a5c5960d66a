#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <span>

#include "dsp/ArpeggiatorNotes.h"
#include "dsp/CustomShape.h"
#include "dsp/ExchangeLanes.h"
#include "dsp/LfoDisplay.h"
#include "dsp/ModulationLinks.h"
#include "dsp/NoteTables.h"
#include "dsp/NoteTail.h"
#include "dsp/SampleLoop.h"
#include "dsp/SampleSlot.h"
#include "dsp/SlotValues.h"
#include "dsp/Slots.h"
#include "dsp/VocoderBands.h"

namespace zarvine {

constexpr int kVoices = 128;  // of each oscillator

// Controls that move from sample to sample, smoothed by the engine; indexed by the block's frame.
struct ControlLanes {
  const double* cutoff = nullptr;      // Hz
  const double* resonance = nullptr;   // 0..1
  const double* pulseWidth = nullptr;  // 0..1
  const double* phase = nullptr;       // cycles
  const double* macro[kMacros] = {};   // with its modulation
  const double* pitchBend = nullptr;   // for links; the pitch has its own way
  const double* modWheel = nullptr;
  const double* breath = nullptr;
  const double* lfo[kLfos] = {};  // the engine's LFOs
  // The master's cutoff and resonance while they move; null: see OscillatorState::masterCutoff.
  const double* masterCutoff = nullptr;
  const double* masterResonance = nullptr;
};

struct StereoLane {
  double* left = nullptr;
  double* right = nullptr;
};

// Another oscillator that blends into this one.
struct BlendInput {
  const LaneBus* lanes = nullptr;  // null: it doesn't
  int soundsUntil = 1 << 30;       // frame; then this one is heard as it is
  double value = 0;                // its "Blend" with the modulation that all voices share, 0..23
  int spectralMode = 0;
  // Its link depths on "Blend" for what differs from note to note.
  double aftertouch = 0, velocity = 0, keytrack = 0, flipFlop = 0, breath = 0;
  double osc[kOscillators] = {};
};

// Everything that the engine of an oscillator and its voices both touch: the engine fills it in
// before each block and is built on top of it. Voices of other oscillators read it too, in the
// same thread. No file in dsp/ knows more of an engine than this.
struct OscillatorState {
  int index = 0;                             // 0..7
  OscillatorState* const* others = nullptr;  // all eight, this one too; null when it plays alone

  // Parameters.
  SlotValues params;
  ArpeggiatorNotes arp;
  LfoGenerator lfos[kLfos];
  CustomShape lfoShapes[kLfos];
  CustomShape drawnWave;
  iplug::Relaxed<bool> mirrorWave = false;
  SampleSlot sample;

  // What the user can draw: the wave, or the shape of an LFO. `lfo` -1 is the wave.
  CustomShape& Shape(int lfo) { return lfo < 0 ? drawnWave : lfoShapes[lfo]; }
  iplug::Relaxed<bool>& Mirror(int lfo) { return lfo < 0 ? mirrorWave : lfos[lfo].mirror; }

  // Settings and global parameters.
  double sampleRate = 44100;
  int blockCapacity = 0;  // frames of the largest block
  iplug::Relaxed<bool> oversample = true;
  iplug::Relaxed<int> oversampling = 2, filterOversampling = 2;  // 1, 2, 4, 8 or 16
  iplug::Relaxed<bool> resampleSample = true;  // a sample's pitch follows its speed
  iplug::Relaxed<bool> dcBlocker = true;
  iplug::Relaxed<double> dcBlockerFrequency = 30;  // Hz
  iplug::Relaxed<double> tuning = 440;             // Hz of A4
  // Added to the modulation of every voice; 0 while their lanes are there.
  double masterCutoff = 0, masterResonance = 0;
  double pitchBendRange = 2;     // "PB Range", semitones
  int scaleRoot = 0, scale = 0;  // see SnapKeyToScale
  double swing = 0;              // 0..1

  // Time.
  double tempo = 120;
  double beatPosition = 0;  // at the start of the block
  double noteBeat = 0;      // where in the song the notes lie that start now
  uint64_t blockStart = 0;  // frames since the last reset, at the start of the block
  bool stepsDue = true;     // the block starts where stepped parameters take new values
  ControlLanes lanes;

  // Modulation.
  Modulation modulation;
  double lfoOutput[kLfos] = {};               // last value of each engine LFO
  iplug::Relaxed<bool> lfoUsedInside[kLfos];  // linked to parameters of this oscillator
  iplug::Relaxed<bool> lfoLinkedOutside[kLfos];
  bool lfoSwitched[kLfos] = {};   // runs in another way from this block on
  bool hearsSwitchedLfo = false;  // one that moves the notes does, of any oscillator
  LfoDisplay lfoDisplay[kLfos];
  uint32_t sampleRandom = 1;
  uint32_t waveNotes = 0;         // notes that took the next noise, counted by the voices
  uint32_t lfoNotes[kLfos] = {};  // notes that started each LFO, counted by the voices

  // Notes and voices.
  NoteTables notes;
  Voice* voices = nullptr;       // see VoiceSet; the first activeVoices play
  int activeVoices = 0;          // grows up to the polyphony as notes need them
  bool legatoAllocator = false;  // one voice glides between held keys
  std::array<NoteTail, kNoteTails> tails;

  // Sound from and to the other oscillators, for one block; null where there is none.
  bool routedSource[kOscillators] = {};  // who feeds this oscillator
  // A bit for each whose notes must be matched with this one's, because a legato or an arpeggiator
  // makes them differ. 0: each note hears the lane of its own key.
  unsigned matchedSources = 0;
  unsigned lfoSources = 0;  // those whose notes' own LFOs move macros for this one's notes
  const LaneBus* dfmInput = nullptr;
  const LaneBus* afmInput = nullptr;
  const LaneBus* amInput = nullptr;
  BlendInput blendInputs[kOscillators];
  LaneBus* sends[kSendBanks][kOscillators] = {};  // DFM, AFM, AM and blend inputs of the targets
  StereoLane taps[kSendBanks];                    // the same sound, for the oscillator's own pedals
  const LaneBus* oscSources[kOscillators] = {};   // mono mixes of oscillators as modulation source
  LaneBus* monoMix = nullptr;                     // where this one's goes
  LaneBus* keyLevels = nullptr;  // how loud each key is; needed while there are taps
  int soundsUntil = 0;           // frame of the block; voices that have faded out count no more

  // Sidechain.
  const double* sidechainLeft = nullptr;
  const double* sidechainRight = nullptr;
  VocoderEnvelopes vocoderEnvelopes;

  // For the editor.
  bool trackWaveform = false;                 // voices note where their cycles start
  int sampleVoice = -1;                       // whose playhead is shown
  iplug::Relaxed<float> samplePlayhead = -1;  // 0..1

  std::span<Voice> ActiveVoices() const;  // in Voice.h

  // What `matchedSources` and `lfoSources` should be now.
  unsigned FindMatchedSources() const;
  unsigned FindLfoSources() const;

  // True when notes of the other oscillator don't correspond to this one's, because this one's
  // arpeggiator plays notes of its own.
  bool IsArpIndependentOf(const OscillatorState& other) const {
    return &other != this && arp.on && (arp.linkGroup < 0 || arp.linkGroup != other.arp.linkGroup);
  }

  // Whether each note has an LFO, or its envelope, of its own.
  bool DiffersByNote(int lfo) const;

  // Whether a legato or an arpeggiator lets this one play other notes than `source`.
  bool PlaysOtherNotesThan(const OscillatorState& source) const;

  double ComputeModulatedParam(int slot) const { return modulation.Offset(slot); }

  // The output of an LFO as other oscillators and the editor see it: that of the voice on display
  // or else the engine's. 0 when nothing uses the LFO.
  double GetLfoOutput(int lfo) const;
  void PublishLfoDisplay(int lfo, int voice, const LfoGenerator& generator, bool claim) {
    if (lfo >= 0 && lfo < kLfos) lfoDisplay[lfo].Publish(voice, generator, claim);
  }

  // Moves the ends of a sample's loop (0..1) to zero crossings, where "Zero Cross Snap" asks for
  // it. A negative pulse width stands for the parameter's.
  void AdvanceSampleWavePhase(double& start, double& end, double pulseWidth) const {
    SnapSampleLoop(*this, pulseWidth < 0 ? params[kSlotPulseWidth] : pulseWidth, start, end);
  }
  // The sample's loop with all modulation that the voices share; the engine sets it every block.
  iplug::Relaxed<double> loopStart = 0, loopEnd = 1;

 protected:
  ~OscillatorState() = default;
};

}  // namespace zarvine
