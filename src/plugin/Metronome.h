#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "framework/core/Relaxed.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// Which beats of the metronome belong together.
struct Meter {
  int ticksPerBar = 4;
  double tickLength = 1;  // in quarter notes

  static Meter Of(const ProjectSnapshot& project) {
    return {project.timeSigNumerator, 4.0 / project.timeSigDenominator};
  }
  double BarLength() const { return ticksPerBar * tickLength; }
};

// Clicks while something is recorded, and counts in a bar before. It has no clock of its own: the
// count-in leads up to the frame at which the arrangement starts, and from there on each frame's
// beat tells whether it clicks.
struct Metronome {
  // ---- Options of the arrangement's editor, and what it shows
  iplug::Relaxed<bool> enabled = true;          // clicks while it records
  iplug::Relaxed<bool> preCountEnabled = true;  // counts in before
  iplug::Relaxed<int> preCountBeat = -1;        // of the count-in that runs
  std::atomic<bool> preCountFinished{false};    // the editor takes it back

  // ---- Under the engine lock
  void StartCountIn();
  void StopCountIn();
  void EndClick() { click = {}; }

  // ---- Once a block, in this order
  // The frame at which the count-in ends, or -1 if it doesn't in this block.
  int AdvanceCountIn(int frames, double beatsPerFrame, const Meter& meter);
  // Adds the clicks. `beats`: of each frame, -1 for none; null: it only counts in. Both outputs may
  // be null. Clicks are played `transpose` semitones higher.
  void Render(double* left, double* right, int frames, const double* beats, double beatsPerFrame,
              const Meter& meter, int transpose, double sampleRate);

  std::vector<float> accentClick, beatClick;  // at 44.1 kHz; set once

 private:
  struct Click {
    const std::vector<float>* sample = nullptr;  // null: silence
    double position = 0;
    float gain = 0;
  };

  bool countingIn = false;
  double countInPosition = 0;  // beats, at the start of the next block
  int countInFrames = 0;       // of this block that belong to the count-in
  double countInStart = 0;     // beats, at the start of this block
  Click click;                 // a new one ends the last
};

}  // namespace zarvine
