#pragma once

#include <cstdint>

namespace zarvine {

class MidiSeqOverlay;

// Scrolls the view while something is dragged and the pointer is near an edge of the timeline, the
// faster the closer. A press that began there has to move on or to leave first.
class AutoScroll {
 public:
  void Begin(const MidiSeqOverlay& view, float x, float y);  // at each press
  // At each movement and each tick. True: the view has moved.
  bool Step(MidiSeqOverlay& view, float x, float y, bool inTime, bool tracks);

 private:
  struct Axis {
    float pressed = 0;
    bool startedLow = false, startedHigh = false, leftLow = false, leftHigh = false;

    void Begin(float at, float low, float high, float scale);
    float Push(float at, float low, float high, float scale);  // -2.5..2.5, 0: stays
  };

  Axis mAcross, mDown;
  bool mHasMoved = false;
  int64_t mLastStep = 0;  // 0: it didn't scroll lately
};

}  // namespace zarvine
