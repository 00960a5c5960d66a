#pragma once

#include <vector>

#include "ui/kit/MenuPanel.h"
#include "ui/kit/Toolkit.h"
#include "ui/kit/WheelSteps.h"

namespace zarvine {

// Shows popup menus inside the editor's window: lists or grids that scroll when they are too tall,
// with sub-menus and a live preview of the item under the pointer. The context owns it
// (SetPopupPresenter) and opens it for the controls that call CreatePopupMenu.
class IPopupMenuControl : public PopupPresenter {
 public:
  explicit IPopupMenuControl(const IText& text);

  MenuStyle style;
  MenuOptions options;  // set right before a menu opens

  bool IsFree() const override { return mState == State::Closed; }
  bool TakesPointer() const override { return IsOpen(); }
  void Open(IPopupMenu& menu, const IRECT& anchor) override;
  void CloseMenu();  // chooses the hovered item, if it can be chosen
  // Chooses by the places of the items in the menu and its sub-menus. False: it can't be chosen.
  bool Choose(const std::vector<int>& items);

  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool OnKeyDown(float x, float y, const IKeyPress& key) override;  // Esc dismisses the menu
  void OnEndAnimation() override;

  const std::vector<MenuPanel>& Panels() const { return mPanels; }

 private:
  // A closed menu stays busy for a moment, so that the press that closed it opens no other one.
  enum class State { Closed, Expanding, Expanded, Closing };

  struct PanelCell {
    int panel = -1, cell = -1;
    bool operator==(const PanelCell&) const = default;
  };

  bool IsOpen() const { return mState == State::Expanding || mState == State::Expanded; }
  void Animate();

  // Placing
  CellSize MeasureMenuCell(const IPopupMenu& menu) const;
  float ContentHeight(const IPopupMenu& menu, CellSize cell) const;
  void PlaceRoot(IPopupMenu& menu, const IRECT& anchor);
  void OpenSubMenu(PanelCell from);
  void HideSubMenusOf(int panel);
  void UpdateBounds();

  // Following the pointer
  void TrackPointer(float x, float y, bool allowScrolling);
  PanelCell FindHovered(float x, float y) const;
  PanelCell FindBeside(const MenuPanel* open, float x, float y) const;
  int InnermostSubMenu() const;  // the last one that is shown, -1: none
  bool HeadsFor(const MenuPanel& subMenu, float x, float y) const;
  void UpdateSubmenus(float x, float y);
  const IPopupMenu::Item* HoveredItem() const;

  // Drawing
  void DrawCell(IGraphics& g, const MenuPanel& panel, int cell, bool selected);
  void DrawCellText(IGraphics& g, const IRECT& cell, const IPopupMenu::Item& item,
                    const IColor& colour, float weight);

  State mState = State::Closed;
  std::vector<MenuPanel> mPanels;  // the root first, every sub-menu after its parent
  int mActive = -1;                // the panel that the pointer works in
  WheelSteps mWheel;
  int mHovered = -1;  // cell of the active panel
  IRECT mAnchor;
  bool mRootIsAboveAnchor = false;
  bool mSubMenusOpenRight = true;

  PanelCell mRested;  // the cell that the pointer rests on, and since when
  int64_t mRestingSince = 0;
  float mPointerX = 0, mPointerY = 0;

  // Whether a release chooses: not the one of the click that only opened the menu.
  int64_t mOpenedAt = 0;
  bool mHasReference = false;
  float mReferenceX = 0, mReferenceY = 0;  // where the pointer was first seen
  PanelCell mFirstHovered;
  bool mMoved = false, mPressedInside = false;
  // What opens beneath the pointer isn't heard before the hand moves to it.
  float mOpenedX = 0, mOpenedY = 0;
  PanelCell mBeneath;
  bool mScrolledByHover = false;
};

// Before every menu, for its options don't outlive it: the window's own menus, in their usual look
// and within `area`.
IPopupMenuControl& ConfigurePopupMenus(IGraphics& graphics, const IRECT& area);

}  // namespace zarvine
