// What lies above the cards of the pedal board, and how the board is moved.
#include <algorithm>

#include "framework/core/Clock.h"
#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/ScrollThumb.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kBar = 16;                    // that takes the pointer
constexpr int64_t kWheelPause = 250'000'000;  // ns; before it the wheel stays with what it moves

}  // namespace

// ---- Places ----

IRECT FXOverlay::VerticalThumb() const {
  if (mScroll.y.most <= 0) return {};
  const ScrollThumb thumb = FindScrollThumb(mRECT.Height(), mScroll.y.most, mScroll.y.current);
  const float top = mRECT.T + thumb.start;
  return {mRECT.R - kBar, top, mRECT.R - 2, top + thumb.length};
}

IRECT FXOverlay::HorizontalThumb() const {
  const bool shown =
      mPress == Part::kHorizontalThumb || mScroll.x.IsMoving() || mScroll.y.IsMoving();
  if (mScroll.x.most <= 0 || !shown) return {};
  const ScrollThumb thumb = FindScrollThumb(mRECT.Width(), mScroll.x.most, mScroll.x.current);
  const float left = mRECT.L + thumb.start;
  return {left, mRECT.B - kBar, left + thumb.length, mRECT.B - 2};
}

IRECT FXOverlay::DrawerThumb() const {
  if (mDrawerX.most <= 0) return {};
  const ScrollThumb thumb = FindScrollThumb(mRECT.Width(), mDrawerX.most, mDrawerX.current);
  const float left = mRECT.L + thumb.start;
  return {left, mRECT.B - 10, left + thumb.length, mRECT.B - 2};
}

IRECT FXOverlay::CloseButton() const {
  return {mRECT.R - 56, mRECT.T + 2, mRECT.R - 4, mRECT.T + 50};
}

FXPedalBody* FXOverlay::ChipAt(float x, float y) const {
  if (IsHidden() || !mRECT.Contains(x, y)) return nullptr;
  for (const Card& card : mCards) {
    if (card.place == Card::kInDrawer && card.body->ChipStrip().Contains(x, y)) {
      return card.body;
    }
  }
  return nullptr;
}

FXOverlay::Part FXOverlay::PartAt(float x, float y) const {
  if (IsHidden() || !mRECT.Contains(x, y)) return Part::kNone;
  if (CloseButton().Contains(x, y)) return Part::kClose;
  if (VerticalThumb().Contains(x, y)) return Part::kVerticalThumb;
  if (HorizontalThumb().Contains(x, y)) return Part::kHorizontalThumb;
  return IsOverDrawer(x, y) ? Part::kDrawer : Part::kBoard;
}

bool FXOverlay::IsOverChrome(float x, float y) const {
  if (IsHidden() || !mRECT.Contains(x, y)) return false;
  return CloseButton().Contains(x, y) || (mScroll.y.most > 0 && x >= mRECT.R - kBar) ||
         (!HorizontalThumb().IsAbsent() && y >= mRECT.B - kBar);
}

bool FXOverlay::IsOverDrawer(float x, float y) const {
  const auto isChip = [](const Card& card) { return card.place == Card::kInDrawer; };
  if (!mRECT.Contains(x, y) || std::none_of(mCards.begin(), mCards.end(), isChip)) return false;
  return ChipAt(x, y) || y >= mRECT.B - 70;
}

// ---- Drawing ----

void FXOverlay::DrawChrome(IGraphics& g) const {
  if (IsHidden()) return;
  g.PathClipRegion(mRECT);
  for (const Card& card : mCards) {
    if (card.place == Card::kInDrawer) card.body->DrawCard(g);
  }
  if (!mSlot.IsAbsent()) {
    DrawPedalMarker(g, mSlot.Move(-mScroll.x.Whole(), -mScroll.y.Whole()), mDrop.position < 0,
                    mColumns.gap, mRECT);
  }
  const auto drawThumb = [&](const IRECT& r, Part part) {
    if (r.IsAbsent()) return;
    const bool active = mPress == part || mHovered == part;
    g.FillRoundRect({active ? 220 : 160, 255, 255, 255}, r, 4);
  };
  drawThumb(VerticalThumb(), Part::kVerticalThumb);
  drawThumb(HorizontalThumb(), Part::kHorizontalThumb);

  const bool closing = mHovered == Part::kClose;
  const float x = mRECT.R - 30, y = mRECT.T + 26;
  const IColor ring = closing ? kWhite : IColor::Opaque(220, 220, 220);
  g.FillCircle(closing ? IColor{230, 255, 95, 95} : IColor{180, 255, 5, 5}, x, y, 16);
  g.DrawCircle(ring, x, y, 16, closing ? 2.5f : 1.5f);
  g.DrawLine(ring, x - 7, y - 7, x + 7, y + 7, 3);
  g.DrawLine(ring, x + 7, y - 7, x - 7, y + 7, 3);
  if (const IRECT r = DrawerThumb(); !r.IsAbsent()) g.FillRoundRect({140, 200, 200, 255}, r, 3);
  g.PathClipRegion();
}

// ---- Pointer ----

void FXOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  EditorOf(*this).CloseTransients();
  mPress = PartAt(x, y);
  if (mPress == Part::kClose) return EditorOf(*this).ShowOverlay(this, false);
  if (mPress == Part::kVerticalThumb) mGrab = y - VerticalThumb().T;
  if (mPress == Part::kHorizontalThumb) mGrab = x - HorizontalThumb().L;
  Redraw();
}

void FXOverlay::OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod&) {
  if (mPress == Part::kVerticalThumb) {
    mScroll.y.target = OffsetOfThumb(mRECT.Height(), mScroll.y.most, y - mGrab - mRECT.T);
  } else if (mPress == Part::kHorizontalThumb) {
    mScroll.x.target = OffsetOfThumb(mRECT.Width(), mScroll.x.most, x - mGrab - mRECT.L);
  } else {
    ScrollBy(mPress, -dX, -dY);
  }
  Animate();
}

void FXOverlay::ScrollBy(Part part, float dX, float dY) {
  if (part == Part::kDrawer) {
    mDrawerX.MoveBy(dX);
  } else if (part == Part::kBoard) {
    mScroll.x.MoveBy(dX);
    mScroll.y.MoveBy(dY);
  }
  Animate();
}

void FXOverlay::OnMouseUp(float, float, const IMouseMod&) {
  mPress = Part::kNone;
  Redraw();
}

void FXOverlay::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  const int64_t now = Now();
  if (now - mLastWheel > kWheelPause) {
    mWheelPart = IsOverDrawer(x, y) ? Part::kDrawer : Part::kBoard;
  }
  mLastWheel = now;
  const bool sideways = mod.S || mWheelPart == Part::kDrawer;
  const float way = -notches * (mWheelPart == Part::kDrawer ? 40.0f : 30.0f);
  ScrollBy(mWheelPart, sideways ? way : 0, sideways ? 0 : way);
}

void FXOverlay::OnMouseOver(float x, float y, const IMouseMod&) {
  const Part part = PartAt(x, y);
  if (part != mHovered) Redraw();
  mHovered = part;
}

void FXOverlay::OnMouseOut() {
  mHovered = Part::kNone;
  Redraw();
}

}  // namespace zarvine
