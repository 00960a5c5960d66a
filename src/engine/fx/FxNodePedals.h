#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>

#include "dsp/FrameMath.h"
#include "dsp/SignalCourse.h"
#include "dsp/Slots.h"
#include "dsp/SoftInput.h"
#include "engine/fx/FXBase.h"
#include "engine/fx/FxNodes.h"

namespace zarvine {

constexpr int kMostPedalParams = 11;  // the reverb's

// A pedal and the parameter values that it was last given.
struct FxPedalSlot {
  std::unique_ptr<FXBase> pedal;
  std::array<double, kMostPedalParams> given{};
  uint32_t known = 0;      // bit k: given[k] is what the pedal has
  int64_t lastBlock = -1;  // in which it played; -1: it holds no sound
  static constexpr int kRise = 256;
  int rise = 0;         // frames in which its input still fades in
  SoftInput inputs[2];  // another pedal before it has changed at once: echoes would repeat the step
  SignalCourse courses[2];

  void Give(int param, double value) {
    const uint32_t bit = 1u << param;
    if ((known & bit) && given[param] == value) return;
    given[param] = value;
    known |= bit;
    pedal->SetParam(param, value);
  }

  // Once nobody plays through it, its echoes have faded out: they must not return with a later
  // note.
  bool HoldsOldSound(int64_t block) const { return lastBlock >= 0 && !IsHeard(block); }
  void Rest() { lastBlock = std::min<int64_t>(lastBlock, 0); }  // what it holds is old
  bool IsHeard(int64_t block) const { return lastBlock >= 0 && lastBlock >= block - 1; }
  void Clear() {
    pedal->Clear();
    lastBlock = -1;
    rise = 0;
    inputs[0] = inputs[1] = {};
    courses[0] = courses[1] = {};
  }

  // A pedal that comes in the middle of a sound would take it for a step: through a distortion into
  // a resonance, that rings hundreds of times as loud as the sound; echoes repeat it.
  void BeginSoftly() { rise = kRise; }
  // `joins`: what comes in may have broken off. After silence it keeps its attack.
  void Process(double* left, double* right, int frames, bool joins = false) {
    constexpr double kFall = 1 - 1.0 / 96;
    joins &= frames > 0 && !(courses[0].IsSilent() && courses[1].IsSilent()) &&
             !(courses[0].GoesOnWith(left[0]) && courses[1].GoesOnWith(right[0]));
    courses[0].Add(left, frames);
    courses[1].Add(right, frames);
    inputs[0].Lead(left, frames, kFall, joins);
    inputs[1].Lead(right, frames, kFall, joins);
    for (int i = 0; i < frames && rise > 0; ++i, --rise) {
      const double gain = Smoothstep(1 - double(rise) / kRise);
      left[i] *= gain;
      right[i] *= gain;
    }
    pedal->Process(left, right, frames);
  }
};

// How much of an oscillator enters a node, on its way to where the fader is.
struct FxSend {
  SmoothedControl level;
  int64_t lastBlock = -1;

  // Returns the level of each of these frames; null: it is `target` in all of them. It only glides
  // under what is heard.
  const double* Follow(double target, int64_t block, double* lane, int frames) {
    if (lastBlock < block - 1) level.value = target;
    lastBlock = block;
    if (level.value == target) return nullptr;
    level.Follow(target, kGainPart, lane, frames);
    return lane;
  }
};

// The pedals of one node. Every oscillator has its own; they share one while the node's Sum switch
// is on.
struct FxNodePedals {
  std::array<FxPedalSlot, kOscillators> own;
  FxPedalSlot shared;
  std::array<FxSend, kOscillators> sends;

  template <typename F>
  void ForEach(F&& use) {
    for (FxPedalSlot& slot : own) use(slot);
    use(shared);
  }
};

// By node; empty where none was ever placed.
using FxPedals = std::array<std::unique_ptr<FxNodePedals>, kFxNodes>;

// A new pedal of the node's type in its constructed state; without effect for a volume stage.
std::unique_ptr<FXBase> CreateFxPedal(FxNodeId node);

}  // namespace zarvine
