#pragma once

namespace zarvine {

// What enters a delay line after a rest, or another kind of filter, starts anywhere in its wave.
// Such a step would click in all that the line gives back, and the filter's resonance would answer
// it with a whistle, so it fades.
struct SoftInput {
  double last = 0, step = 0;

  void Resume(double x) { step = x - last; }
  // `fall`: the part of the step that is left in the next frame.
  double Next(double x, double fall) {
    last = x - step;
    step *= fall;
    return last;
  }
  // The next frames, in place. `joins`: they don't go on where the last ones ended.
  void Lead(double* sound, int frames, double fall, bool joins) {
    if (frames < 1) return;
    if (joins) Resume(sound[0]);
    for (int i = 0; i < frames && !IsOver(); ++i) sound[i] = Next(sound[i], fall);
    last = sound[frames - 1];
  }
  // The usual one: a step that faded faster would still tick.
  static double Fall(double sampleRate) {
    constexpr double kSeconds = 0.004;
    return 1 - 1 / (kSeconds * sampleRate);
  }
  bool IsOver() const { return step < 1e-15 && step > -1e-15; }
};

}  // namespace zarvine
