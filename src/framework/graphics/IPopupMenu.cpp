#include "framework/graphics/IPopupMenu.h"

#include <algorithm>

namespace iplug::igraphics {

void IPopupMenu::Clear() {
  mItems.clear();
  mChosen = -1;
}

IPopupMenu::Item& IPopupMenu::AddItem(const std::string& text, int tag, int flags) {
  return mItems.emplace_back(Item{text, tag, flags, nullptr});
}

IPopupMenu::Item& IPopupMenu::AddSubMenu(const std::string& text, std::unique_ptr<IPopupMenu> menu,
                                         int tag, int flags) {
  return mItems.emplace_back(Item{text, tag, flags, std::move(menu)});
}

bool IPopupMenu::HasSubMenus() const {
  return std::any_of(mItems.begin(), mItems.end(),
                     [](const Item& i) { return i.subMenu != nullptr; });
}

IPopupMenu::Item* IPopupMenu::ChosenItem() {
  return mChosen >= 0 && mChosen < Count() ? &mItems[size_t(mChosen)] : nullptr;
}

void IPopupMenu::RunFunction() {
  // A copy: the function may refill the menu and replace itself.
  if (auto function = mFunction) function(*this);
}

}  // namespace iplug::igraphics
