#pragma once

#include <array>

#include "dsp/Slots.h"

namespace iplug::igraphics {
class IControl;
}

namespace zarvine {

// What the main window's panels are laid out by. UI thread.
struct PanelState {
  int focusedOscillator = -1;                              // shown alone, -1 none
  float lastLayoutWidth = 1740;                            // of the editor, unscaled
  iplug::igraphics::IControl* macroPanel = nullptr;        // below the top bar
  iplug::igraphics::IControl* performancePanel = nullptr;  // above the keyboard
  std::array<bool, kOscillators> noteHighlight{};          // note masks show what sounds
};

}  // namespace zarvine
