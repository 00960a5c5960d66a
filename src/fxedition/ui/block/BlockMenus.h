#pragma once

#include "fxedition/ui/block/BlockWidget.h"
#include "ui/kit/WheelSteps.h"

namespace fxedition {

// Controls of a block that open a menu. Nothing changes before an entry is chosen.
class MenuControl : public BlockView {
 public:
  using BlockView::BlockView;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnPopupMenuHover(IPopupMenu*) override {}

 protected:
  virtual void FillMenu(IPopupMenu& menu) = 0;

 private:
  IPopupMenu mMenu;
};

// How a block is combined with those that are sent to it. The wheel steps through the modes.
class BlendModeButton : public MenuControl {
 public:
  BlendModeButton(const IRECT& r, int block);

  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void Draw(IGraphics& g) override;

 private:
  void FillMenu(IPopupMenu& menu) override;

  WheelSteps mWheel;
};

// Which blocks this one is sent to.
class MultiTargetMenuControl : public MenuControl {
 public:
  MultiTargetMenuControl(const IRECT& r, int block);

  void OnPopupMenuSelection(IPopupMenu* menu) override;
  void Draw(IGraphics& g) override;

 private:
  void FillMenu(IPopupMenu& menu) override;
  int Targets() const { return int(Value(kSlotSendTo)); }  // a bit for each
};

// The wave of a block, or of one of its LFOs as it goes on from now. A press chooses another one.
class WaveformMenu : public MenuControl {
 public:
  WaveformMenu(const IRECT& r, int block, int lfo = -1);  // -1: the oscillator

  void OnIdleTick() override;
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  void Draw(IGraphics& g) override;

 private:
  void FillMenu(IPopupMenu& menu) override;
  void DrawLfo(IGraphics& g);
  double LfoRate() const;  // Hz

  const int mLfo;
  double mShownPhase = 0;
};

}  // namespace fxedition
