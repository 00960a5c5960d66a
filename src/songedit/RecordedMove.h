#pragma once

#include <vector>

#include "plugin/arrangement/AutomationLane.h"

namespace zarvine {

// What a hand that moves a knob or wheel makes of an automation lane. All that it passes over gives
// way; before it the lane stays as it was, and after it the lane goes on to its next older point.
class RecordedMove {
 public:
  // `older`: the lane so far, with a point or more. `end`: the beat from which on it stays as it
  // is, such as the end of a loop. `glide`: beats between two values up to which the hand went from
  // one to the other; 0 for a switch, which has nothing between them.
  RecordedMove(AutomationLane older, float end, float glide);

  void Add(float beat, float value);  // in the order in which they come
  void StandUntil(float beat);        // at the last value
  void Finish();                      // leaves out the points that the curve doesn't need

  float LastValue() const { return mWritten.back().value; }
  std::vector<AutomationPoint> Points() const;  // of the whole lane, with the move

 private:
  void AppendBefore(std::vector<AutomationPoint>& points) const;
  void AppendAfter(std::vector<AutomationPoint>& points) const;

  AutomationLane mOlder;
  float mEnd, mGlide;
  std::vector<AutomationPoint> mWritten;  // by the hand
  size_t mThinned = 0;                    // of them, up to the last one that stays
  float mPassed = 0;                      // the last beat that has given way
};

}  // namespace zarvine
