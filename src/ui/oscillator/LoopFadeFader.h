#pragma once

#include "ui/oscillator/BlockWidget.h"
#include "ui/oscillator/SampleMarks.h"

namespace zarvine {

// A small fader that rides on a marker of the sample: how long the loop fades at its ends, how far
// starts are spread. A double click chooses the next curve of a fade.
class LoopFadeFader : public BlockWidget<IControl> {
 public:
  LoopFadeFader(const IRECT& display, int param, const IColor& colour);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;

 private:
  int Oscillator() const;
  SampleMarks Marks() const;
  bool IsShown() const;
  float Scale() const;
  float X() const;
  float Bottom() const;  // of the knob's way
  float Top() const;
  float KnobY() const;
  void EndDrag();

  const IColor mColour;
  const float mFullWidth;  // without zoom
  bool mDragging = false;
  double mDragValue = 0;
};

}  // namespace zarvine
