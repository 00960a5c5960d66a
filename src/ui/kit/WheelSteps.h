#pragma once

#include <cmath>
#include <cstdint>

#include "framework/core/Clock.h"

namespace zarvine {

// Counts the whole notches of a wheel, for what moves in steps: touchpads turn it little by little.
class WheelSteps {
 public:
  int Take(float notches) {
    const int64_t now = iplug::Now();
    const bool turnsOn = mRest * notches >= 0 && now - mLastTurn < kPause;
    mLastTurn = now;
    mRest = turnsOn ? mRest + notches : notches;
    const int steps = int(mRest + std::copysign(kRounding, mRest));
    mRest -= float(steps);
    return steps;
  }

 private:
  static constexpr int64_t kPause = 1'000'000'000;  // ns; a rest that is older moves nothing
  static constexpr float kRounding = 1e-4f;         // 120 parts of a notch make a little less

  float mRest = 0;
  int64_t mLastTurn = 0;
};

}  // namespace zarvine
