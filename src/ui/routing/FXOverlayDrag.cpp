// Pedals that are dragged over the board.
#include <algorithm>
#include <cmath>

#include "plugin/FxStageEdits.h"
#include "plugin/Zarvine.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kWidth = FXPedalBody::kWidth, kHeight = FXPedalBody::kHeight;
constexpr float kGap = FXOverlay::kGap;
constexpr float kReach = 1.5f * kGap;  // of a place between pedals
constexpr float kHold = 3 * kGap;      // a place that is found keeps the pedal that far
constexpr float kLongHold = 5 * kGap;  // unless another one is near
constexpr float kEdge = 80, kFastest = 10;

}  // namespace

FxChainStages FXOverlay::Arrange(const DropPlace& place) const {
  const FxNodeId node = mDragged->Node();
  if (place.stage < 0) return mStages;
  return place.position < 0 ? PutInGap(mStages, node, place.stage)
                            : PutInStage(mStages, node, place.stage, place.position);
}

// Places are looked for where the cards are without the room that they make.
FXOverlay::DropPlace FXOverlay::FindDropPlace(float x, float y) const {
  const int stages = int(mStages.size());
  x += mX.Whole();
  y += mY.Whole();
  for (int gap = 0; gap <= stages; ++gap) {
    const float line = ColumnLeft(gap) - kGap / 2;
    if (std::abs(x - line) < kReach || (gap == 0 && x < line) || (gap == stages && x > line)) {
      return {gap, -1};
    }
  }
  const int stage = std::clamp(int((x - ColumnLeft(0)) / (kWidth + kGap)), 0, stages - 1);
  const int pedals = int(mStages[size_t(stage)].size());
  const float top = ColumnTop(size_t(pedals));
  for (int position = 0; position <= pedals; ++position) {
    const float line = top + float(position) * (kHeight + kGap) - kGap / 2;
    const bool outside = (position == 0 && y < line) || (position == pedals && y > line);
    if (std::abs(y - line) < kReach || outside) return {stage, position};
  }
  return {};
}

float FXOverlay::DistanceTo(const DropPlace& place, float x, float y) const {
  x += mX.Whole();
  y += mY.Whole();
  const float left = ColumnLeft(place.stage);
  if (place.position < 0) {
    const float way = x - (left - kGap / 2);
    return place.stage == 0 && way < kWidth + kGap ? 0 : std::abs(way);
  }
  const float line = ColumnTop(mStages[size_t(place.stage)].size()) +
                     float(place.position) * (kHeight + kGap) - kGap / 2;
  return std::hypot(x - std::clamp(x, left, left + kWidth), y - line);
}

void FXOverlay::ScrollNearEdges(float x, float y) {
  // The drawer lies at an edge: what is taken out of it moves nothing yet.
  mPulls |= mRECT.Grow(-kEdge).Contains(x, y);
  if (!mPulls) return;
  const auto pull = [](float toStart, float toEnd, const GlidingOffset& offset, float most) {
    if (toStart < kEdge && offset.target > 0) return (toStart / kEdge - 1) * kFastest;
    if (toEnd < kEdge && offset.target < most) return (1 - toEnd / kEdge) * kFastest;
    return 0.0f;
  };
  mPullX = std::clamp(pull(x - mRECT.L, mRECT.R - x, mX, mMostX), -kFastest, kFastest);
  mPullY = std::clamp(pull(y - mRECT.T, mRECT.B - y, mY, mMostY), -kFastest, kFastest);
}

void FXOverlay::DragPedal(const FXPedalBody& body, float x, float y) {
  if (mDragged != &body) {
    mDragged = &body;
    mDrop = {};
    LayoutPedals();
  }
  ScrollNearEdges(x, y);
  Animate();
  const float distance = mDrop.stage < 0 ? 0 : DistanceTo(mDrop, x, y);
  if (mDrop.stage >= 0 && distance < kHold) return;
  DropPlace place = FindDropPlace(x, y);
  if (place.stage < 0 && mDrop.stage >= 0 && distance < kLongHold) return;
  if (Arrange(place) == mStages) place = {};  // it lies there already
  if (place == mDrop) return;
  mDrop = place;
  LayoutPedals();
}

void FXOverlay::CancelDrag() {
  mDragged = nullptr;
  mDrop = {};
  mPullX = mPullY = 0;
  mPulls = false;
}

void FXOverlay::DropPedal(const FXPedalBody& body, float x, float y) {
  DragPedal(body, x, y);
  const FxChainStages stages = Arrange(mDrop);
  CancelDrag();
  if (stages != mStages) PluginOf(*this).ArrangePedals(stages);
  LayoutPedals();
}

void FXOverlay::RemovePedalFromChain(FxNodeId node) {
  PluginOf(*this).ArrangePedals(RemovePedal(mStages, node));
  LayoutPedals();
}

}  // namespace zarvine
