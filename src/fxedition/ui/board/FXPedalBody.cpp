/*
 * Draws the card of one pedal and hands its presses, drags and wheel turns to the board, which
 * moves, removes and lays out the cards. The card itself keeps which part is hovered and, for the
 * reverb, which page is shown, as the value of its parameter.
 */
#include "fxedition/ui/board/FXPedalBody.h"

#include <utility>

#include "fxedition/engine/FxParamLayout.h"
#include "fxedition/ui/board/FXOverlay.h"
#include "ui/kit/FxPedalStyle.h"

namespace fxedition {

// Only the reverb gets a parameter; IsReverb goes by that index.
FXPedalBody::FXPedalBody(FXOverlay& board, int pedal, const std::string& name)
    : IControl({}, pedal == kPedalReverb ? int(kParamReverbPage) : -1),
      mBoard(board),
      mPedal(pedal),
      mName(name) {
  mDblAsSingleClick = true;
}

// Pages change elsewhere too, by the host.
void FXPedalBody::SetValueFromDelegate(double value) {
  // Read before the value changes. The page decides which knobs have a cell, so a new one needs a
  // new layout.
  const bool before = IsAdvanced();
  IControl::SetValueFromDelegate(value);
  if (IsAdvanced() != before) mBoard.LayoutPedals();
}

FXPedalBody::Part FXPedalBody::PartAt(float x, float y) const {
  const PedalCard card{mRECT};
  if (card.RemoveButton().Contains(x, y)) return Part::kRemove;
  return IsReverb() && card.PageSwitch().Contains(x, y) ? Part::kPage : Part::kCard;
}

bool FXPedalBody::IsHit(float x, float y) const {
  // A scrolled card can reach beyond the card area; what is clipped away there takes no presses.
  return IControl::IsHit(x, y) && mBoard.CardArea().Contains(x, y);
}

std::optional<int> FXPedalBody::HintIdAt(float x, float y) const {
  return PartAt(x, y) == Part::kPage ? GetParamIdx() : -1;
}

void FXPedalBody::OnMouseDown(float x, float y, const IMouseMod&) {
  const Part part = PartAt(x, y);
  if (part == Part::kRemove) return mBoard.RemovePedal(mPedal);
  if (part == Part::kCard) return mBoard.PressPedal(mPedal, x, y);
  // The switch flips between 0 and 1, and IsAdvanced reads values above 0.5 as the second page.
  SetValueFromUserInput(IsAdvanced() ? 0 : 1);
  mBoard.LayoutPedals();
}

void FXPedalBody::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mBoard.UpdateDrag(x, y);
}
// After a press on a button the board holds no pedal, so the release changes no order.
void FXPedalBody::OnMouseUp(float x, float y, const IMouseMod&) { mBoard.DropPedal(x, y); }

void FXPedalBody::OnTouchCancelled(float, float, const IMouseMod&) {
  mBoard.CancelDrag();
  // CancelDrag only resets the state; the layout closes the room made for the pedal.
  mBoard.LayoutPedals();
}

void FXPedalBody::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  mBoard.OnMouseWheel(x, y, mod, notches);
}

void FXPedalBody::OnMouseOver(float x, float y, const IMouseMod&) {
  const Part part = PartAt(x, y);
  if (std::exchange(mHovered, part) != part) SetDirty(false);
}

void FXPedalBody::OnMouseOut() {
  mHovered = Part::kCard;
  SetDirty(false);
}

// The caller gives the rectangle, so the card can be drawn away from its own place.
void FXPedalBody::DrawBody(IGraphics& g, const IRECT& r) const {
  const IColor& colour = GetFxPedalStyle(mPedal).colour;
  PedalCard{r}.Draw(g, mName, colour, PedalCard::Ground(colour),
                    mBoard.IsDragged(mPedal) ? 0.4f : 1);
}

void FXPedalBody::Draw(IGraphics& g) {
  g.PathClipRegion(mBoard.CardArea());
  DrawBody(g, mRECT);
  const PedalCard card{mRECT};
  card.DrawRemoveButton(g, mHovered == Part::kRemove);
  if (IsReverb()) card.DrawPageSwitch(g, IsAdvanced(), mHovered == Part::kPage);
  // Lifts the clip, which would otherwise cut what is drawn next.
  g.PathClipRegion();
}

}  // namespace fxedition
