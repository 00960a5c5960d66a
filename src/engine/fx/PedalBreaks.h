#pragma once

#include "engine/fx/FXBase.h"
#include "engine/fx/FxNodes.h"

namespace zarvine {

// Each pedal's own number of its "Mix".
inline constexpr int kPedalMix[] = {4, 5, 4, 4, 3, 3, 4, 4, 3, 2};
static_assert(std::size(kPedalMix) == kPedalTypes);

inline bool IsMixHeard(double percent) { return percent >= 100 * kLeastMix; }

// Whether the sound leaps when a pedal takes the new value of its parameter: a switch, or a mix
// that moves far. It wants a CutFade.
bool BreaksOff(int type, int param, double before, double value);

}  // namespace zarvine
