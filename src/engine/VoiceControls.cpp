#include "engine/VoiceControls.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace zarvine {
namespace {

struct Smoothing {
  double threshold, seconds;
};
constexpr Smoothing kMacroSmoothing{0.0001, 0.005};
constexpr Smoothing kSmoothing[] = {
    {0.001, 0.010},    // cutoff
    {0.0001, 0.010},   // resonance
    {0.001, 0.010},    // pulse width
    {0.0001, 0.050},   // phase
    {0.00001, 0.005},  // pitch bend
    {0.0001, 0.005},   // mod wheel
    {0.0001, 0.005},   // breath
};

const double kLevelFeedback = std::exp(-0.02617993877991494);  // 200 Hz at 48 kHz

double ZeroWhenTiny(double x) { return std::abs(x) < std::numeric_limits<double>::min() ? 0 : x; }

}  // namespace

void LinearRamp::MoveTo(double value, double threshold, double frames) {
  if (std::abs(value - target) <= std::max(threshold, 1e-6)) return;
  const double n = std::max(1.0, frames);
  target = value;
  step = (target - current) / n;
  remaining = int(n);
}

void LinearRamp::Render(double* lane, int n, const double* added) {
  const int moving = std::min(n, remaining);
  for (int t = 0; t < moving; ++t) lane[t] = current += step;
  remaining -= moving;
  if (remaining == 0) {
    current = target;
    if (moving > 0) lane[moving - 1] = target;
    std::fill(lane + moving, lane + n, target);
  }
  if (added) {
    for (int t = 0; t < n; ++t) lane[t] += added[t];
  }
}

void StereoSmoother::Process(double targetLeft, double targetRight, double* laneLeft,
                             double* laneRight, int n) {
  const double b = kLevelFeedback, a = 1 - b;
  // Arrived, it stays where it is.
  if (a * targetLeft + b * left == left && a * targetRight + b * right == right) {
    std::fill_n(laneLeft, n, left);
    std::fill_n(laneRight, n, right);
    return;
  }
  for (int t = 0; t < n; ++t) {
    laneLeft[t] = left = ZeroWhenTiny(a * targetLeft + b * left);
    laneRight[t] = right = ZeroWhenTiny(a * targetRight + b * right);
  }
}

double VoiceControls::ValueOf(const Values& values, int control) {
  switch (control) {
    case kCutoff:
      return values.cutoff;
    case kResonance:
      return values.resonance;
    case kPulseWidth:
      return values.pulseWidth;
    case kPhase:
      return values.phase;
    case kPitchBend:
      return values.pitchBend;
    case kModWheel:
      return values.modWheel;
    case kBreath:
      return values.breath;
    default:
      return values.macro[control - kMacro];
  }
}

void VoiceControls::SetCapacity(int frames, ControlLanes& lanes) {
  if (frames <= mCapacity) return;
  mCapacity = frames;
  mMemory.assign(size_t(kLanes) * size_t(frames), 0.0);
  std::fill(std::begin(mHeldFrames), std::end(mHeldFrames), 0);
  Fill(frames);

  lanes.cutoff = Lane(kCutoff);
  lanes.resonance = Lane(kResonance);
  lanes.pulseWidth = Lane(kPulseWidth);
  lanes.phase = Lane(kPhase);
  lanes.pitchBend = Lane(kPitchBend);
  lanes.modWheel = Lane(kModWheel);
  lanes.breath = Lane(kBreath);
  for (int m = 0; m < kMacros; ++m) lanes.macro[m] = Lane(kMacro + m);
  for (int l = 0; l < kLfos; ++l) lanes.lfo[l] = Lane(kLfo + l);
}

void VoiceControls::JumpTo(const Values& values) {
  for (int control = 0; control < kVolume; ++control) {
    const double value = ValueOf(values, control);
    if (mRamps[control].target != value) mHeldFrames[control] = 0;
    mRamps[control].JumpTo(value);
  }
  mLevels = {values.volume, values.sustain};
}

void VoiceControls::Fill(int frames) {
  for (int control = 0; control < kVolume; ++control) {
    if (mHeldFrames[control] >= frames) continue;
    std::fill_n(Lane(control), frames, mRamps[control].current);
    mHeldFrames[control] = mRamps[control].remaining == 0 ? frames : 0;
  }
  std::fill_n(VolumeLane(), frames, mLevels.left);
  std::fill_n(SustainLane(), frames, mLevels.right);
}

void VoiceControls::Render(const Values& values, double sampleRate, int first, int last) {
  for (int control = 0; control < kVolume; ++control) {
    LinearRamp& ramp = mRamps[control];
    const Smoothing& smoothing = control < kMacro ? kSmoothing[control] : kMacroSmoothing;
    const auto moveTo = [&](double value) {
      ramp.MoveTo(value, smoothing.threshold, sampleRate * smoothing.seconds);
    };
    moveTo(ValueOf(values, control));
    int done = first;
    for (const Modulation::PlayerChange& change : values.changes) {
      const bool isOwn = (control == kPitchBend && change.source == kSharedPitchBend) ||
                         (control == kModWheel && change.source == kSharedModWheel) ||
                         (control == kBreath && change.source == kSharedBreath);
      if (!isOwn || change.frame >= last) continue;
      ramp.Render(Lane(control) + done, change.frame - done, nullptr);
      done = change.frame;
      moveTo(change.value);
    }
    const double* added = control < kMacro ? nullptr : values.macroMotion[control - kMacro];
    const bool still = ramp.remaining == 0 && !added && done == first;
    if (still && mHeldFrames[control] >= last) continue;
    ramp.Render(Lane(control) + done, last - done, added ? added + done : nullptr);
    mHeldFrames[control] = still && first == 0 ? last : 0;
  }
  mLevels.Process(values.volume, values.sustain, VolumeLane() + first, SustainLane() + first,
                  last - first);
}

}  // namespace zarvine
