#include "songedit/PointEdits.h"

#include <algorithm>
#include <cmath>

#include "songedit/DragRoom.h"

namespace zarvine {

namespace {

constexpr float kSameBeat = 1e-5f;
constexpr float kClosest = 0.001f;  // beats between a dragged point and its neighbour

}  // namespace

void SeqModel::SortActiveLanePoints() {
  AutomationLane* lane = ActiveLane();
  if (!lane) return;
  struct Entry {
    AutomationPoint point;
    bool isSelected;
  };
  std::vector<Entry> entries;
  for (int i = 0; i < int(lane->points.size()); ++i) {
    entries.push_back({lane->points[size_t(i)], selectedPoints.contains(i)});
  }
  std::stable_sort(entries.begin(), entries.end(),
                   [](const Entry& a, const Entry& b) { return IsEarlier(a.point, b.point); });
  lane->points.clear();
  selectedPoints.clear();
  for (const Entry& entry : entries) {
    const bool isSame =
        !lane->points.empty() && entry.point.beat - lane->points.back().beat <= kSameBeat;
    if (isSame) lane->points.pop_back();
    lane->points.push_back(entry.point);
    if (entry.isSelected) selectedPoints.insert(int(lane->points.size()) - 1);
  }
}

void SeqModel::ReplaceOrInsertLanePoint(const AutomationPoint& point) {
  AutomationLane* lane = ActiveLane();
  if (!lane) return;
  const auto known =
      std::find_if(lane->points.begin(), lane->points.end(), [&](const AutomationPoint& other) {
        return std::fabs(other.beat - point.beat) <= kSameBeat;
      });
  selectedPoints.insert(int(known - lane->points.begin()));
  if (known == lane->points.end()) {
    lane->points.push_back(point);
  } else {
    *known = point;
  }
  SortActiveLanePoints();
}

void LaneStroke::DrawTo(SeqModel& model, float beat, float value) {
  AutomationLane* lane = model.ActiveLane();
  if (!lane) return;
  beat = std::clamp(std::round(beat / mSpacing) * mSpacing, 0.0f, model.lengthBeats);
  const AutomationPoint point{beat, std::clamp(value, 0.0f, 1.0f), 0, CurveType::Linear};
  if (!mHasBegun) {
    mLast = point;
    mTouched = {beat, beat};
    mHasBegun = true;
  }
  const float first = std::min(mLast.beat, beat) - kSameBeat;
  const float last = std::max(mLast.beat, beat) + kSameBeat;
  std::erase_if(lane->points,
                [&](const AutomationPoint& old) { return old.beat >= first && old.beat <= last; });
  if (std::fabs(beat - mLast.beat) > kSameBeat) lane->points.push_back(mLast);
  lane->points.push_back(point);
  std::stable_sort(lane->points.begin(), lane->points.end(), IsEarlier);

  mLast = point;
  mTouched = {std::min(mTouched.start, beat), std::max(mTouched.end, beat)};
  model.editCursor = beat;
  model.selectedPoints.clear();
  for (int i = 0; i < int(lane->points.size()); ++i) {
    const float at = lane->points[size_t(i)].beat;
    if (at >= mTouched.start && at <= mTouched.end) model.selectedPoints.insert(i);
  }
}

PointDrag::PointDrag(const SeqModel& model) {
  if (const AutomationLane* lane = model.ActiveLane()) mBefore = lane->points;
}

void PointDrag::Move(SeqModel& model, float beats, float value) const {
  AutomationLane* lane = model.ActiveLane();
  if (!lane || lane->points.size() != mBefore.size()) return;
  const auto isSelected = [&](int i) { return model.selectedPoints.contains(i); };
  DragRoom time, height;
  for (const int i : model.selectedPoints) {
    const AutomationPoint& point = mBefore[size_t(i)];
    const bool hasNext = i + 1 < int(mBefore.size());
    const float before = i > 0 && !isSelected(i - 1) ? mBefore[size_t(i) - 1].beat + kClosest : 0;
    const float after =
        hasNext && !isSelected(i + 1) ? mBefore[size_t(i) + 1].beat - kClosest : model.lengthBeats;
    time.Add(point.beat - before, after - point.beat);
    height.Add(point.value, 1 - point.value);
  }
  beats = time.Limit(beats);
  value = height.Limit(value);
  for (const int i : model.selectedPoints) {
    lane->points[size_t(i)] = mBefore[size_t(i)];
    lane->points[size_t(i)].beat += beats;
    lane->points[size_t(i)].value += value;
  }
}

}  // namespace zarvine
