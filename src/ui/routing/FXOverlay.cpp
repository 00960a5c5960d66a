/*
 * Lays out pedal cards on a scrolled board and in a drawer of chips, and glides them to their
 * places. LayoutPedals copies the plugin's stages into mColumns, gives the cards a place and a
 * target and starts the animation; AnimateStep then moves them frame by frame until all is still.
 * PlacePedalControls turns a card's position into rectangles for its body, label, cells and knobs.
 * Resizing, showing, hiding and loading a sound set mSnaps, which the next layout uses up to skip
 * the glide.
 */
#include "ui/routing/FXOverlay.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/fx/FxStageEdits.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"
#include "ui/kit/FXClippedLabel.h"
#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/routing/FXRoutingMatrixSlot.h"
#include "ui/routing/FXScrollbarsDrawer.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

namespace {

constexpr float kWidth = FXPedalBody::kWidth, kHeight = FXPedalBody::kHeight;
constexpr float kChipWidth = kWidth / 2, kChipGap = 15, kChipPitch = kChipWidth + kChipGap;
constexpr float kMargin = 40;     // around the chips
constexpr int kGlideMs = 60'000;  // it ends when all is still

// A control wholly outside `board` is placed as not shown, even when its card is shown.
void Place(const IRECT& board, IControl& control, const IRECT& r, bool shown) {
  PlaceOnBoard(control, r, shown && board.Intersects(r));
}

// The drawer begins with what is wanted most.
int DrawerOrder(FxNodeId node) {
  const int type = GetFxNodePedalType(node);
  if (type == kPedalDelay) return 0;
  if (type == kPedalReverb) return 1;
  return type == kPedalVolume ? 3 : 2;
}

}  // namespace

FXOverlay::FXOverlay(const IRECT& r) : Overlay(r) {}

void FXOverlay::CloseOthers() {
  Editor& editor = EditorOf(*this);
  editor.linkMatrixOverlay->Hide(true);
  editor.routingMatrixOverlay->Hide(true);
  editor.midiSeqOverlay->Hide(true);
}

void FXOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

// The arrangement may change elsewhere: a preset is loaded.
void FXOverlay::OnIdleTick() {
  // mColumns keeps the stages of the last layout, so a difference means that the cards are out of
  // date.
  if (!IsHidden() && PluginOf(*this).pedals.Stages() != mColumns.stages) LayoutPedals();
}

void FXOverlay::OnResize() {
  if (mDrawer) mDrawer->SetTargetAndDrawRECTs(mRECT);
  mSnaps = true;
  // Without a UI the layout waits; mSnaps stays set, so the first one made later does not glide.
  if (GetUI()) LayoutPedals();
}

void FXOverlay::Hide(bool hide) {
  const bool changes = IsHidden() != hide;
  IControl::Hide(hide);
  if (mDrawer) mDrawer->Hide(hide);
  if (!changes) return;
  CancelDrag();
  mPress = mHovered = mWheelPart = Part::kNone;
  mSnaps = true;
  if (hide) {
    // Must follow IControl::Hide: PlacePedalControls asks IsHidden() what to show, and needs force
    // to get past its check for a card that has not moved.
    for (Card& card : mCards) PlacePedalControls(card, true);
    if (mAnimationFunc) OnEndAnimation();
  } else {
    LayoutPedals();
  }
}

void FXOverlay::OnSoundLoaded() {
  CancelDrag();
  mScroll = {};
  mDrawerX = {};
  mPress = mHovered = mWheelPart = Part::kNone;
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

// ---- Layout ----

FXOverlay::Card* FXOverlay::FindCard(FxNodeId node) {
  const auto found = std::find_if(mCards.begin(), mCards.end(),
                                  [&](const Card& card) { return card.node == node; });
  return found == mCards.end() ? nullptr : &*found;
}

bool FXOverlay::IsPlaced(FxNodeId node) const { return zarvine::IsPlaced(mColumns.stages, node); }

IRECT FXOverlay::CardArea() const {
  return {mRECT.L, mRECT.T, mRECT.R, mRECT.B - FXPedalBody::kChipHeight};
}

void FXOverlay::LayoutPedals() {
  // Nothing is lost by leaving: Hide(false) lays out again.
  if (IsHidden()) return;
  FxChainStages stages = PluginOf(*this).pedals.Stages();
  if (stages != mColumns.stages) mDrop = {};  // it was found in others
  mColumns.stages = std::move(stages);
  mColumns.area = mRECT;
  mColumns.hasRoom = mDragged != nullptr;
  mScroll.x.most = std::max(0.0f, mColumns.Width() - mRECT.Width());
  mScroll.y.most = std::max(0.0f, mColumns.Height() + 130 - mRECT.Height());  // past the drawer

  // All begin as parked; the callback and then LayOutDrawer pick those that are seen, so a card
  // that neither takes ends up hidden.
  for (Card& card : mCards) card.place = Card::kParked;
  mSlot = mColumns.LayOut(mDrop, [this](FxNodeId node, const IRECT& r) {
    Card* card = FindCard(node);
    if (!card) return;
    card->place = Card::kOnBoard;
    card->target = r;
  });
  LayOutDrawer();
  const bool snaps = std::exchange(mSnaps, false);
  for (Card& card : mCards) {
    // Only cards on the board glide, and only from a place they already had; chips and parked
    // cards jump.
    if (snaps || card.place != Card::kOnBoard || card.at.IsAbsent()) card.at = card.target;
    PlacePedalControls(card, true);
  }
  Animate();
}

// One chip for each type, with its first pedal that is in no stage.
void FXOverlay::LayOutDrawer() {
  std::vector<Card*> chips;
  unsigned types = 0;
  for (Card& card : mCards) {
    if (card.place == Card::kOnBoard) continue;
    card.target = {};
    // One bit for each type already met. If two pedals of a type are free, the first in mCards
    // becomes the chip and the second stays parked.
    const unsigned type = 1u << GetFxNodePedalType(card.node);
    if (!(types & type)) chips.push_back(&card);
    types |= type;
  }
  std::stable_sort(chips.begin(), chips.end(), [](const Card* a, const Card* b) {
    return DrawerOrder(a->node) < DrawerOrder(b->node);
  });
  float left = mRECT.L + 20;
  const float top = mRECT.B - FXPedalBody::kChipHeight;
  for (Card* chip : chips) {
    chip->place = Card::kInDrawer;
    chip->target = {left, top, left + kChipWidth, top + kHeight};
    left += kChipPitch;
  }
  // The last chip has no gap after it, and kMargin covers the 20 on the left and as much on the
  // right. A width below the overlay's leaves nothing to scroll.
  const float width = float(chips.size()) * kChipPitch - kChipGap + kMargin;
  mDrawerX.most = std::max(0.0f, width - mRECT.Width());
}

// ---- Cards ----

void FXOverlay::PlacePedalControls(Card& card, bool force) {
  FXPedalBody& body = *card.body;
  const bool isChip = card.place == Card::kInDrawer;
  const bool shown = !IsHidden() && card.place != Card::kParked;
  const IRECT r = isChip ? card.at.Move(-mDrawerX.Whole(), 0)
                         : card.at.Move(-mScroll.x.Whole(), -mScroll.y.Whole());
  // In a glide, a card whose rectangle is unchanged needs no more work; a layout forces its way
  // past, as visibility can change without a move.
  if (!force && r == body.mRECT) return;
  if (shown && r != body.mRECT) body.SetTargetAndDrawRECTs(r);
  // Chips are drawn and pressed in the layer above all cards.
  const bool onBoard = shown && !isChip;
  // True when hidden but wanted, or visible but not wanted, so Hide is called only on a change.
  if (body.IsHidden() == (onBoard && mRECT.Intersects(r))) body.Hide(!body.IsHidden());

  const bool isVolume = IsVolumeNode(card.node);
  const IRECT area = FXPedalBody::RoutingArea(r, isVolume);
  Place(mRECT, *card.label, {r.L, area.T, r.R, area.T + 17.5f}, onBoard);
  card.label->visiblePart = mRECT;
  const int columns = isVolume ? 1 : 4, rows = kOscillators / columns;
  const float top = area.T + (isVolume ? 28 : 17.5f);
  const float width = area.Width() / float(columns), height = (area.B - top) / float(rows);
  for (int o = 0; o < int(card.cells.size()); ++o) {
    // Row by row: with four columns, index 5 lands in column 1 of row 1, both counted from 0.
    const float x = area.L + float(o % columns) * width, y = top + float(o / columns) * height;
    const IRECT cell =
        IRECT{x, y, x + width, y + height}.Grow(isVolume ? -10 : -3, isVolume ? -5 : -3);
    FXRoutingMatrixSlot& slot = *card.cells[size_t(o)];
    slot.visiblePart = mRECT;
    Place(mRECT, slot, cell, onBoard);
  }
  PlaceKnobs(card, onBoard);
}

void FXOverlay::PlaceKnobs(const Card& card, bool shown) {
  const PedalCard place{card.body->mRECT};
  for (size_t i = 0; i < card.knobs.size(); ++i) {
    // A negative cell means that the knob has no place: it is hidden, and max only keeps the index
    // from going below 0.
    const int cell = card.body->KnobCell(int(i));
    card.knobs[i]->visiblePart = mRECT;
    Place(mRECT, *card.knobs[i], place.Knob(std::max(cell, 0)), shown && cell >= 0);
    Place(mRECT, *card.companions[i], place.Companion(std::max(cell, 0)), shown && cell >= 0);
  }
}

// ---- Motion ----

void FXOverlay::Animate() {
  Redraw();
  // A running animation picks up new targets by itself, as it reads them in each frame.
  if (mAnimationFunc) return;
  StartAnimation(
      [this](IControl*) {
        if (!AnimateStep()) OnEndAnimation();
        Redraw();
      },
      kGlideMs);
}

bool FXOverlay::AnimateStep() {
  if (mDragged) FindDrop();  // the board may move under a pointer that rests
  bool moving = mScroll.Step();
  mDrawerX.Step();
  moving |= mDrawerX.IsMoving();
  for (Card& card : mCards) {
    if (card.place == Card::kParked) continue;
    moving |= GlideCard(card.at, card.target);
    PlacePedalControls(card);
  }
  return moving;
}

}  // namespace zarvine
