#pragma once

namespace zarvine {

struct OscillatorState;
struct SampleBuffer;

// The pulse width of a sample moves its middle: positions 0..1 in the wave and in the sample.
struct SampleWarp {
  double width;  // 0.05..0.95

  explicit SampleWarp(double pulseWidth);
  double ToSample(double x) const {
    return x < width ? 0.5 * x / width : 0.5 + 0.5 * (x - width) / (1 - width);
  }
  double ToWave(double x) const {
    return x < 0.5 ? 2 * x * width : width + 2 * (x - 0.5) * (1 - width);
  }
  // How fast ToSample moves at x.
  double Slope(double x) const { return x < width ? 0.5 / width : 0.5 / (1 - width); }
};

// The pitch at which a sample was recorded. Like the recording it stays as it is, whatever the
// instrument is tuned to.
double BaseNoteHz(double baseNote);

// The shortest loop in which a note of this frequency fits, as a part of the sample. `rate` is for
// samples that have none of their own.
double ShortestLoop(const SampleBuffer& sample, double baseHz, double rate);

// Moves the ends of a sample's loop (0..1) to rising zero crossings at least one period of the base
// note apart, when the oscillator snaps its loop.
void SnapSampleLoop(const OscillatorState& state, double pulseWidth, double& start, double& end);

// The rising zero crossing nearest to a loop position (0..1), or an end of the sample that is
// nearer still.
double SnapToZeroCrossing(double pulseWidth, const SampleBuffer& sample, double position);

}  // namespace zarvine
