#include "ui/main/EdgeScroll.h"

#include <algorithm>
#include <cmath>

#include "framework/core/Clock.h"

namespace zarvine {

namespace {

constexpr float kZone = 44, kWayOut = 30, kOnwards = 10, kStillAtOrigin = 28;
constexpr float kRest = 250, kSpeedUp = 350;  // ms

}  // namespace

EdgeScroll::Motion EdgeScroll::Follow(const iplug::igraphics::IRECT& view, float x, float y,
                                      float fromX, float fromY, const Room& room) {
  // How deep the pointer is in each edge's zone; negative outside.
  const auto depths = [&view](float px, float py, float(&depth)[kEdges]) {
    depth[kUp] = view.T + kZone - py;
    depth[kDown] = py - (view.B - kZone);
    depth[kLeft] = view.L + kZone - px;
    depth[kRight] = px - (view.R - kZone);
  };
  float depth[kEdges];
  if (fromX >= 0 && fromY >= 0) {
    if (!mArmed) {
      Reset();
      mArmed = true;
      mFromX = fromX;
      mFromY = fromY;
      depths(fromX, fromY, depth);
      for (int edge = 0; edge < kEdges; ++edge) mBeganAt[edge] = depth[edge] >= 0;
    }
    if (std::hypot(x - mFromX, y - mFromY) < kStillAtOrigin) {
      mDirections = 0;
      return {};
    }
  }
  depths(x, y, depth);
  const float outwards[kEdges] = {mFromY - y, y - mFromY, mFromX - x, x - mFromX};
  const bool possible[kEdges] = {room.up, room.down, room.left, room.right};
  float factor[kEdges] = {};
  int directions = 0;
  for (int edge = 0; edge < kEdges; ++edge) {
    if (mArmed && depth[edge] < -kWayOut) mLeft[edge] = true;
    const bool allowed = !mArmed || !mBeganAt[edge] || mLeft[edge] || outwards[edge] > kOnwards;
    if (!possible[edge] || !allowed || depth[edge] < 0) continue;
    factor[edge] = std::clamp(depth[edge] / kZone, 0.2f, 1.2f);
    directions |= 1 << edge;
  }
  const int64_t now = iplug::Now();
  if (directions != mDirections) mSince = now;
  mDirections = directions;
  const float waited = float(double(now - mSince) / 1e6) - kRest;
  if (directions == 0 || waited < 0) return {};
  return {factor[kRight] - factor[kLeft], factor[kDown] - factor[kUp],
          std::clamp(waited / kSpeedUp, 0.0f, 1.0f) * 10 + 6};
}

}  // namespace zarvine
