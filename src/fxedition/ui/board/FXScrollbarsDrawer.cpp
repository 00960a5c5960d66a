#include "fxedition/ui/board/FXScrollbarsDrawer.h"

#include <utility>

#include "fxedition/ui/board/FXPedalBody.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/ScrollThumb.h"

namespace fxedition {

FXScrollbarsDrawer::FXScrollbarsDrawer(FXOverlay& board) : IControl({}), mBoard(board) {
  mPaintedOnly = true;
  mDblAsSingleClick = true;
}

// ---- Scroll bars

GlidingOffset& FXScrollbarsDrawer::ScrollOf(Bar bar) const {
  if (bar == kVertical) return mBoard.scroll.y;
  return bar == kHorizontal ? mBoard.scroll.x : mBoard.tray;
}

IRECT FXScrollbarsDrawer::Track(Bar bar) const {
  if (ScrollOf(bar).most <= 0) return {};
  const IRECT &cards = mBoard.CardArea(), &tray = mBoard.TrayArea();
  if (bar == kVertical) return {cards.R, cards.T, cards.R + FXOverlay::kBar, cards.B};
  if (bar == kHorizontal) return {cards.L, cards.B, cards.R, cards.B + FXOverlay::kBar};
  return {tray.L, tray.B - FXOverlay::kBar, tray.R, tray.B};
}

IRECT FXScrollbarsDrawer::Thumb(Bar bar) const {
  const IRECT track = Track(bar);
  if (track.IsAbsent()) return {};
  const GlidingOffset& scroll = ScrollOf(bar);
  const float length = bar == kVertical ? track.Height() : track.Width();
  const ScrollThumb thumb = FindScrollThumb(length, scroll.most, scroll.current);
  if (bar == kVertical) {
    return {track.L, track.T + thumb.start, track.R, track.T + thumb.start + thumb.length};
  }
  return {track.L + thumb.start, track.T, track.L + thumb.start + thumb.length, track.B};
}

// A card that rises out of the tray lies over the bar above it.
FXScrollbarsDrawer::Bar FXScrollbarsDrawer::BarAt(float x, float y) const {
  if (Track(kTray).Contains(x, y)) return kTray;
  if (PedalAt(x, y) >= 0) return kNoBar;
  for (const Bar bar : {kVertical, kHorizontal}) {
    if (Track(bar).Contains(x, y)) return bar;
  }
  return kNoBar;
}

// ---- Tray

IRECT FXScrollbarsDrawer::Strip(const FXOverlay::Card& card) const {
  constexpr float kRise = 20;  // under the pointer
  IRECT r = card.at.Move(-mBoard.tray.Whole(), 0);
  if (card.pedal == mHovered) r = r.Move(0, -kRise);
  return r;
}

int FXScrollbarsDrawer::PedalAt(float x, float y) const {
  if (x >= mBoard.TrayArea().R) return -1;
  for (const FXOverlay::Card& card : mBoard.Cards()) {
    if (card.inTray && Strip(card).Contains(x, y)) return card.pedal;
  }
  return -1;
}

// ---- Pointer

bool FXScrollbarsDrawer::IsHit(float x, float y) const {
  return IControl::IsHit(x, y) &&
         (!mBoard.CardArea().Contains(x, y) || BarAt(x, y) != kNoBar || PedalAt(x, y) >= 0);
}

void FXScrollbarsDrawer::OnMouseDown(float x, float y, const IMouseMod&) {
  mHeld = BarAt(x, y);
  const int pedal = PedalAt(x, y);
  if (mHeld == kNoBar) {
    if (pedal >= 0) mBoard.PressPedal(pedal, x, y);
    return;
  }
  const IRECT thumb = Thumb(mHeld);
  if (!thumb.Contains(x, y)) mHeld = kNoBar;
  mGrab = mHeld == kVertical ? y - thumb.T : x - thumb.L;
  SetDirty(false);
}

void FXScrollbarsDrawer::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (mHeld == kNoBar) return mBoard.UpdateDrag(x, y);
  const IRECT track = Track(mHeld);
  const bool vertical = mHeld == kVertical;
  GlidingOffset& scroll = ScrollOf(mHeld);
  scroll.target = OffsetOfThumb(vertical ? track.Height() : track.Width(), scroll.most,
                                (vertical ? y - track.T : x - track.L) - mGrab);
  mBoard.Animate();
}

void FXScrollbarsDrawer::OnMouseUp(float x, float y, const IMouseMod&) {
  if (std::exchange(mHeld, kNoBar) == kNoBar) mBoard.DropPedal(x, y);
  SetDirty(false);
}

void FXScrollbarsDrawer::OnTouchCancelled(float, float, const IMouseMod&) {
  mHeld = kNoBar;
  mBoard.CancelDrag();
  mBoard.LayoutPedals();
}

void FXScrollbarsDrawer::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  mBoard.OnMouseWheel(x, y, mod, notches);
}

void FXScrollbarsDrawer::OnMouseOver(float x, float y, const IMouseMod&) {
  const int pedal = PedalAt(x, y);
  const Bar bar = BarAt(x, y);
  if (pedal != mHovered || bar != mHoveredBar) SetDirty(false);
  mHovered = pedal;
  mHoveredBar = bar;
}

void FXScrollbarsDrawer::OnMouseOut() {
  mHovered = -1;
  mHoveredBar = kNoBar;
  SetDirty(false);
}

// ---- Drawing

void FXScrollbarsDrawer::Draw(IGraphics& g) {
  mBoard.DrawMarker(g);
  const IRECT tray = mBoard.TrayArea();
  if (!tray.IsEmpty()) {
    const IRECT ground{mRECT.L, tray.T, mRECT.R, mRECT.B};
    g.FillRect(IColor::Opaque(20, 20, 23), ground);
    g.DrawLine(IColor::Opaque(70, 70, 80), mRECT.L, tray.T, mRECT.R, tray.T);
    if (mBoard.DropsIntoTray()) g.DrawRect(kAccentColour, ground.Grow(-1), 2);
  }
  const auto drawThumb = [&](Bar bar) {
    const IRECT thumb = Thumb(bar);
    const bool active = mHeld == bar || mHoveredBar == bar;
    if (!thumb.IsAbsent()) g.FillRoundRect({active ? 220 : 120, 255, 255, 255}, thumb.Grow(-3), 4);
  };
  drawThumb(kVertical);
  drawThumb(kHorizontal);
  g.PathClipRegion({tray.L, mRECT.T, tray.R, mRECT.B});
  for (const FXOverlay::Card& card : mBoard.Cards()) {
    if (card.inTray) card.body->DrawBody(g, Strip(card));
  }
  drawThumb(kTray);
  g.PathClipRegion();
}

}  // namespace fxedition
