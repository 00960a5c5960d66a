#pragma once

namespace zarvine {

// Two places to read and how far the second one has faded in.
struct SplicePositions {
  double oldPos;
  double newPos;
  double weight;  // 0..1
};

// Plays a sample at one pitch while its position moves at another speed: it reads on at the pitch
// and splices over to the wanted position every 20 ms, where the waveforms agree. A voice keeps
// one per read head and calls, for every frame, with its own way to read the sample
// (double position -> double value):
//   const SplicePositions at = stretch.Step(ideal, pitchStep, timeStep, sampleRate, read);
//   y = SpliceStretch::Read(at, read, shift);
struct SpliceStretch {
  bool active = false;
  double progress = 0;   // source frames read since the grain began
  double oldBase = 0;    // start of the previous grain
  double newBase = 0;    // start of the current grain
  double lastIdeal = 0;  // where the next call is expected
  double lastPitchStep = 0;

  // ideal: wanted source position; pitchStep: source frames per output frame at the wanted pitch,
  // negative backwards; timeStep: advance of `ideal` per call; sampleRate: of the source.
  template <class Reader>
  SplicePositions Step(double ideal, double pitchStep, double timeStep, double sampleRate,
                       const Reader& read);

  template <class Reader>
  static double Read(const SplicePositions& at, const Reader& read, double shift = 0) {
    const double from = read(at.oldPos + shift);
    return from + (read(at.newPos + shift) - from) * at.weight;
  }
};

}  // namespace zarvine
