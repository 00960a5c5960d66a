/*
 * Lays out pedal cards in columns and a tray, glides them to their places and lets them be
 * dragged. LayoutPedals sets the targets, and AnimateStep brings cards and scrolling there frame
 * by frame. A drag runs from PressPedal through UpdateDrag to DropPedal or CancelDrag; Arrange
 * then gives a changed order to the plug-in and tells the host. Places are kept as if nothing were
 * scrolled, and the offset is taken off when controls are placed.
 */
#include "fxedition/ui/board/FXOverlay.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/fx/FxStageEdits.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/board/FXPedalBody.h"
#include "fxedition/ui/board/FXScrollbarsDrawer.h"
#include "fxedition/ui/links/ModMultiplierKnob.h"
#include "fxedition/ui/links/ModulatableKnob.h"

namespace fxedition {

namespace {

constexpr float kGap = 20, kDragStart = 5;
constexpr float kTray = 60;                  // what looks out of it of a card
constexpr float kCorner = 125;               // beside it, with the scale button
constexpr float kFirstRow = 50, kRow = 147;  // of knobs: evenly over the whole card
constexpr int kGlideMs = 60'000;             // it ends when all is still

// Files can hold pedals that don't exist, or one twice. It sounds where it comes first.
FxChainStages WithoutStrays(FxChainStages stages) {
  unsigned seen = 0;
  for (auto& stage : stages) {
    std::erase_if(stage, [&seen](int pedal) {
      // `seen` has a bit for each pedal: after pedal 3 it is 8, and a second 3 is erased. The
      // range is tested first, as shifting by a negative or too large number is undefined.
      if (pedal < 0 || pedal >= kPedals || seen >> pedal & 1) return true;
      seen |= 1u << pedal;
      return false;
    });
  }
  // Comes last, as the loop above can empty a stage.
  std::erase_if(stages, [](const auto& stage) { return stage.empty(); });
  return stages;
}

}  // namespace

FXOverlay::FXOverlay() : IControl({}) { mColumns.gap = mColumns.leastTop = kGap; }

void FXOverlay::OnResize() {
  if (mDrawer) mDrawer->SetTargetAndDrawRECTs(mRECT);
  mSnaps = true;
  // Without a UI yet, mSnaps stays set for the first layout.
  if (GetUI()) LayoutPedals();
}

void FXOverlay::Hide(bool hide) {
  IControl::Hide(hide);
  if (mDrawer) mDrawer->Hide(hide);
  CancelDrag();
  mSnaps = true;
  // The cards' controls are not hidden with the board; the layout does that.
  LayoutPedals();
}

void FXOverlay::ShowOrder() {
  CancelDrag();
  mColumns.stages = WithoutStrays(PluginOf(*this).PedalStages());
  mSnaps = true;
  LayoutPedals();
}

void FXOverlay::Redraw() {
  SetDirty(false);
  if (mDrawer) mDrawer->SetDirty(false);
}

void FXOverlay::Draw(IGraphics& g) {
  g.FillRect(IColor::Opaque(30, 30, 34), mRECT);
  g.DrawLine(IColor::Opaque(100, 100, 70), mRECT.L, mRECT.T, mRECT.R, mRECT.T);
}

void FXOverlay::DrawMarker(IGraphics& g) const {
  if (mRoom.IsAbsent()) return;
  const IRECT room = mRoom.Move(-scroll.x.Whole(), -scroll.y.Whole());
  g.PathClipRegion(mCardArea);
  DrawPedalMarker(g, room, mDrop.position < 0, kGap, mCardArea);
  g.PathClipRegion();
}

// ---- Layout ----

FXOverlay::Card* FXOverlay::FindCard(int pedal) {
  const auto found = std::find_if(mCards.begin(), mCards.end(),
                                  [=](const Card& card) { return card.pedal == pedal; });
  return found == mCards.end() ? nullptr : &*found;
}

void FXOverlay::FindAreas() {
  // A drag opens the tray even when it is empty, so that a pedal can be dropped there.
  const bool hasTray = mDragging || std::any_of(mCards.begin(), mCards.end(),
                                                [](const Card& card) { return card.inTray; });
  const float top = mRECT.B - (hasTray ? kTray : 0);
  mCardArea = {mRECT.L, mRECT.T, mRECT.R, top};
  mTrayArea = {mRECT.L, top, mRECT.R - kCorner, mRECT.B};

  const float width = mColumns.Width(), height = mColumns.Height(mDrop) + 2 * kGap;
  bool tall = height > mCardArea.Height();
  const bool wide = width > mCardArea.Width() - (tall ? kBar : 0);
  // Each bar takes room from the other direction, so `tall` is tested again. In an area of 800 by
  // 600, cards of 900 by 595 need the lower bar; that leaves 586, so they need the side bar too.
  tall = height > mCardArea.Height() - (wide ? kBar : 0);
  if (tall) mCardArea.R -= kBar;
  if (wide) mCardArea.B -= kBar;
  scroll.x.most = std::max(0.0f, width - mCardArea.Width());
  scroll.y.most = std::max(0.0f, height - mCardArea.Height());
}

void FXOverlay::LayoutPedals() {
  // These flags come first, as FindAreas and LayOutTray go by them. A dragged pedal still counts
  // as placed until it is dropped.
  for (Card& card : mCards) card.inTray = !IsPlaced(mColumns.stages, card.pedal);
  mColumns.hasRoom = mDragging;
  FindAreas();
  mColumns.area = mCardArea;
  mRoom = mColumns.LayOut(mDrop, [&](int pedal, const IRECT& r) {
    if (Card* card = FindCard(pedal)) card->target = r;
  });
  LayOutTray();
  const bool snaps = std::exchange(mSnaps, false);
  for (Card& card : mCards) {
    // Cards in the tray and cards without a place yet don't glide.
    if (snaps || card.inTray || card.at.IsAbsent()) card.at = card.target;
    PlacePedalControls(card);
  }
  Animate();
}

void FXOverlay::LayOutTray() {
  constexpr float kPitch = PedalCard::kWidth + kGap;
  const float top = mRECT.B - kTray;
  float left = mRECT.L + kGap;
  for (Card& card : mCards) {
    if (!card.inTray) continue;
    card.target = {left, top, left + PedalCard::kWidth, top + PedalCard::kHeight};
    left += kPitch;
  }
  // `left` is a gap beyond the last card, so that card can be scrolled fully into view.
  tray.most = std::max(0.0f, left - mTrayArea.R);
}

void FXOverlay::PlacePedalControls(const Card& card) {
  const IRECT area = mCardArea;
  const PedalCard place{card.at.Move(-scroll.x.Whole(), -scroll.y.Whole()), kFirstRow, kRow};
  const bool shown = !IsHidden() && !card.inTray;  // the tray is drawn by the layer above
  PlaceOnBoard(*card.body, place.r, shown && area.Intersects(place.r));
  for (size_t i = 0; i < card.knobs.size(); ++i) {
    const int cell = card.body->KnobCell(int(i));
    // A negative cell means the knob is not on the page shown. It still gets a valid rectangle,
    // but is hidden.
    const IRECT r = place.Knob(std::max(cell, 0));
    const bool isSeen = shown && cell >= 0 && area.Intersects(r);
    card.knobs[i]->visiblePart = area;
    PlaceOnBoard(*card.knobs[i], r, isSeen);
    PlaceOnBoard(*card.companions[i], place.Companion(std::max(cell, 0)), isSeen);
  }
}

// ---- Motion ----

void FXOverlay::Animate() {
  Redraw();
  // A running animation reads the targets with every frame, so new ones need no restart.
  if (mAnimationFunc) return;
  StartAnimation(
      [this](IControl*) {
        if (!AnimateStep()) OnEndAnimation();
        Redraw();
      },
      kGlideMs);
}

bool FXOverlay::AnimateStep() {
  if (mDragging) FindDrop();  // the board may move under a pointer that rests
  bool moving = scroll.Step();
  tray.Step();
  moving |= tray.IsMoving();
  for (Card& card : mCards) {
    // With || in place of |=, the first moving card would keep the others from gliding.
    moving |= GlideCard(card.at, card.target);
    PlacePedalControls(card);
  }
  return moving;
}

void FXOverlay::OnMouseWheel(float, float y, const IMouseMod& mod, float notches) {
  // Without a tray its top is the lower edge of the board, so the wheel scrolls the cards.
  if (y >= mTrayArea.T) {
    tray.MoveBy(-40 * notches);
  } else {
    (mod.S ? scroll.x : scroll.y).MoveBy(-30 * notches);
  }
  Animate();
}

// ---- Pedals that are dragged ----

void FXOverlay::PressPedal(int pedal, float x, float y) {
  CancelDrag();
  mPressed = pedal;
  mPressX = x;
  mPressY = y;
}

void FXOverlay::UpdateDrag(float x, float y) {
  if (mPressed < 0) return;
  if (!mDragging) {
    // 3 across and 3 down is about 4.2 and still a click; 3 and 4 is 5 and starts the drag.
    if (std::hypot(x - mPressX, y - mPressY) < kDragStart) return;
    mDragging = true;
    // Opens the tray and makes room, which changes the card area used below.
    LayoutPedals();
  }
  mPointerX = x;
  mPointerY = y;
  scroll.FollowDrag(mCardArea, x, y);
  Animate();
  FindDrop();
}

void FXOverlay::FindDrop() {
  const float x = mPointerX, y = mPointerY;
  const PedalPlace place =
      mCardArea.Contains(x, y)
          ? mColumns.FollowDrag(mPressed, mDrop, x + scroll.x.Whole(), y + scroll.y.Whole())
          : PedalPlace{};
  if (place == mDrop) return;
  mDrop = place;
  LayoutPedals();
}

void FXOverlay::CancelDrag() {
  mPressed = -1;
  mDragging = false;
  mDrop = {};
  scroll.EndDrag();
}

bool FXOverlay::DropsIntoTray() const {
  // A pedal that came from the tray is in no stage, so dropping it there removes nothing.
  return mDragging && mPointerY >= mTrayArea.T && IsPlaced(mColumns.stages, mPressed);
}

void FXOverlay::DropPedal(float x, float y) {
  UpdateDrag(x, y);
  if (!mDragging) return CancelDrag();
  // Worked out before CancelDrag, which forgets the pedal and its drop place.
  FxChainStages stages = DropsIntoTray() ? zarvine::RemovePedal(mColumns.stages, mPressed)
                                         : mColumns.With(mPressed, mDrop);
  CancelDrag();
  Arrange(std::move(stages));
}

void FXOverlay::RemovePedal(int pedal) { Arrange(zarvine::RemovePedal(mColumns.stages, pedal)); }

void FXOverlay::Arrange(FxChainStages stages) {
  if (stages != mColumns.stages) {
    mColumns.stages = std::move(stages);
    PluginOf(*this).ArrangePedals(mColumns.stages);
    PluginOf(*this).Instance().host->StateChanged();
  }
  // Needed for an unchanged order too, to close the room and tray that the drag opened.
  LayoutPedals();
}

}  // namespace fxedition
