// Cuts, pastes and thins automation lanes.
#include <algorithm>
#include <cmath>

#include "plugin/arrangement/AutomationLane.h"

namespace zarvine {

namespace {

// What is left of a curve that a window cuts: so many straight pieces.
constexpr int kPiecesOfCutCurve = 64;
constexpr float kSameBeat = 1e-5f, kSameValue = 1e-6f;

// Which points a lane needs to stay within `tolerance` of its curve.
class Thinning {
 public:
  Thinning(const std::vector<AutomationPoint>& points, float tolerance)
      : mPoints(points), mTolerance(tolerance), mKept(points.size()) {
    mKept.front() = mKept.back() = true;
    for (size_t i = 0; i + 1 < points.size(); ++i) {
      if (AutomationCurve::EffectiveType(points[i]) == CurveType::Linear) continue;
      mKept[i] = mKept[i + 1] = true;
    }
    const std::vector<bool> fixed = mKept;
    for (size_t from = 0, to = 1; to < points.size(); ++to) {
      if (!fixed[to]) continue;
      ThinRun(from, to);
      from = to;
    }
  }

  std::vector<AutomationPoint> Kept() const {
    std::vector<AutomationPoint> kept;
    for (size_t i = 0; i < mPoints.size(); ++i) {
      if (mKept[i]) kept.push_back(mPoints[i]);
    }
    return kept;
  }

 private:
  // Keeps the point that is farthest from a line between two kept ones, then looks at both halves.
  void ThinRun(size_t first, size_t last) {
    std::vector<std::pair<size_t, size_t>> runs = {{first, last}};
    while (!runs.empty()) {
      const auto [from, to] = runs.back();
      runs.pop_back();
      const AutomationPoint &a = mPoints[from], &b = mPoints[to];
      float farthest = mTolerance;
      size_t found = from;
      for (size_t i = from + 1; i < to; ++i) {
        const float line =
            a.value + (b.value - a.value) * (mPoints[i].beat - a.beat) / (b.beat - a.beat);
        const float distance = std::fabs(mPoints[i].value - line);
        if (distance <= farthest) continue;
        farthest = distance;
        found = i;
      }
      if (found == from) continue;
      mKept[found] = true;
      runs.push_back({from, found});
      runs.push_back({found, to});
    }
  }

  const std::vector<AutomationPoint>& mPoints;
  const float mTolerance;
  std::vector<bool> mKept;
};

}  // namespace

AutomationLane AutomationLane::CopyRange(float windowStart, float windowLength) const {
  AutomationLane copy;
  copy.target = target;
  copy.name = name;
  copy.bypass = bypass;
  if (points.empty() || !(windowLength > 0)) return copy;

  const float windowEnd = windowStart + windowLength;
  const auto add = [&](float beat) {
    copy.points.push_back({beat - windowStart, ValueAt(beat), 0, CurveType::Power});
  };
  add(windowStart);
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    const AutomationPoint& from = points[i];
    const float start = from.beat, end = points[i + 1].beat;
    const float first = std::max(start, windowStart), last = std::min(end, windowEnd);
    if (!(first < last)) continue;
    if (start >= windowStart && end <= windowEnd) {
      const AutomationPoint& previous = copy.points.back();
      const bool isStep = std::fabs(previous.value - from.value) > kSameValue;
      if (previous.beat != start - windowStart || isStep) {
        copy.points.push_back({start - windowStart, from.value, 0, CurveType::Power});
      }
      copy.points.back().curve = from.curve;
      copy.points.back().type = from.type;
    } else if (from.type == CurveType::Instant) {
      copy.points.back().type = CurveType::Instant;
    } else if (AutomationCurve::EffectiveType(from) != CurveType::Linear) {
      for (int k = 1; k < kPiecesOfCutCurve; ++k) {
        add(first + (last - first) * float(k) / kPiecesOfCutCurve);
      }
    }
    if (last < windowEnd) add(last);
  }
  copy.points.push_back({windowLength, ValueAt(windowEnd), 0, CurveType::Power});
  return copy;
}

void AutomationLane::PasteRange(const AutomationLane& source, float at, float windowLength,
                                float projectLength) {
  if (source.points.empty()) return;
  constexpr float kGap = 0.0001f;  // keeps the old curve's ends apart from the new one's
  const float resume = std::min(at + windowLength + kGap, projectLength);
  const AutomationLane before = CopyRange(0, std::max(at - kGap, 0.0f));
  const AutomationLane after = CopyRange(resume, projectLength - resume);
  std::vector<AutomationPoint> pasted = before.points;
  const auto append = [&](const AutomationLane& part, float start) {
    for (AutomationPoint point : part.points) {
      point.beat += start;
      pasted.push_back(point);
    }
  };
  append(source, at);
  append(after, resume);
  points = std::move(pasted);
}

void AutomationLane::Simplify(float tolerance) {
  if (points.size() < 2) return;
  std::stable_sort(
      points.begin(), points.end(),
      [](const AutomationPoint& a, const AutomationPoint& b) { return a.beat < b.beat; });
  std::vector<AutomationPoint> distinct;
  for (const AutomationPoint& point : points) {
    if (!distinct.empty() && point.beat - distinct.back().beat <= kSameBeat) distinct.pop_back();
    distinct.push_back(point);
  }
  points = distinct;
  if (points.size() < 2) return;

  tolerance = std::max(tolerance, 0.0f);
  points = Thinning(distinct, tolerance).Kept();
  const float first = distinct.front().value;
  const bool isFlat =
      points.size() == 2 && AutomationCurve::EffectiveType(points[0]) == CurveType::Linear &&
      std::all_of(distinct.begin(), distinct.end(), [&](const AutomationPoint& point) {
        return std::fabs(point.value - first) <= tolerance;
      });
  if (isFlat) points.resize(1);
}

}  // namespace zarvine
