/*
 * Runs a popup menu of nested panels, from opening through hovering and scrolling to the choice.
 * Pointer events pass through TrackPointer, which finds the hovered cell, records whether the
 * pointer has really moved, updates the sub-menus and previews the item. The pair of mActive and
 * mHovered is the state all else rests on: CloseMenu reports whatever it names, so dismissing
 * means clearing mHovered first. A short animation follows opening and closing, and its end moves
 * the state on.
 */
#include "ui/kit/IPopupMenuControl.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/core/Clock.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/MenuLabel.h"

namespace zarvine {

namespace {

// Times compared with Now are in nanoseconds; the constants ending in Ms go to the animation as
// milliseconds.
constexpr int64_t kMs = 1'000'000;
constexpr int kFadeInMs = 100;
constexpr int kBusyAfterCloseMs = 300;
constexpr int64_t kSubMenuDelay = 350 * kMs;
constexpr int64_t kLongPress = 500 * kMs;  // a release inside the menu chooses after this time
constexpr float kMoveThreshold = 25;       // layout units
constexpr float kTremble = 3;              // of a hand that clicks

// How far beside the active panel the pointer still works in it.
constexpr float kReachX = 8, kReachY = 20;
constexpr float kBridgeHeight = 6;  // above and below the way to a sub-menu
constexpr float kFacingEdge = 2;

}  // namespace

IPopupMenuControl::IPopupMenuControl(const IText& text) : PopupPresenter(IRECT{}) {
  style.text = text;
  mHide = true;
}

// ---- Opening and closing ----

void IPopupMenuControl::Open(IPopupMenu& menu, const IRECT& anchor) {
  if (!options.allowedAreaSet) options.allowedArea = GetUI()->Bounds();
  // Everything left from the last use is reset before the panels are built, since one object
  // serves all menus.
  mState = State::Expanding;
  mRested = mFirstHovered = {};
  mHovered = -1;
  mRestingSince = mOpenedAt = Now();
  mHasReference = mMoved = mPressedInside = mScrolledByHover = false;
  mPanels.clear();
  mAnchor = anchor;
  PlaceRoot(menu, anchor);
  mActive = 0;
  Hide(false);
  UpdateBounds();
  GetUI()->PointerPosition(mOpenedX, mOpenedY);
  const std::vector<IRECT>& cells = mPanels[0].cells;
  const auto beneath = std::find_if(cells.begin(), cells.end(), [this](const IRECT& cell) {
    return cell.Contains(mOpenedX, mOpenedY);
  });
  // Remembers the cell that happened to appear under the pointer. The user hasn't picked it, so
  // TrackPointer won't preview it at first.
  mBeneath = {0, beneath == cells.end() ? -1 : int(beneath - cells.begin())};
  Animate();
}

void IPopupMenuControl::CloseMenu() {
  if (!IsOpen()) return;
  mState = State::Closing;
  Hide(true);
  IPopupMenu* menu = mActive >= 0 ? mPanels[size_t(mActive)].menu : nullptr;
  if (menu) {
    // The item must be read before the panels are cleared, as it is found through them.
    const IPopupMenu::Item* item = HoveredItem();
    const bool chosen = item && item->IsChoosable();
    // -1 tells the owner that nothing was chosen, and replaces an index that hovering may have
    // set.
    menu->SetChosenIndex(chosen ? mPanels[size_t(mActive)].CellToItemIndex(mHovered) : -1);
  }
  // The menu belongs to the control that opened it and may be refilled from here on.
  mPanels.clear();
  mActive = mHovered = -1;
  mRested = {};
  mScrolledByHover = false;
  options = {.allowedArea = {}, .preferBelowAnchor = options.preferBelowAnchor};
  Animate();
  if (menu) menu->RunFunction();
  GetUI()->SetControlValueAfterPopupMenu(menu);
}

// Chooses by a path of item indices, one for each level: {2, 0} opens the sub-menu of item 2 and
// chooses its first item. An empty path, a missing or disabled item or one without the needed
// sub-menu gives false and leaves the menu open.
bool IPopupMenuControl::Choose(const std::vector<int>& items) {
  if (!IsOpen()) return false;
  mActive = 0;
  for (size_t level = 0; level < items.size(); ++level) {
    MenuPanel& panel = mPanels[size_t(mActive)];
    // ScrollBy takes a difference, so the present offset is subtracted. Item 7 with one header and
    // an offset of 2 gives 3.
    if (panel.scrolls) panel.ScrollBy(items[level] - panel.headerCount - 1 - panel.offset);
    mHovered = 0;
    while (mHovered < int(panel.cells.size()) && panel.CellToItemIndex(mHovered) != items[level]) {
      ++mHovered;
    }
    const IPopupMenu::Item* item = panel.ItemAt(mHovered);
    if (!item || item->IsDisabled()) return false;
    if (level + 1 == items.size()) {
      if (!item->IsChoosable()) return false;
      // CloseMenu takes the choice from mActive and mHovered, which the loop has just set.
      CloseMenu();
      return true;
    }
    if (!item->subMenu) return false;
    OpenSubMenu({mActive, mHovered});
    mActive = InnermostSubMenu();
  }
  return false;
}

void IPopupMenuControl::Animate() {
  StartAnimation(
      [this](IControl*) {
        const double progress = AnimationProgress();
        if (mState == State::Expanding) {
          // Only the root panel fades in. While closing, the same animation merely measures time
          // until the state becomes Closed.
          mPanels[0].weight = float(std::min(progress, 1.0)) * style.opacity;
        }
        if (progress >= 1) OnEndAnimation();
      },
      mState == State::Expanding ? kFadeInMs : kBusyAfterCloseMs);
}

void IPopupMenuControl::OnEndAnimation() {
  if (mState == State::Expanding) mState = State::Expanded;
  if (mState == State::Closing) mState = State::Closed;
  PopupPresenter::OnEndAnimation();
}

// ---- Following the pointer ----

bool IPopupMenuControl::IsHit(float x, float y) const {
  return IsOpen() && std::any_of(mPanels.begin(), mPanels.end(), [=](const MenuPanel& panel) {
           return panel.shown && panel.target.Contains(x, y);
         });
}

const IPopupMenu::Item* IPopupMenuControl::HoveredItem() const {
  return mActive >= 0 && mHovered >= 0 ? mPanels[size_t(mActive)].ItemAt(mHovered) : nullptr;
}

int IPopupMenuControl::InnermostSubMenu() const {
  // Searched from the end and without panel 0, which is the root.
  for (int i = int(mPanels.size()); i-- > 1;) {
    if (mPanels[size_t(i)].shown) return i;
  }
  return -1;
}

// On the way from its item to an open sub-menu the pointer may cross other items: it heads for the
// sub-menu while it moves inside the triangle between where it was and that panel's facing edge.
bool IPopupMenuControl::HeadsFor(const MenuPanel& subMenu, float x, float y) const {
  const bool onRight = subMenu.rect.CentreX() > mPanels[size_t(subMenu.parent)].rect.CentreX();
  const float edge = onRight ? subMenu.rect.L : subMenu.rect.R;
  const float way = edge - mPointerX, moved = x - mPointerX;
  // Standing still, moving away and going past the edge don't count as heading there; the first
  // test also prevents a division by zero.
  if (way == 0 || moved == 0 || moved / way < 0 || moved / way > 1) return false;
  const float share = moved / way;
  // The triangle widens with the way covered. From (100, 100) to an edge at x 200 with a panel
  // from y 80 to 300, a move to x 120 covers a fifth, so y may lie between 94.8 and 141.2.
  const float top = mPointerY + (subMenu.rect.T - kBridgeHeight - mPointerY) * share;
  const float bottom = mPointerY + (subMenu.rect.B + kBridgeHeight - mPointerY) * share;
  return y >= top && y <= bottom;
}

IPopupMenuControl::PanelCell IPopupMenuControl::FindHovered(float x, float y) const {
  const int open = InnermostSubMenu();
  const MenuPanel* subMenu = open >= 0 ? &mPanels[size_t(open)] : nullptr;
  const bool inSubMenu = subMenu && subMenu->Holds(x, y);
  const bool headsThere = subMenu && !inSubMenu && HeadsFor(*subMenu, x, y);
  // Later panels come first. Once the pointer is in the innermost sub-menu the others aren't
  // asked, and while it heads there the parent is skipped, so that crossed items don't replace the
  // open one.
  for (int i = int(mPanels.size()); i-- > 0;) {
    const MenuPanel& panel = mPanels[size_t(i)];
    if (!panel.shown || (inSubMenu && i != open) || !panel.Holds(x, y)) continue;
    if (headsThere && i == subMenu->parent) continue;
    if (const int cell = panel.HitTestCells(x, y); cell >= 0) return {i, cell};
  }
  if (subMenu) {
    const MenuPanel& parent = mPanels[size_t(subMenu->parent)];
    if (parent.highlighted >= 0) {
      const IRECT& cell = parent.cells[size_t(parent.highlighted)];
      // The bridge spans the sub-menu and the highlighted item of its parent. Until the pointer is
      // within 2 units of the facing edge, the parent's item stays hovered and keeps the sub-menu
      // open.
      const IRECT bridge = subMenu->rect.Union(cell).Grow(0, kBridgeHeight);
      if (bridge.Contains(x, y)) {
        const bool onRight = subMenu->rect.CentreX() > cell.CentreX();
        const bool arrived =
            onRight ? x >= subMenu->rect.L - kFacingEdge : x <= subMenu->rect.R + kFacingEdge;
        if (!arrived) return {subMenu->parent, parent.highlighted};
        // Having arrived between cells, the pointer gets the first one instead of none.
        return {open, std::max(subMenu->HitTestCells(x, y), 0)};
      }
    }
  }
  if (!mPanels[size_t(mActive)].shown || inSubMenu) return {mActive, -1};
  return FindBeside(&mPanels[size_t(mActive)], x, y);
}

// The pointer left the active panel by a little: it still works in it.
IPopupMenuControl::PanelCell IPopupMenuControl::FindBeside(const MenuPanel* panel, float x,
                                                           float y) const {
  const std::vector<IRECT>& cells = panel->cells;
  // For a panel from y 100 to 300, a pointer at y 90 still means the first cell and one at 315 the
  // last, but at 325 nothing is hovered. To the sides it is 8 units, and the cell at the same
  // height counts.
  if (!panel->rect.Grow(kReachX, kReachY).Contains(x, y) || cells.empty()) return {mActive, -1};
  for (int i = 0; i < int(cells.size()); ++i) {
    if (cells[size_t(i)].Contains(x, y)) return {mActive, i};
  }
  if (y < panel->rect.T) return {mActive, 0};
  if (y >= panel->rect.B) return {mActive, int(cells.size()) - 1};
  for (int i = 0; i < int(cells.size()); ++i) {
    if (y >= cells[size_t(i)].T && y < cells[size_t(i)].B) return {mActive, i};
  }
  return {mActive, -1};
}

void IPopupMenuControl::TrackPointer(float x, float y, bool allowScrolling) {
  if (mActive < 0) return;
  // The first event after opening sets the point from which movement is measured.
  if (!mHasReference) {
    mHasReference = true;
    mReferenceX = mPointerX = x;
    mReferenceY = mPointerY = y;
  }
  const PanelCell found = FindHovered(x, y);
  mActive = found.panel;
  mHovered = found.cell;

  if (mFirstHovered.cell < 0) mFirstHovered = found;
  const float dX = x - mReferenceX, dY = y - mReferenceY;
  // Tells a drag to an item from the click that opened the menu. More than 25 units count, as does
  // reaching another cell: an offset of (20, 16) gives 656, above 625.
  if (dX * dX + dY * dY > kMoveThreshold * kMoveThreshold ||
      (found.cell >= 0 && found != mFirstHovered)) {
    mMoved = true;
  }
  // Must follow FindHovered, which needs the previous pointer position that this call overwrites.
  UpdateSubmenus(x, y);

  MenuPanel& active = mPanels[size_t(mActive)];
  const bool up = active.IsUpArrow(mHovered), down = active.IsDownArrow(mHovered);
  if (allowScrolling) {
    mScrolledByHover = up || down;
    // Each event over an arrow scrolls by one row.
    if (mScrolledByHover) active.ScrollBy(up ? -1 : 1);
  }
  if (const IPopupMenu::Item* item = HoveredItem(); item && item->IsChoosable()) {
    active.menu->SetChosenIndex(active.CellToItemIndex(mHovered));
    const bool stands = std::hypot(x - mOpenedX, y - mOpenedY) <= kTremble;
    // No preview while the pointer trembles within 3 units of where the menu opened or is still on
    // the cell that appeared beneath it, unless it has already moved for certain.
    if (mMoved || !(stands || found == mBeneath)) GetUI()->PreviewPopupItem(*active.menu);
  }
  SetDirty(false);
}

// Shows or hides sub-menus to match the hovered cell. With neither an arrow nor an item there, the
// open panels stay as they are.
void IPopupMenuControl::UpdateSubmenus(float x, float y) {
  mPointerX = x;
  mPointerY = y;
  MenuPanel& active = mPanels[size_t(mActive)];
  const PanelCell hovered{mActive, mHovered};
  const IPopupMenu::Item* item = HoveredItem();
  if (active.IsUpArrow(mHovered) || active.IsDownArrow(mHovered)) {
    HideSubMenusOf(mActive);
    active.highlighted = -1;
  } else if (item) {
    // A new cell restarts the delay, so sweeping over items doesn't open one sub-menu after the
    // other.
    if (hovered != mRested) {
      mRested = hovered;
      mRestingSince = Now();
    }
    active.highlighted = item->IsDisabled() ? -1 : mHovered;
    const int64_t rested = Now() - mRestingSince;
    if (!item->subMenu || item->IsDisabled()) {
      HideSubMenusOf(mActive);
    } else if (rested >= kSubMenuDelay) {
      OpenSubMenu(hovered);
    } else {
      HideSubMenusOf(mActive);
      // Not before the fade-in has ended: that uses the same function slot, and replacing it would
      // leave the menu half faded and still in Expanding.
      if (mState == State::Expanded) {  // the pointer need not move again
        mAnimationFunc = [this](IControl*) {
          if (Now() - mRestingSince < kSubMenuDelay) return;
          mAnimationFunc = nullptr;
          // The pointer may have gone to another cell in the meantime. If not, the delay is over
          // and this call opens the sub-menu.
          if (mActive >= 0 && mRested == PanelCell{mActive, mHovered}) {
            UpdateSubmenus(mPointerX, mPointerY);
          }
        };
      }
    }
  }
  UpdateBounds();
}

void IPopupMenuControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (!IsOpen()) return PopupPresenter::OnMouseDown(x, y, mod);
  // A second press on what opened the menu dismisses it, though the menu reaches a little beyond
  // its panel.
  const auto isOnPanel = [=](const MenuPanel& p) { return p.shown && p.rect.Contains(x, y); };
  if (!IsHit(x, y) ||
      (mAnchor.Contains(x, y) && std::none_of(mPanels.begin(), mPanels.end(), isOnPanel))) {
    // Without a hovered cell CloseMenu reports no choice.
    mHovered = -1;
    return CloseMenu();
  }
  mScrolledByHover = false;
  // From now on a release counts, however soon it comes.
  mPressedInside = true;
  TrackPointer(x, y, true);
}

void IPopupMenuControl::OnMouseDblClick(float x, float y, const IMouseMod& mod) {
  if (!IsOpen()) return PopupPresenter::OnMouseDblClick(x, y, mod);
  // TrackPointer overwrites the flag. If the first click scrolled, the release of the second
  // mustn't choose the item that has moved under the pointer.
  const bool scrolled = mScrolledByHover;
  mPressedInside = true;
  TrackPointer(x, y, true);
  mScrolledByHover |= scrolled;
}

void IPopupMenuControl::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  if (IsOpen()) TrackPointer(x, y, true);
}

void IPopupMenuControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  if (!IsOpen()) return PopupPresenter::OnMouseOver(x, y, mod);
  TrackPointer(x, y, true);
}

void IPopupMenuControl::OnMouseOut() {
  if (!IsOpen()) return PopupPresenter::OnMouseOut();
  // The menu stays open and its active panel is kept, so the pointer can come back.
  mHovered = -1;
  SetDirty(false);
}

void IPopupMenuControl::OnMouseWheel(float x, float y, const IMouseMod&, float d) {
  const int steps = mWheel.Take(d);
  if (!IsOpen() || mActive < 0 || steps == 0) return;
  // The first call finds the panel to scroll, the second the item that has come under the pointer.
  // Neither may scroll by itself, or an arrow there would add a step.
  TrackPointer(x, y, false);
  MenuPanel& active = mPanels[size_t(mActive)];
  if (!active.scrolls) return;
  active.ScrollBy(-steps);
  TrackPointer(x, y, false);
}

void IPopupMenuControl::OnMouseUp(float x, float y, const IMouseMod&) {
  if (!IsOpen()) return;
  const bool scrolled = mScrolledByHover;
  TrackPointer(x, y, false);
  const bool inside = IsHit(x, y);
  // A quick click that opened the menu ends without a choice, and the menu stays open. If the
  // button is held for 500 ms and released inside, or the pointer has moved, the same release
  // chooses.
  const bool counts = mPressedInside || mMoved || (inside && Now() - mOpenedAt >= kLongPress);
  if (!counts) return;  // the click that opened the menu
  // Letting go of an arrow only ends the scrolling.
  if (scrolled) {
    mScrolledByHover = false;
    return;
  }
  if (!inside) return CloseMenu();
  const IPopupMenu::Item* item = HoveredItem();
  if (!item || item->IsSeparator() || item->IsDisabled()) return;
  // An item with a sub-menu can be chosen itself only if it has a tag of 0 or more and isn't a
  // title; otherwise the menu stays open.
  if (item->subMenu && (item->tag < 0 || item->IsTitle())) return;
  CloseMenu();
}

bool IPopupMenuControl::OnKeyDown(float, float, const IKeyPress& key) {
  // Other keys give false, so they aren't taken from whoever else handles them.
  if (!IsOpen() || key.code != IKeyPress::kEscape) return false;
  mHovered = -1;
  CloseMenu();
  return true;
}

// ---- Use ----

IPopupMenuControl& ConfigurePopupMenus(IGraphics& graphics, const IRECT& area) {
  const MenuStyle style = PopupMenuStyle();
  // The cast is unchecked: a presenter that is already set must be an IPopupMenuControl.
  auto* menus = static_cast<IPopupMenuControl*>(graphics.GetPopupPresenter());
  if (!menus) {
    menus = new IPopupMenuControl(style.text);
    graphics.SetPopupPresenter(menus);
  }
  menus->style = style;
  // CloseMenu resets the area, so a menu that must stay inside one needs this call before it
  // opens.
  menus->options = {.allowedArea = area, .allowedAreaSet = true};
  return *menus;
}

}  // namespace zarvine
