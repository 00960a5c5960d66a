#pragma once

#include "ui/kit/ArpGridView.h"
#include "ui/kit/HintSource.h"
#include "ui/modulation/LinkTarget.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// The 16 steps of an oscillator's arpeggiator: joints between them above, then rows of lengths,
// notes and velocities. As a whole it takes links to what moves through the steps; a strip below
// shows them.
class ArpGridControl : public BlockWidget<IControl>,
                       public HintSource,
                       public LinkTarget,
                       public IdleListener {
 public:
  ArpGridControl(const IRECT& r, int oscillator);

  int LinkedParam() const override;
  bool IsArpGrid() const override { return true; }

  void OnAttached() override;
  void OnIdleTick() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void Draw(IGraphics& g) override;
  std::optional<int> HintIdAt(float x, float y) const override;

 private:
  ArpGridView View() const;
  ArpGridHand::Point PointAt(float x, float y, const IMouseMod& mod) const;
  ArpLanes ReadLanes() const;
  void WriteLanes(const ArpLanes& lanes);  // only what differs
  int Leader() const;                      // the oscillator whose steps are played here, -1 its own
  int PlayingStep() const;
  double TriggerPlace() const;  // of what moves through the steps, -1 nothing does
  void DrawLinks(IGraphics& g) const;

  const int mOscillator;
  ArpGridView::Cell mHovered;
  ArpGridHand mHand;
  int mShownStep = -1;
  double mShownTrigger = -1;
};

}  // namespace zarvine
