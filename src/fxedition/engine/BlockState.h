#pragma once

#include <array>

#include "dsp/KeyPitches.h"
#include "dsp/ModulationLinks.h"
#include "dsp/SlotValues.h"
#include "dsp/VocoderBands.h"
#include "fxedition/engine/CustomShape.h"
#include "fxedition/engine/FxLfo.h"
#include "fxedition/engine/FxLinks.h"
#include "fxedition/engine/FxParamLayout.h"

namespace fxedition {

// Everything is rendered in pieces of at most this many frames, whatever the host asks for.
constexpr int kPiece = 64;
using Piece = std::array<double, kPiece>;

// Where the song is at the start of a piece.
struct SongTime {
  double tempo = 120;
  double beat = 0;
  bool playing = false;
  // Modulation is taken every kPiece frames of the stream, so that the host's blocks, which end
  // pieces early, don't change the sound. Frames until then, from the start of the piece.
  int untilModulation = kPiece;

  bool TakesModulation() const { return untilModulation == kPiece; }
};

using zarvine::SlotValues;

// The sound of other blocks, or of the host's side input. Null: there is none.
template <typename T>
struct Lane {
  T* left = nullptr;
  T* right = nullptr;
  explicit operator bool() const { return left && right; }
};
// In lanes with a part for each note, this is where the part of a key begins.
constexpr int NoteOffset(int key) { return key * kPiece; }

// What other blocks and the host send into a block, and where it sends its notes. Lanes with a part
// for each note, but for the side input.
struct Connections {
  Lane<const double> fm, am, side;
  struct Blend {
    Lane<const double> lane;
    int mode = 0;
  } blend[kBlocks];
  Lane<double> sends[3][kBlocks];  // voices add to them; the first two take them twice as loud
};

constexpr int kArpPoly = 7;  // of "Arp Type": all held notes at once

// What the engine of a block, its voices and the window share. The audio thread writes; what the
// window reads is atomic.
struct BlockState {
  SlotValues params;
  // One voice glides between the held keys.
  bool IsLegato() const {
    const bool chords = params.IsOn(kSlotArpOn) && params.Whole(kSlotArpType) == kArpPoly;
    return params.IsOn(kSlotLegato) && !chords;
  }
  double sampleRate = 44100;
  SongTime time;
  double noteBeat = 0;     // where the song is when the next notes start
  bool fadesOver = false;  // in this piece, so that controls needn't glide
  Connections connections;

  CustomShape customWave, lfoShapes[kLfos];
  // What the user can draw: the wave, or the shape of an LFO. `lfo` -1 is the wave.
  CustomShape& Shape(int lfo) { return lfo < 0 ? customWave : lfoShapes[lfo]; }

  // ---- Modulation
  BlockLinks links;
  struct Routes {  // the slots that each source is linked to
    zarvine::SlotList lfos[kLfos], macros[kMacros], performance[kPerformanceSources],
        arps[kArpSources];
  } routes;

  FxLfo lfos[kLfos];
  Piece lfoLanes[kLfos] = {};
  iplug::Relaxed<double> lfoOutput[kLfos], lfoPhase[kLfos];  // at the end of the piece
  iplug::Relaxed<int> lfoCycle[kLfos];                       // which random values it has

  const double* macroLanes[kMacros] = {};  // -1..1, what moves them included; null: 0
  // By PerformanceSource: the bend -1..1, the rest 0..1; of the last note where notes differ.
  iplug::Relaxed<double> performance[kPerformanceSources];
  double bend = 0, wheel = 0;  // smoothed
  double pitchBendRange = 2;   // semitones
  double modWheelRatio = 1;
  double masterCutoff = 0, masterResonance = 0;
  // The step that the arpeggiator plays; 0 while it is off.
  double arpOutputs[kArpSources] = {};
  double arpTranspose = 0;  // semitones
  int stepKey = -1;         // of a step that restarts the LFOs when modulation is taken next; or -1

  // ---- Notes
  zarvine::KeyPitches pitches;
  double lastFrequency = -1;  // of the note played last
  zarvine::VocoderEnvelopes vocoder;

 protected:
  ~BlockState() = default;
};

// How far the parameters of a block, or of one of its voices, are moved, in travel of their knobs.
struct Offsets {
  double value[kBlockSlots] = {};

  double operator[](int slot) const { return value[slot]; }
  double& operator[](int slot) { return value[slot]; }

  void Add(double amount, const zarvine::SlotList& slots, const iplug::Relaxed<double>* depths) {
    for (int slot : slots) value[slot] += amount * depths[slot];
  }
  // What all notes share. `frame` counts in the piece.
  void AddShared(const BlockState& block, int frame, double macroWeight);
  // What moves an LFO: the other LFOs too, never itself.
  void MoveLfo(const BlockState& block, const double (&outputs)[kLfos], int lfo,
               FxLfo& moved) const;
};

}  // namespace fxedition
