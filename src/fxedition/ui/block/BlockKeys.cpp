#include "fxedition/ui/block/BlockKeys.h"

#include <cmath>

#include "framework/core/IParam.h"
#include "fxedition/engine/ZarvineFXDSP.h"
#include "ui/kit/OctaveKeys.h"

namespace fxedition {

// ---- Keys: their mask counts from A, the picture from C ----

int MiniKeyboardControl::Mask() const { return int(std::lround(GetParam()->Plain(GetValue()))); }

void MiniKeyboardControl::OnMouseDown(float x, float y, const IMouseMod&) {
  const int note = OctaveKeyAt(mRECT, x, y);
  if (note < 0) return;
  SetValueFromUserInput(GetParam()->Normalize(Mask() ^ 1 << (note + 3) % 12));
}

void MiniKeyboardControl::Draw(IGraphics& g) {
  DrawOctaveKeys(g, mRECT, Mask() >> 3 | (Mask() & 7) << 9);
}

// ---- Steps ----

ArpLanes ArpGridControl::ReadLanes() const {
  return ArpLanes::Read([this](int slot) { return Value(slot); });
}

void ArpGridControl::WriteLanes(const ArpLanes& lanes) {
  ZarvineFX& effects = PluginOf(*this);
  lanes.Write([&](int slot, double value) {
    const int param = FxParamLayout::Block(block, slot);
    if (std::abs(Value(slot) - value) < 1e-9) return;
    effects.SendParameterValueFromUI(param, effects.GetParam(param)->Normalize(value));
  });
  SetDirty(false);
}

int ArpGridControl::PlayingStep() const {
  if (!IsOn(kSlotArpOn)) return -1;
  return PluginOf(*this).engines[size_t(block)]->arpeggiator.currentStep;
}

void ArpGridControl::OnIdleTick() {
  if (PlayingStep() != mShownStep) SetDirty(false);
}

void ArpGridControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  ArpLanes lanes = ReadLanes();
  if (mHand.Press(View(), lanes, {x, y, mod.R, mod.S})) WriteLanes(lanes);
}

void ArpGridControl::OnMouseDrag(float x, float y, float, float dY, const IMouseMod& mod) {
  ArpLanes lanes = ReadLanes();
  if (mHand.Drag(View(), lanes, {x, y, mod.R, mod.S}, dY)) WriteLanes(lanes);
}

void ArpGridControl::OnMouseUp(float, float, const IMouseMod&) { mHand.Release(); }
void ArpGridControl::OnTouchCancelled(float, float, const IMouseMod&) { mHand.Cancel(); }

void ArpGridControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockView::OnMouseOver(x, y, mod);
  const ArpGridView::Cell cell = View().CellAt(x, y);
  if (std::exchange(mHovered, cell) != cell) SetDirty(false);
}

void ArpGridControl::OnMouseOut() {
  BlockView::OnMouseOut();
  mHovered = {};
}

std::optional<int> ArpGridControl::HintIdAt(float x, float y) const {
  const ArpGridView::Cell cell = View().CellAt(x, y);
  if (!cell) return std::nullopt;
  return FxParamLayout::Block(block, ArpLanes::SlotOf(cell.row, cell.step));
}

void ArpGridControl::Draw(IGraphics& g) {
  mShownStep = PlayingStep();
  View().Draw(g, ReadLanes(), {int(Value(kSlotArpSteps)), mShownStep, mHovered});
}

}  // namespace fxedition
