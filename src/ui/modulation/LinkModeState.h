#pragma once

namespace zarvine {

// A modulation source on its way to a parameter. UI thread; -1 is none.
struct LinkModeState {
  int selectedMacro = -1, selectedSource = -1;
  int dragOscillator = -1, draggedLfo = -1;
  bool macroDragActive = false, sourceDragActive = false;
  int hoveredTarget = -1;  // parameter
  float hoverX = -1, hoverY = -1;

  bool IsLinking() const {
    return macroDragActive || sourceDragActive || dragOscillator >= 0 || draggedLfo >= 0 ||
           selectedMacro >= 0 || selectedSource >= 0;
  }
};

}  // namespace zarvine
