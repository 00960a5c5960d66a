#pragma once

#include "dsp/ModulationLinks.h"
#include "dsp/Slots.h"
#include "dsp/voice/SynthVoice.h"

namespace zarvine {

struct OscillatorState;

// How far the parameters of a voice are moved by their links, in knob travel. Sources are added
// once per span with their value at its start; parameters whose sources move within it can then be
// followed from frame to frame.
class VoiceModulation {
 public:
  // Takes over the links; all offsets start at 0.
  void Begin(const OscillatorState& oscillator, int first);

  double operator[](int slot) const { return mOffsets[slot]; }
  double& operator[](int slot) { return mOffsets[slot]; }
  double Worth(int slot) const { return WorthOf(mOffsets[slot]); }
  // An offset where it is worth the work, else 0. A larger limit would be a jump when a source
  // comes to rest.
  static double WorthOf(double offset) { return std::abs(offset) > 1e-6 ? offset : 0; }

  void AddOwn(int source, double value);
  void AddShared(int source, double value);

  // Sources with lanes. `lane` is that of the voice or the engine.
  void AddMacro(int macro);
  void AddLfo(int lfo, const double* lane);
  void AddOsc(int osc, const double* lane);  // its sound at the voice's key; null: silent

  // What the player moves: a lane of the engine, times `scale`, or a control input of the voice.
  void AddControl(int source, const double* lane, double scale, int first, int frames);
  void AddInput(int source, const iplug::VoiceControlRamp& input, int first);
  // A source that goes `part` of its way to `target` in each frame, as a SmoothedControl does.
  void AddFollower(int source, double value, double target, double part, int first);
  static constexpr int kTimbre = -1;  // as a source: opens the filter by two octaves

  // An LFO that moves a macro differently for each note: `own` for this one, `shared` is what the
  // macro's lane already has of it. Only some reach what moves in steps, too.
  void AddNoteLfo(int macro, const double* own, const double* shared, double depth,
                  bool movesSteps);

  // Whether the offset differs from frame to frame.
  bool Moves(int slot) const {
    return mRoutes->IsPerSample(slot) || (mControlCount > 0 && IsMovedByControls(slot));
  }
  // Writes it for `count` frames from frame `first` of the block.
  void Evaluate(int slot, int first, int count, double* out) const;

 private:
  struct LaneSource {
    const double* lane = nullptr;
    double start = 0;  // its share in the offsets of the span's start, scaled
    double scale = 0;
  };
  struct NoteLfo {
    const double* own;
    const double* shared;
    double depth, start;
  };

  // A source of the player's that moves within this span.
  struct Control {
    int source;
    const double* lane;                    // or null:
    const iplug::VoiceControlRamp* input;  // counts from frame `first`, or null:
    int first;                             // a follower, that starts there
    double scale, start;
    double target = 0, part = 0;
  };

  double DepthOf(const Control& control, int slot) const;
  bool IsMovedByControls(int slot) const;

  const OscillatorState* mState = nullptr;
  const ModulationRoutes* mRoutes = nullptr;
  int mFirst = 0;
  double mOffsets[kModulationSlots];
  LaneSource mMacros[kMacros], mLfos[kLfos], mOscs[kOscillators];
  NoteLfo mNoteLfos[kMacros][kMacroLinks];
  int mNoteLfoCount[kMacros] = {};
  Control mControls[kPlayerSources];
  int mControlCount = 0;
};

}  // namespace zarvine
