#pragma once

#include "framework/graphics/Types.h"
#include "ui/kit/GlidingOffset.h"
#include "ui/shell/PanelChildren.h"

namespace zarvine {

// Where the view stands on the strip of oscillator blocks, and how it gets there: offsets glide to
// their targets. While it is zoomed, one section fills the view. Layout units; no controls in here.
class PanelScroll {
 public:
  using IRECT = iplug::igraphics::IRECT;
  static constexpr float kBar = 16;    // the tabs below and at the right, which are scroll bars too
  static constexpr float kCross = 46;  // room for the cross that ends the zoom
  static constexpr float kContentHeight = kStripBottom - kStripTop;

  void SetView(const IRECT& view);  // the panel's place in the window
  const IRECT& View() const { return mView; }
  IRECT Viewport() const;  // without the bars
  IRECT ZoomPort() const;  // ... and without the cross and the bar of a zoomed section

  // ---- Offsets
  float X() const { return mX.Whole(); }  // whole units, so that controls stay sharp
  float Y() const { return mY.Whole(); }
  float TargetX() const { return mX.target; }
  float TargetY() const { return mY.target; }
  float MostX() const { return mX.most; }
  float MostY() const { return mY.most; }
  void MoveTo(float x, float y);  // glides there, as far as the strip goes
  bool Step();                    // one frame; true: the whole-unit offsets changed
  bool IsMoving() const;
  int Oscillator() const;  // that the view stands at, or is zoomed into
  int Section() const;

  // ---- Zoom
  int zoom = -1;  // oscillator * kBlockSections + section, -1 none
  void ZoomInto(int id);
  float ZoomScale() const;
  float ZoomOffset() const { return mZoomOffset; }
  float ZoomOverflow() const;        // how much of the section lies below the viewport
  bool SetZoomOffset(float offset);  // true: it changed

  // Where a rectangle of the strip is in the window, zoomed or not.
  IRECT Map(const IRECT& place) const;

 private:
  IRECT mView;
  GlidingOffset mX, mY;
  float mZoomOffset = 0;
};

// Section `section` of the block of `oscillator`, on the strip.
PanelScroll::IRECT SectionArea(int oscillator, int section);

}  // namespace zarvine
