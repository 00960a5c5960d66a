// Cuts, pastes and thins automation lanes.
#include <algorithm>
#include <cmath>

#include "plugin/arrangement/AutomationLane.h"

namespace zarvine {

namespace {

// A curve that a window cuts becomes this many straight pieces.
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
  // Two points of one beat are a step; the same value twice is one point.
  const auto add = [&](float beat, float value) {
    const float at = beat - windowStart;
    const bool isThere = !copy.points.empty() && copy.points.back().beat == at &&
                         std::fabs(copy.points.back().value - value) <= kSameValue;
    if (!isThere) copy.points.push_back({at, value, 0, CurveType::Power});
  };
  if (points.front().beat > windowStart || points.back().beat <= windowStart) {
    add(windowStart, ValueAt(windowStart));
  }
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    const AutomationPoint& from = points[i];
    const float start = from.beat, end = points[i + 1].beat;
    const float first = std::max(start, windowStart), last = std::min(end, windowEnd);
    if (!(first < last)) continue;
    add(first, start >= windowStart ? from.value : ValueAt(first));
    const bool isWhole = start >= windowStart && end <= windowEnd;
    if (isWhole || from.type == CurveType::Instant) {
      copy.points.back().curve = from.curve;
      copy.points.back().type = from.type;
    } else if (AutomationCurve::EffectiveType(from) != CurveType::Linear) {
      for (int k = 1; k < kPiecesOfCutCurve; ++k) {
        const float beat = first + (last - first) * float(k) / kPiecesOfCutCurve;
        add(beat, ValueAt(beat));
      }
    }
    add(last, last == end ? points[i + 1].value : ValueAt(last));
  }
  // The lane may end with a step.
  const AutomationPoint& final = points.back();
  if (final.beat >= windowStart && final.beat <= windowEnd) add(final.beat, final.value);
  if (copy.points.back().beat < windowLength) add(windowEnd, ValueAt(windowEnd));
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
  std::stable_sort(points.begin(), points.end(), IsEarlier);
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
