#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// What every control does that opens a menu.

// Opens the menu at `r`, with the options of the main window. The choice reaches the control in
// OnPopupMenuSelection.
void ShowPopupMenuForControl(IControl& control, IPopupMenu& menu, const IRECT& r, int columns = 1);

// The same over the whole area of the blocks, in as many columns as fit: for long lists.
void ShowWidePopupMenu(IControl& control, IPopupMenu& menu);

// Whether something covers the window's blocks: then the small buttons beside them rest.
bool IsModalOverlayOpen(const IControl& control);

}  // namespace zarvine
