#include "dsp/voice/VoiceModulation.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"
#include "dsp/OscillatorState.h"

namespace zarvine {

using iplug::VoiceControlRamp;

namespace {
constexpr double kTimbreDepth = 0.5;

// How far a source moves a parameter, rounded to 2^-48: sums of these are exact, so that an offset
// doesn't depend on where its span began. Oscillators that bend others many octaves up would make
// the last bit heard.
inline double Travel(double value, double depth) {
  constexpr double kBelow = 1.5 * (1 << 4);
  return (value * depth + kBelow) - kBelow;
}
}  // namespace

void VoiceModulation::Begin(const OscillatorState& oscillator, int first) {
  mState = &oscillator;
  mRoutes = &oscillator.modulation.routes;
  mFirst = first;
  std::fill(std::begin(mOffsets), std::end(mOffsets), 0.0);
}

void VoiceModulation::AddOwn(int source, double value) {
  for (int slot : mRoutes->own[source])
    mOffsets[slot] += Travel(value, mState->modulation.depths.own[source][slot]);
}

void VoiceModulation::AddShared(int source, double value) {
  for (int slot : mRoutes->shared[source])
    mOffsets[slot] += Travel(value, mState->modulation.depths.shared[source][slot]);
}

void VoiceModulation::AddMacro(int macro) {
  const double* lane = mState->lanes.macro[macro];
  const double value = 2 * lane[mFirst];
  const bool counts = std::abs(value) > 1e-4;
  mMacros[macro] = {lane, counts ? value : 0, 2};
  if (counts) AddShared(kSharedMacro + macro, value);
}

void VoiceModulation::AddLfo(int lfo, const double* lane) {
  const double value = lane[mFirst];
  const bool counts = std::abs(value) >= 1e-5;
  mLfos[lfo] = {lane, counts ? value : 0, 1};
  if (counts) AddOwn(kOwnLfo + lfo, value);
}

void VoiceModulation::AddOsc(int osc, const double* lane) {
  const double value = 10 * mState->modulation.osc[osc];
  const bool counts = std::abs(value) > 1e-5;
  mOscs[osc] = {lane, counts ? value : 0, 10};
  if (counts) AddShared(kSharedOsc + osc, value);
}

void VoiceModulation::AddControl(int source, const double* lane, double scale, int first,
                                 int frames) {
  const double start = scale * lane[mFirst];
  AddShared(source, start);
  if (frames > 1 && lane[first] == lane[first + frames - 1]) return;
  mControls[mControlCount++] = {source, lane, nullptr, 0, scale, start};
}

void VoiceModulation::AddInput(int source, const VoiceControlRamp& input, int first) {
  const double start = input.FirstValue();
  if (source == kTimbre) {
    mOffsets[kSlotCutoff] += Travel(start, kTimbreDepth);
  } else {
    AddShared(source, start);
  }
  if (!input.Moves()) return;
  mControls[mControlCount++] = {source, nullptr, &input, first, 1, start};
}

void VoiceModulation::AddFollower(int source, double value, double target, double part, int first) {
  AddShared(source, value);
  if (value == target) return;
  mControls[mControlCount++] = {source, nullptr, nullptr, first, 1, value, target, part};
}

double VoiceModulation::DepthOf(const Control& control, int slot) const {
  if (control.source == kTimbre) return slot == kSlotCutoff ? kTimbreDepth : 0;
  return mState->modulation.depths.shared[control.source][slot];
}

bool VoiceModulation::IsMovedByControls(int slot) const {
  return std::any_of(mControls, mControls + mControlCount,
                     [&](const Control& control) { return DepthOf(control, slot) != 0; });
}

void VoiceModulation::AddNoteLfo(int macro, const double* own, const double* shared, double depth,
                                 bool holds) {
  int& count = mNoteLfoCount[macro];
  if (count == kMacroLinks) return;
  const double start = holds ? 2 * depth * (own[mFirst] - shared[mFirst]) : 0;
  const bool counts = std::abs(start) > 1e-4;
  mNoteLfos[macro][count++] = {own, shared, depth, counts ? start : 0};
  if (counts) AddShared(kSharedMacro + macro, start);
}

void VoiceModulation::Evaluate(int slot, int first, int count, double* out) const {
  std::fill_n(out, count, mOffsets[slot]);
  const auto follow = [&](const LaneSource& source, double depth) {
    const double start = Travel(source.start, depth);
    if (source.lane) {
      const double* lane = source.lane + first;
      for (int i = 0; i < count; ++i) out[i] += Travel(source.scale * lane[i], depth) - start;
    } else {
      for (int i = 0; i < count; ++i) out[i] -= start;
    }
  };
  const OscLinkDepths& depths = mState->modulation.depths;
  for (int m = 0; m < kMacros; ++m) {
    if (!(mRoutes->macros[slot] >> m & 1)) continue;
    const double depth = depths.shared[kSharedMacro + m][slot];
    follow(mMacros[m], depth);
    for (int k = 0; k < mNoteLfoCount[m]; ++k) {
      const NoteLfo& lfo = mNoteLfos[m][k];
      const double start = Travel(lfo.start, depth);
      for (int i = 0; i < count; ++i)
        out[i] +=
            Travel(2 * lfo.depth * (lfo.own[first + i] - lfo.shared[first + i]), depth) - start;
    }
  }
  for (int l = 0; l < kLfos; ++l)
    if (mRoutes->lfos[slot] >> l & 1) follow(mLfos[l], depths.own[kOwnLfo + l][slot]);
  for (int k = 0; k < kOscillators; ++k)
    if (mRoutes->oscs[slot] >> k & 1) follow(mOscs[k], depths.shared[kSharedOsc + k][slot]);
  for (int k = 0; k < mControlCount; ++k) {
    const Control& control = mControls[k];
    const double depth = DepthOf(control, slot);
    if (depth == 0) continue;
    const double start = Travel(control.start, depth);
    if (!control.lane && !control.input) {
      const double left = 1 - control.part;
      double ahead = (control.target - control.start) * std::pow(left, first - control.first);
      for (int i = 0; i < count; ++i, ahead *= left) {
        if (std::abs(ahead) < SmoothedControl::kSettled) ahead = 0;
        out[i] += Travel(control.target - ahead, depth) - start;
      }
      continue;
    }
    for (int i = 0; i < count; ++i) {
      const double value = control.lane ? control.scale * control.lane[first + i]
                                        : control.input->ValueAt(first + i - control.first);
      out[i] += Travel(value, depth) - start;
    }
  }
}

}  // namespace zarvine
