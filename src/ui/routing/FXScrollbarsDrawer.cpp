#include "ui/routing/FXScrollbarsDrawer.h"

#include <utility>

#include "ui/routing/FXOverlay.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/shell/Editor.h"

namespace zarvine {

FXScrollbarsDrawer::FXScrollbarsDrawer(const IRECT& r) : IControl(r) { mPaintedOnly = true; }

FXOverlay& FXScrollbarsDrawer::Board() const { return *EditorOf(*this).fxOverlay; }

IControl& FXScrollbarsDrawer::Pressed() const {
  return mPressedChip ? static_cast<IControl&>(*mPressedChip) : Board();
}

bool FXScrollbarsDrawer::IsHit(float x, float y) const {
  return !IsHidden() && (Board().IsOverChrome(x, y) || Board().ChipAt(x, y));
}

void FXScrollbarsDrawer::OnMouseDown(float x, float y, const IMouseMod& mod) {
  mPressedChip = Board().IsOverChrome(x, y) ? nullptr : Board().ChipAt(x, y);
  Pressed().OnMouseDown(x, y, mod);
}

void FXScrollbarsDrawer::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) {
  Pressed().OnMouseDrag(x, y, dX, dY, mod);
}

void FXScrollbarsDrawer::OnMouseUp(float x, float y, const IMouseMod& mod) {
  Pressed().OnMouseUp(x, y, mod);
  mPressedChip = nullptr;
}

void FXScrollbarsDrawer::OnTouchCancelled(float x, float y, const IMouseMod& mod) {
  Pressed().OnTouchCancelled(x, y, mod);
  mPressedChip = nullptr;
}

void FXScrollbarsDrawer::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  Board().OnMouseWheel(x, y, mod, notches);
}

void FXScrollbarsDrawer::OnMouseOver(float x, float y, const IMouseMod& mod) {
  FXPedalBody* chip = Board().IsOverChrome(x, y) ? nullptr : Board().ChipAt(x, y);
  FXPedalBody* before = std::exchange(mHoveredChip, chip);
  if (before && before != chip) before->OnMouseOut();
  if (chip) chip->OnMouseOver(x, y, mod);
  Board().OnMouseOver(x, y, mod);
  SetDirty(false);
}

void FXScrollbarsDrawer::OnMouseOut() {
  if (mHoveredChip) std::exchange(mHoveredChip, nullptr)->OnMouseOut();
  Board().OnMouseOut();
  SetDirty(false);
}

void FXScrollbarsDrawer::Draw(IGraphics& g) { Board().DrawChrome(g); }

}  // namespace zarvine
