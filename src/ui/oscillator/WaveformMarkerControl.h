#pragma once

#include "ui/modulation/LinkTarget.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/oscillator/SampleMarks.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// A line across a display that marks a place in its wave, with a handle below: where notes start,
// or a loop. It takes links, which are drawn as bars beside the handle.
class WaveformMarkerControl : public BlockWidget<IControl>,
                              public LinkTarget,
                              public MotionListener {
 public:
  WaveformMarkerControl(const IRECT& display, int param, const IColor& colour);

  int LinkedParam() const override { return GetParamIdx(); }
  IRECT LinkArea() const override;  // the handle
  bool IsMarkerControl() const override { return true; }
  void OnSourcesMoved(const SourceMotion& motion) override;

  void OnAttached() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsDirty() override;
  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;

 protected:
  int Slot() const;
  SampleMarks Marks() const;
  float Scale() const;  // the panel's zoom
  float XOf(int slot) const;
  // How far the handle of a marker hangs below the display, so that it covers no other.
  float DropOf(int slot) const;
  float DisplayBottom() const;
  bool AreNear(float x, float otherX) const;
  virtual bool IsShown() const;  // not while the display shows an envelope or a filter
  bool IsLit() const { return mDragging || mMouseIsOver; }
  // The way of the hand as a part of the display, finely with Shift, in the sample's direction.
  double Travel(float dX, const IMouseMod& mod) const;

  const IColor mColour;
  bool mDragging = false;

 private:
  void EndDrag();
  // Before a drag moves the loop: adds its shift to its ends.
  void TakeUpShift();
  void Send(int slot, double plain);
  void DrawLinks(IGraphics& g, float x, float base) const;

  const float mFullWidth;  // without zoom
  double mDragValue = 0;
  bool mIsShown = false;
};

}  // namespace zarvine
