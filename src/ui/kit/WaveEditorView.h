#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The part of a drawn wave that its editor shows, and where on the screen it stands. Positions are
// 0..1 along the cycle, values -1..1.
struct WaveEditorView {
  IRECT plot;
  float scrollBarGap = 2;  // from the plot
  double zoomX = 1, zoomY = 1;
  double scrollX = 0;  // position at the left edge
  double scrollY = 0;  // value in the middle

  float ToX(double position) const;
  float ToY(double value) const;
  double PositionAt(float x) const;
  double ValueAt(float y) const;

  void Reset();
  void Clamp();
  // What stands at a point of the screen stays there.
  void ZoomTo(double newZoomX, double newZoomY, float x, float y);
  void Place(double position, double value, float x, float y);
  void Move(float dX, float dY);

  // Scroll bars along the plot; nothing can be scrolled when a thumb fills its track.
  IRECT TrackX() const;
  IRECT TrackY() const;
  IRECT ThumbX() const;
  IRECT ThumbY() const;
  void JumpToX(float x);  // the view's middle
  void JumpToY(float y);
  void DragThumbX(float dX);
  void DragThumbY(float dY);

 private:
  double HiddenX() const { return 1 - 1 / zoomX; }
  double HiddenY() const;
};

// Two fingers that zoom along a wave; what began between them stays there.
struct WavePinch {
  bool active = false;
  double zoom = 1, place = 0;  // at the start
  float x = 0;

  bool Follow(const IGestureInfo& info, WaveEditorView& view, double mostZoom);  // true: it begins
};

}  // namespace zarvine
