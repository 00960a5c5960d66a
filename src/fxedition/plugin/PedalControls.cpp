#include "fxedition/plugin/PedalControls.h"

#include <algorithm>
#include <cmath>

#include "engine/ParamIndex.h"
#include "engine/fx/FXFilter.h"
#include "fxedition/engine/ZarvineFXDSP.h"

namespace fxedition {

namespace {

constexpr double kGlideSeconds = 0.02;               // to come within 37 % of a new value
constexpr double kSettled = 1e-5;                    // of the parameter's range
constexpr double kSlow = 1e-5;                       // of the range, each frame: nobody hears steps
constexpr int kMovingFrames = 8, kStillFrames = 32;  // between two settings of the pedals

constexpr int kFilter = zarvine::kPedalTypeParams[zarvine::kPedalFilter];
// How far the master's knobs turn those of the filter, either way.
constexpr double kCutoffOctaves = 4, kResonanceTravel = 50;  // %

}  // namespace

PedalControls::PedalControls(std::span<const iplug::IParam> params) {
  for (int i = 0; i < int(mControls.size()); ++i) {
    const int index = i < kMasters ? kParamMasterCutoff + i : kParamFirstPedal + i - kMasters;
    Control& control = mControls[size_t(i)];
    control.index = index;
    control.param = &params[size_t(index)];
    control.glides = control.param->Kind() == iplug::IParam::Type::Double &&
                     index != kParamDelayTime1 && index != kParamDelayTime2 &&
                     index != kParamReverbSize;
  }
  Jump();
}

void PedalControls::EndPreset() {
  Preset coming = kComing;
  mPreset.compare_exchange_strong(coming, kThere);
}

void PedalControls::Jump() {
  Preset there = kThere;
  mPreset.compare_exchange_strong(there, kTaken);
  for (Control& control : mControls) control.smoothed = control.value = control.param->Value();
  mHeldFrames = 0;
}

void PedalControls::FindLinked(const GlobalLinks& links) {
  for (Control& control : mControls) {
    const int global = control.index - kFirstGlobal;
    control.linked = control.swings = false;
    for (size_t m = 0; m < kMacros; ++m) {
      if (!zarvine::IsLink(links.macroGlobalLinks[m][global])) continue;
      control.linked = true;
      for (const auto& owned : links.lfoOwnedMacroLinks) control.swings |= owned[m].Exists();
    }
    for (const auto& depths : links.perfGlobalLinks) {
      control.linked |= zarvine::IsLink(depths[global]);
    }
    for (const auto& owned : links.lfoOwnedGlobalLinks) control.swings |= owned[global].Exists();
    control.linked |= control.swings;
  }
}

// What links add to a pedal's parameter, in travel of its knob.
double PedalControls::Modulation(const GlobalLinks& links, const Sources& sources, int global,
                                 int frame) const {
  double sum = 0;
  for (size_t m = 0; m < kMacros; ++m) {
    sum += links.macroGlobalLinks[m][global] * sources.macroLanes[m][frame];
  }
  for (int s = 0; s < kPerformanceSources; ++s) {
    sum += links.perfGlobalLinks[s][global] * mPerformance[size_t(s)];
  }
  for (int l = 0; l < kLfos; ++l) {
    const zarvine::OwnedLink& link = links.lfoOwnedGlobalLinks[l][global];
    const int owner = link.Owner();
    if (owner >= 0) sum += link.depth * sources.blocks[size_t(owner)]->lfoLanes[l][size_t(frame)];
  }
  return sum;
}

bool PedalControls::IsGliding(const Sources& sources) const {
  for (size_t s = 0; s < mPerformance.size(); ++s) {
    if (mPerformance[s] != sources.blocks[0]->performance[s]) return true;
  }
  return std::any_of(mControls.begin(), mControls.end(), [](const Control& control) {
    return control.glides && control.smoothed != control.param->Value();
  });
}

// `held`: frames that the new value holds for.
void PedalControls::Move(Control& control, const GlobalLinks& links, const Sources& sources,
                         int frame, int held, double smoothing) {
  const double target = control.param->Value(), min = control.param->Min(),
               max = control.param->Max(), range = max - min;
  control.smoothed += (target - control.smoothed) * smoothing;
  if (!control.glides || std::abs(target - control.smoothed) < kSettled * range) {
    control.smoothed = target;
  }
  const double before = control.value;
  control.value = control.smoothed;
  if (!control.linked) return;
  control.value += Modulation(links, sources, control.index - kFirstGlobal, frame) * range;
  control.value = std::clamp(control.value, min, max);
  mSourcesMove |= std::abs(control.value - before) > kSlow * held * range;
}

int PedalControls::ApplyPedalModulation(const GlobalLinks& links, const Sources& sources, int frame,
                                        int frames, double sampleRate, PedalRack& pedals) {
  if (mPreset != kTaken) {
    if (!pedals.FadeOut() || mPreset == kComing) return std::min(frames, kMovingFrames);
    Jump();
    pedals.TakePreset();
  }
  if (mHeldFrames > 0) {
    frames = std::min(frames, mHeldFrames);
    mHeldFrames -= frames;
    return frames;
  }
  for (size_t m = 0; m < kMacros; ++m) {
    const double macro = sources.macroLanes[m][frame];
    mSourcesMove |= macro != mMacros[m];
    mMacros[m] = macro;
  }
  const int held = IsGliding(sources) || mSourcesMove ? kMovingFrames : kStillFrames;
  const double pedalSmoothing = 1 - std::exp(-held / (kGlideSeconds * sampleRate));
  for (size_t s = 0; s < mPerformance.size(); ++s) {
    const double target = sources.blocks[0]->performance[s];
    mPerformance[s] += (target - mPerformance[s]) * pedalSmoothing;
    if (std::abs(target - mPerformance[s]) < kSettled) mPerformance[s] = target;
  }
  mSourcesMove = false;
  const Control &masterCutoff = mControls[0], &masterResonance = mControls[1];
  for (Control& control : mControls) {
    Move(control, links, sources, frame, held, pedalSmoothing);
    if (control.index < kParamFirstPedal) continue;
    double value = control.value;
    if (control.index == kFilter + zarvine::FXFilter::kCutoff) {
      value *= std::exp2(kCutoffOctaves * masterCutoff.value);
    } else if (control.index == kFilter + zarvine::FXFilter::kResonance) {
      value += kResonanceTravel * masterResonance.value;
    }
    value = std::clamp(value, control.param->Min(), control.param->Max());
    pedals.SetParam(control.index - kParamFirstPedal, value, control.swings);
  }
  frames = std::min(frames, held);
  mHeldFrames = held - frames;
  return frames;
}

}  // namespace fxedition
