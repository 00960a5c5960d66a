#pragma once

#include <cmath>

#include "framework/core/IParam.h"

namespace zarvine {

// How knobs follow the hand.

constexpr float kFineGearing = 5;  // with Shift or Ctrl

// The way for the whole range, in layout units: `usual`, but a short one for few values.
inline float KnobGearing(const iplug::IParam* param, float usual) {
  const bool hasSteps =
      param && (param->Kind() == iplug::IParam::Type::Bool || param->DisplayTextCount() > 1);
  return hasSteps ? 150 : usual;
}

// Where the knob stands while the hand is at `value`, 0..1: on a step, if the parameter has steps.
inline double NearestKnobStep(const iplug::IParam* param, double value) {
  if (!param || (param->Step() < 1 && param->DisplayTextCount() < 2)) return value;
  return param->Normalize(std::round(param->Plain(value)));
}

}  // namespace zarvine
