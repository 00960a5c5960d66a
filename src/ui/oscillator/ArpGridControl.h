#pragma once

#include "ui/kit/ArpLanes.h"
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
  struct Cell {
    int row = -1, step = -1;  // row kJoints: the joint behind the step
    bool operator==(const Cell&) const = default;
    explicit operator bool() const { return step >= 0; }
  };
  static constexpr int kJoints = ArpLanes::kRows;

  // ---- Places
  float Scale() const;  // the panel's zoom
  float StepLeft(int step) const;
  float RowTop(int row) const;
  Cell CellAt(float x, float y) const;

  // ---- Values
  int ParamOf(const Cell& cell) const;
  ArpLanes ReadLanes() const;
  void WriteLanes(const ArpLanes& lanes);  // only what differs
  void Restore(const Cell& cell, const IMouseMod& mod);
  int Leader() const;  // the oscillator whose steps are played here, -1 its own
  int PlayingStep() const;
  double TriggerPlace() const;  // of what moves through the steps, -1 nothing does

  // ---- Drawing
  void DrawJoints(IGraphics& g, const ArpLanes& lanes, int steps) const;
  void DrawStep(IGraphics& g, const ArpLanes& lanes, int step, bool active) const;
  void DrawLinks(IGraphics& g) const;

  const int mOscillator;
  Cell mHovered;
  ArpDrag mDrag{-1, -1, 0};
  double mWay = 0;          // of this drag, upwards
  bool mRestoring = false;  // after a double click, for every step on the way
  int64_t mReleased = 0;    // 0: nothing that a double click could follow
  float mPressX = 0, mPressY = 0;
  int mShownStep = -1;
  double mShownTrigger = -1;
};

}  // namespace zarvine
