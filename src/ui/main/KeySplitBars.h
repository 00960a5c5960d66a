#pragma once

#include <functional>
#include <vector>

#include "ui/kit/Toolkit.h"

namespace zarvine {

class Zarvine;

// The key ranges of the oscillators that have one, as bars above the keys of a keyboard. A bar is
// moved at its middle and resized at its ends. Both keyboards show them.
class KeySplitBars {
 public:
  // Where the keys are: the left edge of a key, 128 the end of the last one.
  using KeyEdge = std::function<float(int key)>;
  struct Place {
    float top, room;                // what the lanes may take
    float leastHeight, mostHeight;  // of a lane
    float gap;                      // between lanes
    int lowKey, highKey;            // that are shown
    KeyEdge edge;
  };
  struct Bar {
    int oscillator, low, high, lane;
    IRECT r;
  };

  // Bars that overlap stand in lanes of their own.
  std::vector<Bar> Find(const Zarvine& plugin, const Place& place) const;

  enum Part { kLow, kHigh, kMiddle };
  // The bar there, null when there is none.
  static const Bar* At(const std::vector<Bar>& bars, float x, float y);
  static Part PartAt(const Bar& bar, float x);

  // ---- One drag: a press on a bar, then keys under the pointer
  void Begin(Zarvine& plugin, const Bar& bar, Part part, int key);
  void Move(Zarvine& plugin, int key);
  void End(Zarvine& plugin);
  bool IsDragging() const { return mOscillator >= 0; }

  // ---- The pointer over the keyboard that shows them, and away from it
  void PointAt(IControl& keyboard, const std::vector<Bar>& bars, float x, float y);
  void Leave(IControl& keyboard);
  void Draw(IGraphics& g, const std::vector<Bar>& bars) const;

 private:
  void Hover(IControl& keyboard, const Bar* bar);

  int mOscillator = -1, mHovered = -1;
  Part mPart = kMiddle;
  int mKey = 0, mLow = 0, mHigh = 0;  // at the press
};

}  // namespace zarvine
