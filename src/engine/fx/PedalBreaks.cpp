#include "engine/fx/PedalBreaks.h"

#include <cmath>

#include "engine/fx/FXDelay.h"
#include "engine/fx/FXDistortion.h"
#include "engine/fx/FXFilter.h"

namespace zarvine {

bool BreaksOff(int type, int param, double before, double value) {
  constexpr double kLeap = 20, kLeapFromNothing = 5;  // %; modulation moves in smaller steps
  if (param == kPedalMix[type])
    return std::abs(value - before) >
           (IsMixHeard(before) == IsMixHeard(value) ? kLeap : kLeapFromNothing);
  const bool isSwitch =
      (type == kPedalDistortion && param == FXDistortion::kType) ||
      (type == kPedalFilter && (param == FXFilter::kType || param == FXFilter::kStyle)) ||
      (type == kPedalDelay && (param == FXDelay::kType || param == FXDelay::kSync));
  return isSwitch && std::lround(value) != std::lround(before);  // links move it bit by bit
}

}  // namespace zarvine
