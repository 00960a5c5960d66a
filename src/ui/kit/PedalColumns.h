#pragma once

#include <functional>

#include "engine/fx/FxNodes.h"
#include "ui/kit/PedalCard.h"

namespace zarvine {

// Where a dragged pedal would come to lie.
struct PedalPlace {
  int stage = -1;     // -1 nowhere
  int position = -1;  // in that stage; -1: in a new one before it

  bool operator==(const PedalPlace&) const = default;
};

// Where the cards of a pedal board lie: a column for each stage, the pedals of a stage below one
// another. Layout units, as if nothing were scrolled.
struct PedalColumns {
  static constexpr float kWidth = PedalCard::kWidth, kHeight = PedalCard::kHeight;

  float gap = 15;  // between cards
  float leastTop = 30;
  IRECT area;
  FxChainStages stages;
  bool hasRoom = false;  // for one more column, so that nothing moves when a drag finds a place

  float Width() const;                              // with margins
  float Height(const PedalPlace& drop = {}) const;  // of the tallest column, with room at `drop`
  float Left(int column) const;
  float Top(size_t pedals) const;

  // Calls `place` for each pedal, while they make room for one more at `drop`. Returns that room,
  // absent when there is none.
  IRECT LayOut(const PedalPlace& drop,
               const std::function<void(FxNodeId node, const IRECT& card)>& place) const;

  // For a pedal that is dragged to that point, in the columns without the room that they make.
  PedalPlace FindPlace(float x, float y) const;
  float DistanceTo(const PedalPlace& place, float x, float y) const;
  // A place that was found keeps the pedal for a while. `before` is where it was.
  PedalPlace FollowDrag(FxNodeId node, const PedalPlace& before, float x, float y) const;
  FxChainStages With(FxNodeId node, const PedalPlace& place) const;
};

// Where it will come to lie: `room` is what the others leave, on the screen.
void DrawPedalMarker(IGraphics& g, const IRECT& room, bool isColumn, float gap, const IRECT& area);

}  // namespace zarvine
