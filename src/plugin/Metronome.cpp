#include "plugin/Metronome.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

constexpr double kClickRate = 44100;  // Hz, of the samples
constexpr float kAccentGain = 0.45f, kBeatGain = 0.38f;
constexpr double kLoudestClick = 0.5;
constexpr double kTolerance = 1e-4;  // frames that rounding may be off

}  // namespace

void Metronome::StartCountIn() {
  countingIn = true;
  countInPosition = 0;
  preCountBeat = 0;
  preCountFinished = false;
  click = {};
}

void Metronome::StopCountIn() {
  countingIn = false;
  countInFrames = 0;
  preCountBeat = -1;
}

int Metronome::AdvanceCountIn(int frames, double beatsPerFrame, const Meter& meter) {
  if (!countingIn) return -1;
  const double framesLeft = (meter.BarLength() - countInPosition) / beatsPerFrame + kTolerance;
  const int end = std::max(int(std::min(framesLeft, double(frames))), 0);
  countInStart = countInPosition;
  countInFrames = end;
  countInPosition += frames * beatsPerFrame;
  if (end == frames) {
    preCountBeat = std::min(int(countInPosition / meter.tickLength), meter.ticksPerBar - 1);
    return -1;
  }
  countingIn = false;
  preCountBeat = -1;
  preCountFinished = true;
  return end;
}

void Metronome::Render(double* left, double* right, int frames, const double* beats,
                       double beatsPerFrame, const Meter& meter, int transpose, double sampleRate) {
  if (!beats && countInFrames == 0 && !click.sample) return;
  const double rate = std::exp2(transpose / 12.0) * kClickRate / sampleRate;
  for (int i = 0; i < frames; ++i) {
    const double beat = i < countInFrames ? countInStart + i * beatsPerFrame
                        : beats           ? beats[i]
                                          : -1;
    if (beat >= 0) {
      const double tick = std::floor((beat + kTolerance * beatsPerFrame) / meter.tickLength);
      const double since = beat + kTolerance * beatsPerFrame - tick * meter.tickLength;
      if (since < beatsPerFrame) {  // it fell between the last frame and this one
        const bool isAccent = std::fmod(tick, meter.ticksPerBar) == 0;
        click = {isAccent ? &accentClick : &beatClick, 0, isAccent ? kAccentGain : kBeatGain};
      }
    }
    if (!click.sample) continue;
    const size_t at = size_t(click.position);
    if (at + 1 >= click.sample->size()) {
      click = {};
      continue;
    }
    const double between = click.position - double(at);
    const double sample =
        (*click.sample)[at] + ((*click.sample)[at + 1] - (*click.sample)[at]) * between;
    const double sound = std::clamp(sample * click.gain, -kLoudestClick, kLoudestClick);
    if (left) left[i] += sound;
    if (right) right[i] += sound;
    click.position += rate;
  }
  countInFrames = 0;
}

}  // namespace zarvine
