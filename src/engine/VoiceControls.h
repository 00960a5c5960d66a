#pragma once

#include <span>
#include <vector>

#include "dsp/OscillatorState.h"

namespace zarvine {

// Moves to each new value in a straight line.
struct LinearRamp {
  double current = 0, target = 0, step = 0;
  int remaining = 0;  // frames

  void JumpTo(double value) { *this = {value, value, 0, 0}; }
  // Ignores changes up to `threshold`.
  void MoveTo(double value, double threshold, double frames);
  // Writes n frames, plus those of `added` when there is one.
  void Render(double* lane, int n, const double* added);
};

// A one-pole low-pass for two values at once.
struct StereoSmoother {
  double left = 0, right = 0;

  void Process(double targetLeft, double targetRight, double* laneLeft, double* laneRight, int n);
};

// The controls that voices read frame by frame, smoothed against zipper noise. Audio thread.
class VoiceControls {
 public:
  // Where the controls stand, and what else moves them in a block.
  struct Values {
    double cutoff = 20000;                            // Hz
    double resonance = 0, pulseWidth = 0, phase = 0;  // 0..1
    double macro[kMacros] = {};
    double pitchBend = 0, modWheel = 0, breath = 0;
    double volume = 0, sustain = 0;  // linear

    const double* macroMotion[kMacros] = {};            // lanes that are added to them, or null
    std::span<const Modulation::PlayerChange> changes;  // of the player, by frame
  };

  // Allocates when the capacity grows. `lanes` points into the memory from then on.
  void SetCapacity(int frames, ControlLanes& lanes);

  void JumpTo(const Values& values);
  void Render(const Values& values, double sampleRate, int first, int last);  // these frames

  double* VolumeLane() { return Lane(kVolume); }
  double* SustainLane() { return Lane(kSustain); }
  double* LfoLane(int lfo) { return Lane(kLfo + lfo); }
  int Capacity() const { return mCapacity; }

 private:
  enum Control {  // those up to kVolume have a ramp
    kCutoff,
    kResonance,
    kPulseWidth,
    kPhase,
    kPitchBend,
    kModWheel,
    kBreath,
    kMacro,
    kVolume = kMacro + kMacros,
    kSustain,
    kLfo,
    kLanes = kLfo + kLfos
  };
  static double ValueOf(const Values& values, int control);
  void Fill(int frames);  // all lanes with the values that the controls have reached
  double* Lane(int index) { return &mMemory[size_t(index) * size_t(mCapacity)]; }

  LinearRamp mRamps[kVolume];
  int mHeldFrames[kVolume] = {};  // the lane's first frames that hold the ramp's target already
  StereoSmoother mLevels;
  std::vector<double> mMemory;
  int mCapacity = 0;
};

}  // namespace zarvine
