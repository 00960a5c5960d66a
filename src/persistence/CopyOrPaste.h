#pragma once

#include "engine/BlockPart.h"

namespace zarvine {

class Zarvine;

// A click on the button of a part; pasting is one undo step.
void CopyOrPaste(Zarvine& plugin, const BlockPart& part);

}  // namespace zarvine
