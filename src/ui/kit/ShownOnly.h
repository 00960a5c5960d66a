#pragma once

#include <utility>
#include <vector>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The few of many controls that aren't hidden, for work that comes with every tick. They are looked
// up again only after some control appeared or hid.
template <class Control>
class ShownOnly {
 public:
  const std::vector<Control*>& Among(const std::vector<Control*>& all, const IGraphics& graphics) {
    const int changes = graphics.VisibilityChanges();
    if (std::exchange(mVisibilityChanges, changes) == changes) return mShown;
    mShown.clear();
    for (Control* control : all) {
      if (!control->IsHidden()) mShown.push_back(control);
    }
    return mShown;
  }

 private:
  std::vector<Control*> mShown;
  int mVisibilityChanges = -1;
};

}  // namespace zarvine
