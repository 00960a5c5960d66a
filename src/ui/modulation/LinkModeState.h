#pragma once

#include "plugin/ModSources.h"

namespace zarvine {

// A modulation source on its way to a parameter: dragged there, or picked first and then clicked
// onto parameters. UI thread; -1 is none, and points at (-1, -1) are nowhere.
struct LinkModeState {
  struct Point {
    float x = -1, y = -1;
    bool IsSet() const { return x >= 0 && y >= 0; }
  };

  int selectedMacro = -1;
  int selectedSource = -1;  // ModSourceId, like highlightedSource
  // Sources that belong to an oscillator are dragged with it.
  int dragOscillator = -1, draggedLfo = -1, draggedArpSource = -1;
  bool macroDragActive = false, sourceDragActive = false;
  Point dragOrigin, pointer;

  int hoveredTarget = -1;      // parameter under the pointer
  int highlightedSource = -1;  // guide lines lead from its handle to what it moves
  Point linkAnchor;            // that handle

  // The pointer of a drag, kept so that the panel goes on scrolling while it rests at an edge.
  Point scrollPointer;

  bool IsPicking() const { return selectedMacro >= 0 || selectedSource >= 0; }
  bool IsDragging() const {
    return macroDragActive || sourceDragActive || draggedLfo >= 0 || draggedArpSource >= 0;
  }
  bool IsLinking() const { return IsPicking() || IsDragging(); }

  // The source that is picked or dragged.
  int Source() const {
    if (selectedSource >= 0) return selectedSource;
    if (selectedMacro >= 0) return kSourceMacro + selectedMacro;
    if (draggedLfo >= 0) return OwnSourceId(dragOscillator, kOwnLfo + draggedLfo);
    if (draggedArpSource >= 0) return OwnSourceId(dragOscillator, kOwnArpLength + draggedArpSource);
    return IsDragging() ? highlightedSource : int(kNoSource);
  }
};

}  // namespace zarvine
