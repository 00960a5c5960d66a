#pragma once

#include "engine/OscillatorPart.h"

namespace zarvine {

class Zarvine;

// A click on the button of a part; pasting is one undo step.
void CopyOrPaste(Zarvine& plugin, const OscillatorPart& part);

}  // namespace zarvine
