#include "ui/kit/PedalColumns.h"

#include <algorithm>
#include <cmath>

#include "engine/fx/FxStageEdits.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kMargin = 40;

}  // namespace

float PedalColumns::Width() const {
  const int columns = int(stages.size()) + (hasRoom ? 1 : 0);
  return float(columns) * (kWidth + gap) - gap + 2 * kMargin;
}

float PedalColumns::Height(const PedalPlace& drop) const {
  size_t tallest = 0;
  for (int s = 0; s < int(stages.size()); ++s) {
    const bool hasRoomHere = drop.stage == s && drop.position >= 0;
    tallest = std::max(tallest, stages[size_t(s)].size() + hasRoomHere);
  }
  return tallest == 0 ? 0 : float(tallest) * (kHeight + gap) - gap;
}

float PedalColumns::Left(int column) const {
  const float first = area.L + kMargin + std::max(0.0f, (area.Width() - Width()) / 2);
  return std::floor(first) + float(column) * (kWidth + gap);
}

float PedalColumns::Top(size_t pedals) const {
  const float height = float(pedals) * (kHeight + gap) - gap;
  return std::floor(area.T + std::max((area.Height() - height) / 2, leastTop));
}

IRECT PedalColumns::LayOut(const PedalPlace& drop,
                           const std::function<void(FxNodeId, const IRECT&)>& place) const {
  IRECT room;
  const auto slot = [&](int column, float top, size_t row) {
    const float left = Left(column), y = top + float(row) * (kHeight + gap);
    return IRECT{left, y, left + kWidth, y + kHeight};
  };
  int column = 0;
  for (size_t s = 0; s <= stages.size(); ++s) {
    const bool isTarget = drop.stage == int(s);
    if (isTarget && drop.position < 0) room = slot(column++, Top(1), 0);
    if (s == stages.size()) break;
    const std::vector<FxNodeId>& stage = stages[s];
    const size_t free = isTarget && drop.position >= 0 ? size_t(drop.position) : stage.size() + 1;
    const float top = Top(stage.size() + (free <= stage.size()));
    if (free <= stage.size()) room = slot(column, top, free);
    for (size_t i = 0; i < stage.size(); ++i) place(stage[i], slot(column, top, i + (i >= free)));
    ++column;
  }
  return room;
}

PedalPlace PedalColumns::FindPlace(float x, float y) const {
  const float reach = 1.5f * gap;
  const int count = int(stages.size());
  for (int stage = 0; stage <= count; ++stage) {
    const float line = Left(stage) - gap / 2;
    const bool outside = (stage == 0 && x < line) || (stage == count && x > line);
    if (std::abs(x - line) < reach || outside) return {stage, -1};
  }
  const int stage = std::clamp(int((x - Left(0)) / (kWidth + gap)), 0, count - 1);
  const int pedals = int(stages[size_t(stage)].size());
  const float top = Top(size_t(pedals));
  for (int position = 0; position <= pedals; ++position) {
    const float line = top + float(position) * (kHeight + gap) - gap / 2;
    const bool outside = (position == 0 && y < line) || (position == pedals && y > line);
    if (std::abs(y - line) < reach || outside) return {stage, position};
  }
  return {};
}

float PedalColumns::DistanceTo(const PedalPlace& place, float x, float y) const {
  const float left = Left(place.stage);
  if (place.position < 0) {
    const float way = x - (left - gap / 2);
    return place.stage == 0 && way < kWidth + gap ? 0 : std::abs(way);
  }
  const float line =
      Top(stages[size_t(place.stage)].size()) + float(place.position) * (kHeight + gap) - gap / 2;
  return std::hypot(x - std::clamp(x, left, left + kWidth), y - line);
}

PedalPlace PedalColumns::FollowDrag(FxNodeId node, const PedalPlace& before, float x,
                                    float y) const {
  const float hold = 3 * gap, longHold = 5 * gap;  // the long one while no other place is near
  const float distance = before.stage < 0 ? 0 : DistanceTo(before, x, y);
  if (before.stage >= 0 && distance < hold) return before;
  const PedalPlace place = FindPlace(x, y);
  if (place.stage < 0 && before.stage >= 0 && distance < longHold) return before;
  return With(node, place) == stages ? PedalPlace{} : place;  // it may lie there already
}

FxChainStages PedalColumns::With(FxNodeId node, const PedalPlace& place) const {
  if (place.stage < 0) return stages;
  return place.position < 0 ? PutInGap(stages, node, place.stage)
                            : PutInStage(stages, node, place.stage, place.position);
}

void DrawPedalMarker(IGraphics& g, const IRECT& room, bool isColumn, float gap, const IRECT& area) {
  const float x = room.L - gap / 2, y = std::clamp(room.CentreY(), area.T + 2, area.B - 18);
  const IRECT marker =
      isColumn ? IRECT{x - 2, area.T, x + 2, area.B} : IRECT{room.L, y - 2, room.R, y + 2};
  g.FillRect(IColor::Opaque(0, 255, 255), marker);
  g.DrawRect(kWhite, marker);
}

}  // namespace zarvine
