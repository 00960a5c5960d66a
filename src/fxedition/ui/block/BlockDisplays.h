#pragma once

#include "fxedition/ui/block/BlockWidget.h"

namespace fxedition {

// What blocks show, and what says where a copy can go.

// Lit while an LFO is above its middle.
class LfoLamp : public BlockView {
 public:
  LfoLamp(const IRECT& r, int ofBlock, int lfo) : BlockView(r, ofBlock), mLfo(lfo) {
    mIgnoreMouse = true;
  }
  void OnIdleTick() override;
  void Draw(IGraphics& g) override;

 private:
  const int mLfo;
};

// The ground of the LFOs' pages, in the colour of the one that is shown.
class LFOContainer : public BlockView {
 public:
  LFOContainer(const IRECT& r, int ofBlock) : BlockView(r, ofBlock) { mIgnoreMouse = true; }
  void Draw(IGraphics& g) override;
};

// The shade over a block that isn't heard.
class DimmingOverlay : public BlockView {
 public:
  DimmingOverlay(const IRECT& r, int ofBlock) : BlockView(r, ofBlock) {
    mIgnoreMouse = mPaintedOnly = true;
  }
  void Draw(IGraphics& g) override;
};

// Where the hand sets the phase at which a wave begins.
class WaveformMarkerControl : public BlockWidget<IControl> {
 public:
  WaveformMarkerControl(const IRECT& r, int param, const IColor& colour)
      : BlockWidget(r, param), mColour(colour) {}

  bool IsHit(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void Draw(IGraphics& g) override;

 private:
  float X() const { return mRECT.L + mRECT.Width() * float(GetValue()); }

  const IColor mColour;
  bool mDragging = false;
};

// Copies a part of its block, and pastes one of the same kind.
class CopyButton : public BlockWidget<IControl> {
 public:
  CopyButton(const IRECT& r, const OscillatorPart& part) : BlockWidget(r), mPart(part) {}
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const OscillatorPart mPart;
};

// The frame of a section into which a copy can go.
class HighlightControl : public IControl {
 public:
  HighlightControl(const IRECT& r, const OscillatorPart& section) : IControl(r), mSection(section) {
    mIgnoreMouse = mPaintedOnly = true;
  }
  void Draw(IGraphics& g) override;

 private:
  const OscillatorPart mSection;
};

}  // namespace fxedition
