/*
 * Edits the lanes so that joined steps act as one note. GroupOf follows the joints to both sides,
 * and the group edits work on the range it finds. ArpDrag works out each value from the start and
 * the whole way, so calling it again with the same way changes nothing more.
 */
#include "ui/kit/ArpLanes.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

constexpr double kRest = 0.001;  // shorter steps are silent

}  // namespace

ArpLanes::Group ArpLanes::GroupOf(int step) const {
  Group group{step, step};
  while (IsJoinedToPrevious(group.first)) --group.first;
  while (group.last < kArpSteps - 1 && joined[size_t(group.last)]) ++group.last;
  return group;
}

double ArpLanes::GetTotalLength(const Group& group) const {
  const auto& lengths = values[kLength];
  if (lengths[size_t(group.first)] <= kRest) return 0;
  int step = group.first;
  while (step < group.last && lengths[size_t(step + 1)] > kRest) ++step;
  // Steps before the last sounding one count as full: 1, 1, 0.5, 0 gives 2 + 0.5 = 2.5.
  return step - group.first + lengths[size_t(step)];
}

void ArpLanes::SetTotalLength(const Group& group, double total) {
  for (int i = 0; i < group.Size(); ++i) {
    // The reverse: 2.5 over four steps becomes 1, 1, 0.5, 0.
    values[kLength][size_t(group.first + i)] = std::clamp(total - i, 0.0, 1.0);
  }
}

void ArpLanes::SetGroup(int row, const Group& group, double value) {
  auto& lane = values[size_t(row)];
  std::fill(lane.begin() + group.first, lane.begin() + group.last + 1, value);
}

void ArpLanes::SetAll(int row, double value) { values[size_t(row)].fill(value); }

void ArpLanes::ToggleJoint(int step) {
  bool& joint = joined[size_t(step)];
  joint = !joint;
  // Parting leaves the values alone; only joining has to even them out.
  if (!joint) return;
  const Group group = GroupOf(step);
  auto& lengths = values[kLength];
  for (int i = group.first; i < group.last; ++i) {
    // Closes the gap before a step that sounds: 0.5 and 1 become 1 and 1, while 0.5 and 0 stay.
    if (lengths[size_t(i + 1)] > kRest) lengths[size_t(i)] = 1;
  }
  for (const int row : {kNote, kVelocity}) {
    SetGroup(row, group, values[size_t(row)][size_t(group.first)]);
  }
}

void ArpDrag::Apply(ArpLanes& lanes, double way, bool fine, bool forAllSteps) const {
  constexpr double kLeastLength = 0.05;
  const ArpLanes::Group group = lanes.GroupOf(step);
  if (row == ArpLanes::kLength) {
    // For a group of two that starts at 1, a way of 100 gives (1 + 0.5) / 2 = 0.75, or 0.55 when
    // fine.
    const double share =
        std::clamp((start + way * (fine ? 0.001 : 0.005)) / group.Size(), 0.0, 1.0);
    if (forAllSteps) {
      for (int s = 0; s < kArpSteps; ++s) {
        lanes.values[ArpLanes::kLength][size_t(s)] = lanes.IsJoinedToPrevious(s) ? 0 : share;
      }
    } else {
      const double total = share * group.Size();
      lanes.SetTotalLength(group, total < kLeastLength ? 0 : total);
    }
    return;
  }
  // A semitone takes 5 units, or 20 when fine; velocity takes 200 for its whole range either way.
  const double value = row == ArpLanes::kNote
                           ? std::clamp(std::round(start + way * (fine ? 0.05 : 0.2)), -24.0, 24.0)
                           : std::clamp(start + way * 0.005, 0.0, 1.0);
  forAllSteps ? lanes.SetAll(row, value) : lanes.SetGroup(row, group, value);
}

}  // namespace zarvine
