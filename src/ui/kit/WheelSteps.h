#pragma once

namespace zarvine {

// Counts the whole notches of a wheel, for what moves in steps: touchpads turn it little by little.
class WheelSteps {
 public:
  int Take(float notches) {
    if (mRest * notches < 0) mRest = 0;  // it turns back
    mRest += notches;
    const int steps = int(mRest);
    mRest -= float(steps);
    return steps;
  }

 private:
  float mRest = 0;
};

}  // namespace zarvine
