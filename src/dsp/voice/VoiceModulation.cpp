#include "dsp/voice/VoiceModulation.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/FrameMath.h"
#include "dsp/OscillatorState.h"

namespace zarvine {

using iplug::VoiceControlRamp;

namespace {
constexpr double kTimbreDepth = 0.5;
}  // namespace

void VoiceModulation::Begin(const OscillatorState& oscillator, int first) {
  mState = &oscillator;
  mRoutes = &oscillator.modulation.routes;
  mFirst = first;
  std::fill(std::begin(mOffsets), std::end(mOffsets), 0.0);
}

void VoiceModulation::AddOwn(int source, double value) {
  for (int slot : mRoutes->own[source])
    mOffsets[slot] += RoundForSums(value * mState->modulation.depths.own[source][slot]);
}

void VoiceModulation::AddShared(int source, double value) {
  for (int slot : mRoutes->shared[source])
    mOffsets[slot] += RoundForSums(value * mState->modulation.depths.shared[source][slot]);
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
  const double value = mState->modulation.osc[osc];
  const bool counts = std::abs(value) > 1e-6;
  mOscs[osc] = {lane, counts ? 10 * value : 0, 10};
  if (counts) AddShared(kSharedOsc + osc, 10 * value);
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
    mOffsets[kSlotCutoff] += RoundForSums(kTimbreDepth * start);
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
                                 bool movesSteps) {
  int& count = mNoteLfoCount[macro];
  if (count == kMacroLinks) return;
  const double start = movesSteps ? 2 * depth * (own[mFirst] - shared[mFirst]) : 0;
  if (start != 0) AddShared(kSharedMacro + macro, start);
  mNoteLfos[macro][count++] = {own, shared, 2 * depth, start};
}

// Each source gives way to its values from frame to frame. All terms are rounded for sums, so these
// are the same wherever the span began: oscillators that move each other in circles would make the
// last bit audible.
void VoiceModulation::Evaluate(int slot, int first, int count, double* out) const {
  std::fill_n(out, count, mOffsets[slot]);
  const auto add = [&](double start, double depth, auto valueAt) {
    const double from = RoundForSums(start * depth);
    for (int i = 0; i < count; ++i) out[i] += RoundForSums(valueAt(i) * depth) - from;
  };
  const auto follow = [&](const LaneSource& source, double depth) {
    const double* lane = source.lane ? source.lane + first : nullptr;
    if (lane) {
      add(source.start, depth, [&](int i) { return source.scale * lane[i]; });
    } else {
      add(source.start, depth, [](int) { return 0; });
    }
  };
  const OscLinkDepths& depths = mState->modulation.depths;
  for (int m = 0; m < kMacros; ++m) {
    if (!(mRoutes->macros[slot] >> m & 1)) continue;
    const double depth = depths.shared[kSharedMacro + m][slot];
    follow(mMacros[m], depth);
    for (int k = 0; k < mNoteLfoCount[m]; ++k) {
      const NoteLfo& lfo = mNoteLfos[m][k];
      add(lfo.start, depth,
          [&](int i) { return lfo.depth * (lfo.own[first + i] - lfo.shared[first + i]); });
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
    if (control.lane) {
      add(control.start, depth, [&](int i) { return control.scale * control.lane[first + i]; });
    } else if (control.input) {
      add(control.start, depth,
          [&](int i) { return control.input->ValueAt(first + i - control.first); });
    } else {
      const double left = 1 - control.part;
      double ahead = (control.target - control.start) * std::pow(left, first - control.first);
      add(control.start, depth, [&](int) {
        if (std::abs(ahead) < SmoothedControl::kSettled) ahead = 0;
        return control.target - std::exchange(ahead, ahead * left);
      });
    }
  }
}

}  // namespace zarvine
