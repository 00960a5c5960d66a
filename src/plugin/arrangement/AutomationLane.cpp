// What an automation lane says at a beat.
#include "plugin/arrangement/AutomationLane.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

CurveType AutomationCurve::EffectiveType(const AutomationPoint& point) {
  const bool isStraight = point.type == CurveType::Power && std::fabs(point.curve) <= 0.01f;
  return isStraight ? CurveType::Linear : point.type;
}

float AutomationCurve::Shape(const AutomationPoint& point, float x) {
  x = std::clamp(x, 0.0f, 1.0f);
  const float bend = point.curve;
  switch (EffectiveType(point)) {
    case CurveType::Linear:
      break;
    case CurveType::Power:
      return bend > 0 ? std::pow(x, 2 * bend + 1) : 1 - std::pow(1 - x, 1 - 2 * bend);
    case CurveType::Bezier: {
      const float pull = std::clamp(bend, -1.0f, 1.0f);
      const float first = std::max(-pull, 0.0f), second = std::min(1 - pull, 1.0f);
      return 3 * x * (1 - x) * (1 - x) * first + 3 * x * x * (1 - x) * second + x * x * x;
    }
    case CurveType::Instant:
      return x < 1 ? 0.0f : 1.0f;
  }
  return x;
}

float AutomationLane::ValueAt(float beat, float wrapLength) const {
  if (points.empty()) return 0.5f;
  if (wrapLength > 0) {
    beat = std::fmod(beat, wrapLength);
    if (beat < 0) beat += wrapLength;
  }
  if (!(beat > points.front().beat)) return points.front().value;
  if (beat >= points.back().beat) return points.back().value;
  const auto next =
      std::lower_bound(points.begin(), points.end(), beat,
                       [](const AutomationPoint& point, float at) { return point.beat < at; });
  const AutomationPoint& from = next[-1];
  const float length = next->beat - from.beat;
  if (length <= 1e-5f) return from.value;
  const float shape = AutomationCurve::Shape(from, (beat - from.beat) / length);
  return from.value + shape * (next->value - from.value);
}

}  // namespace zarvine
