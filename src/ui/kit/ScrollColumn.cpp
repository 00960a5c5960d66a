#include "ui/kit/ScrollColumn.h"

#include <algorithm>

namespace zarvine {

void ScrollColumn::Place(const IRECT& view, const IRECT& track, float contentHeight) {
  mView = view;
  mTrack = track;
  mContentHeight = contentHeight;
  mMost = std::max(contentHeight - view.Height(), 0.0f);
  ScrollTo(mOffset);
}

IRECT ScrollColumn::Thumb() const {
  const float height = std::min(
      std::max(mTrack.Height() * mView.Height() / std::max(mContentHeight, 1.0f), mLeastThumb),
      mTrack.Height());
  const float top = mTrack.T + (mTrack.Height() - height) * (mMost > 0 ? mOffset / mMost : 0);
  return {mTrack.L, top, mTrack.R, top + height};
}

bool ScrollColumn::Press(float x, float y) {
  if (!CanScroll()) return false;
  const IRECT thumb = Thumb();
  if (mTrack.Contains(x, y) && !thumb.Contains(x, y)) {
    if (mTrackPress == Track::kPages) {
      constexpr float kPage = 0.75f;
      ScrollBy((y < thumb.T ? -kPage : kPage) * mView.Height());
      return true;
    }
    if (ThumbWay() > 0) ScrollTo(mMost * (y - thumb.Height() / 2 - mTrack.T) / ThumbWay());
  }
  mHeld = mTrack.Contains(x, y) ? kThumb : mView.Contains(x, y) ? kContent : kNothing;
  mPressY = y;
  mPressOffset = mOffset;
  return mHeld != kNothing;
}

bool ScrollColumn::Drag(float y) {
  if (mHeld == kContent) ScrollTo(mPressOffset - (y - mPressY));
  if (mHeld == kThumb && ThumbWay() > 0) {
    ScrollTo(mPressOffset + (y - mPressY) * mMost / ThumbWay());
  }
  return mHeld != kNothing;
}

void ScrollColumn::DrawBar(IGraphics& g, bool hovered) const {
  if (!CanScroll()) return;
  constexpr float kCorner = 3;
  const bool lit = hovered || mHeld == kThumb;
  g.FillRoundRect({45, 255, 255, 255}, mTrack, kCorner);
  g.FillRoundRect(lit ? IColor{220, 210, 210, 220} : IColor{140, 160, 160, 170}, Thumb(), kCorner);
}

}  // namespace zarvine
