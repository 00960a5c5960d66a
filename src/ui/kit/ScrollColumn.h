#pragma once

#include <algorithm>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Scrolls content that is higher than its view, by the bar beside it or by the content itself.
class ScrollColumn {
 public:
  enum class Track { kJumps, kPages };  // what a press beside the thumb does
  ScrollColumn(Track track, float leastThumb) : mTrackPress(track), mLeastThumb(leastThumb) {}

  void Place(const IRECT& view, const IRECT& track, float contentHeight);
  float Offset() const { return mOffset; }
  bool CanScroll() const { return mMost > 0.01f; }
  void ScrollTo(float offset) { mOffset = std::clamp(offset, 0.0f, mMost); }
  void ScrollBy(float distance) { ScrollTo(mOffset + distance); }

  // False: the point is on neither bar nor view, or there is nothing to scroll.
  bool Press(float x, float y);
  bool Drag(float y);  // false: nothing is held
  void Release() { mHeld = kNothing; }

  bool IsOnThumb(float x, float y) const { return CanScroll() && Thumb().Contains(x, y); }
  void DrawBar(IGraphics& g, bool hovered) const;  // nothing when all is seen

 private:
  enum Held { kNothing, kThumb, kContent };
  IRECT Thumb() const;
  float ThumbWay() const { return mTrack.Height() - Thumb().Height(); }  // from end to end

  const Track mTrackPress;
  const float mLeastThumb;
  IRECT mView, mTrack;
  float mContentHeight = 0, mMost = 0, mOffset = 0;
  Held mHeld = kNothing;
  float mPressY = 0, mPressOffset = 0;
};

}  // namespace zarvine
