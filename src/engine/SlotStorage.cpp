#include "engine/SlotStorage.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>

#include "dsp/Slots.h"

namespace zarvine {

namespace {

// How the value of a slot is kept: divided, or as a whole number. The rest stays as it is.
struct Storage {
  double divisor = 1;
  bool whole = false;
};

constexpr std::array<Storage, kBlockSlots> MakeStorage() {
  std::array<Storage, kBlockSlots> storage{};
  const auto set = [&](std::initializer_list<int> slots, Storage how) {
    for (int slot : slots) storage[slot] = how;
  };
  set({kSlotVolume, kSlotPulseWidth, kSlotPulseWidthRandom, kSlotWidth, kSlotDetune, kSlotSustain,
       kSlotPan, kSlotVelSens, kSlotVocSibilance, kSlotVocTrack, kSlotResonance,
       kSlotFilterEnvAmount, kSlotFilterVelocity, kSlotFilterKeyTrack, kSlotFilterSustain,
       kSlotArpSwing, kSlotFxBias, kSlotFxMix, kSlotJitter},
      {100, false});
  set({kSlotPhase}, {360, false});
  set({kSlotFxDrive}, {40, false});
  set({kSlotWaveform, kSlotSendTo, kSlotVocBands, kSlotFilterType, kSlotFilterStyle, kSlotMidiMap,
       kSlotArpRetrigger, kSlotArpSteps, kSlotArpType, kSlotFxType, kSlotSplitLow, kSlotSplitHigh,
       kSlotSampleLoop, kSlotSampleBaseNote, kSlotFadeInCurve, kSlotFadeOutCurve},
      {1, true});
  for (int l = 0; l < kLfos; ++l) {
    set({LfoSlot(l, kLfoGain), LfoSlot(l, kLfoEnvAmount), LfoSlot(l, kLfoSustain)}, {100, false});
    set({LfoSlot(l, kLfoRetrigger), LfoSlot(l, kLfoWave)}, {1, true});
    set({kSlotLfoStartPhase + l}, {360, false});
  }
  for (int step = 0; step < kArpSteps; ++step) set({kSlotStepPitch + step}, {1, true});
  return storage;
}
constexpr std::array<Storage, kBlockSlots> kStorage = MakeStorage();

}  // namespace

double StoredSlotValue(int slot, double value) {
  if (slot == kSlotUnison) return std::max(std::round(value), 1.0);
  if (slot == kSlotVocSmooth) return 1 - std::pow(0.1, 4 * value / 100);
  const Storage& how = kStorage[slot];
  return how.whole ? std::round(value) : value / how.divisor;
}

}  // namespace zarvine
