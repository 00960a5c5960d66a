#include "songedit/RecordedMove.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

namespace zarvine {

namespace {

constexpr float kThinning = 0.002f;  // of the value that a point may be left out for
constexpr float kCoarsest = 0.008f;  // ... when a hand moves in steps
constexpr float kWheelStep = 0.01f;  // a little more than MIDI's coarsest wheels move at once
constexpr float kRest = 4;           // glides: what stands longer stands, however little moves then
constexpr float kLeap = 0.0001f;     // beats that the older curve ends before the move
constexpr float kSameBeat = 0.00001f;
constexpr size_t kLongMove = 512;  // points

// The last point up to a beat, or none.
const AutomationPoint* PointBefore(const std::vector<AutomationPoint>& points, float beat) {
  const auto next =
      std::upper_bound(points.begin(), points.end(), beat,
                       [](float at, const AutomationPoint& point) { return at < point.beat; });
  return next == points.begin() ? nullptr : &next[-1];
}

// Whether a curve has the same value all the way from one beat to the next point.
bool Stands(const AutomationLane& lane, float beat, float next) {
  const AutomationPoint* from = PointBefore(lane.points, beat);
  return (from && from->type == CurveType::Instant) ||
         std::fabs(lane.ValueAt(next) - lane.ValueAt(beat)) <= kThinning;
}

// A coarse wheel, or a mouse, doesn't say what lies between two of its steps: a line that stays
// within one needs few points.
float ToleranceFor(const std::vector<AutomationPoint>& points) {
  float step = 1;
  for (size_t i = 1; i < points.size(); ++i) {
    const float moved = std::fabs(points[i].value - points[i - 1].value);
    if (moved > 0) step = std::min(step, moved);
  }
  return std::clamp(step, kThinning, kCoarsest);
}

void Append(std::vector<AutomationPoint>& points, const AutomationLane& part, float start) {
  for (AutomationPoint point : part.points) {
    point.beat += start;
    points.push_back(point);
  }
}

}  // namespace

RecordedMove::RecordedMove(AutomationLane older, float end, float glide)
    : mOlder(std::move(older)), mEnd(end), mGlide(glide) {}

void RecordedMove::Add(float beat, float value) {
  const AutomationPoint point{beat, std::clamp(value, 0.0f, 1.0f), 0, CurveType::Power};
  mPassed = beat;
  if (mWritten.empty()) return mWritten.push_back(point);
  AutomationPoint& last = mWritten.back();
  if (beat - last.beat <= kSameBeat) {
    last.value = point.value;
    return;
  }
  if (point.value == last.value) return;
  const bool leaps = std::fabs(point.value - last.value) > kWheelStep;
  const bool stood = beat - last.beat > (leaps ? mGlide : kRest * mGlide);
  if (stood) last.type = CurveType::Instant;
  mWritten.push_back(point);
  if (mWritten.size() - mThinned > kLongMove) Finish();
}

void RecordedMove::StandUntil(float beat) {
  mPassed = std::min(std::max(beat, mWritten.back().beat), mEnd);
}

void RecordedMove::Finish() {
  const AutomationPoint last = mWritten.back();
  AutomationLane written;
  written.points.assign(mWritten.begin() + std::ptrdiff_t(mThinned), mWritten.end());
  written.Simplify(ToleranceFor(written.points));
  if (written.points.back().beat < last.beat) written.points.push_back(last);
  mWritten.resize(mThinned);
  mWritten.insert(mWritten.end(), written.points.begin(), written.points.end());
  mThinned = mWritten.size() - 1;
}

std::vector<AutomationPoint> RecordedMove::Points() const {
  std::vector<AutomationPoint> points;
  AppendBefore(points);
  const size_t first = points.size();
  points.insert(points.end(), mWritten.begin(), mWritten.end());
  AppendAfter(points);
  const auto stands = [&](size_t i) {
    return points[i].type == CurveType::Instant || i + 1 == points.size();
  };
  const bool goesOn = first > 0 && stands(first - 1) && stands(first) &&
                      points[first - 1].value == points[first].value;
  if (goesOn) points.erase(points.begin() + std::ptrdiff_t(first));  // nothing has moved there yet
  return points;
}

void RecordedMove::AppendBefore(std::vector<AutomationPoint>& points) const {
  const float end = mWritten.front().beat - kLeap;
  if (end <= 0) return;
  const AutomationPoint* last = PointBefore(mOlder.points, end);
  if (!last) return points.push_back({0, mOlder.ValueAt(0), 0, CurveType::Instant});
  points.assign(mOlder.points.data(), last);
  const bool isLast = last == &mOlder.points.back();
  if (isLast || last->type == CurveType::Instant || last[1].value == last->value) {
    points.push_back({last->beat, last->value, 0, CurveType::Instant});
  } else if (end - last->beat <= kSameBeat) {
    points.push_back(*last);
  } else {
    Append(points, mOlder.CopyRange(last->beat, end - last->beat), last->beat);
    const bool isJoined = std::fabs(points.back().value - mWritten.front().value) <= kThinning;
    if (isJoined) points.pop_back();  // the hand took hold of the curve where it was
  }
}

void RecordedMove::AppendAfter(std::vector<AutomationPoint>& points) const {
  const std::vector<AutomationPoint>& older = mOlder.points;
  const auto next = std::find_if(older.begin(), older.end(), [this](const AutomationPoint& point) {
    return point.beat > mPassed || point.beat >= mEnd;
  });
  const bool goesOn = next != older.end() && next->beat <= mEnd;
  if (!goesOn && std::isinf(mEnd)) return;
  const float resumed = goesOn ? next->beat : mEnd;
  if (mGlide == 0 || Stands(mOlder, mPassed, resumed)) {
    points.back().type = CurveType::Instant;
  } else if (mPassed > points.back().beat && mPassed < mEnd) {
    points.push_back({mPassed, LastValue(), 0, CurveType::Power});
  }
  if (goesOn) {
    points.insert(points.end(), next, older.end());
  } else if (next != older.end()) {
    Append(points, mOlder.CopyRange(mEnd, older.back().beat - mEnd), mEnd);
  } else {
    points.push_back({mEnd, mOlder.ValueAt(mEnd), 0, CurveType::Power});
  }
}

}  // namespace zarvine
