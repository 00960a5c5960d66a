#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>

#include "framework/graphics/IControl.h"

namespace iplug::igraphics {

// The content of a popup menu. A control keeps one as a member, refills it before each opening
// (IGraphics::CreatePopupMenu) and reads the chosen item in OnPopupMenuSelection.
class IPopupMenu {
 public:
  enum Flags { kNone = 0, kDisabled = 1, kTitle = 2, kChecked = 4, kSeparator = 8 };
  static constexpr int CheckedIf(bool on) { return on ? kChecked : kNone; }

  struct Item {
    std::string text;
    int tag = -1;  // what the owner makes of it
    int flags = kNone;
    std::unique_ptr<IPopupMenu> subMenu{};

    bool IsDisabled() const { return flags & kDisabled; }
    bool IsTitle() const { return flags & kTitle; }
    bool IsChecked() const { return flags & kChecked; }
    bool IsSeparator() const { return flags & kSeparator; }
    // An entry with a sub-menu can be chosen itself when it has a tag.
    bool IsChoosable() const {
      return subMenu ? tag >= 0 : !(flags & (kDisabled | kTitle | kSeparator));
    }
  };

  // References to items stay valid until Clear.
  void Clear();
  Item& AddItem(const std::string& text, int tag = -1, int flags = kNone);
  void AddSeparator() { AddItem("", -1, kSeparator); }
  Item& AddSubMenu(const std::string& text, std::unique_ptr<IPopupMenu> menu, int tag = -1,
                   int flags = kNone);

  int Count() const { return int(mItems.size()); }
  Item& GetItem(int index) { return mItems[size_t(index)]; }
  const Item& GetItem(int index) const { return mItems[size_t(index)]; }
  bool HasSubMenus() const;

  int ChosenIndex() const { return mChosen; }  // -1: none
  void SetChosenIndex(int index) { mChosen = index; }
  Item* ChosenItem();  // null when none

  // Runs when this menu closes, also without a choice: then nothing is chosen.
  void SetFunction(std::function<void(IPopupMenu&)> function) { mFunction = std::move(function); }
  void RunFunction();

 private:
  std::deque<Item> mItems;
  int mChosen = -1;
  std::function<void(IPopupMenu&)> mFunction;
};

// The control that shows popup menus. The context owns it beside the control list, draws it above
// every attached control and gives it the pointer while it takes it. It ends a menu with
// IGraphics::SetControlValueAfterPopupMenu.
class PopupPresenter : public IControl {
 public:
  using IControl::IControl;
  virtual bool IsFree() const = 0;  // a menu can be opened now
  virtual bool TakesPointer() const = 0;
  virtual void Open(IPopupMenu& menu, const IRECT& anchor) = 0;
};

}  // namespace iplug::igraphics
