#pragma once

#include "engine/ModSources.h"

namespace zarvine {

// A modulation source on its way to a parameter: dragged there from its handle, or picked first and
// then clicked onto parameters. UI thread; -1 is none, and points at (-1, -1) are nowhere.
struct LinkModeState {
  struct Point {
    float x = -1, y = -1;
    bool IsSet() const { return x >= 0 && y >= 0; }
  };

  int source = kNoSource;  // on its way; ModSourceId, like highlightedSource
  bool isDragged = false;  // from its handle; else it was picked
  Point pointer;           // where the line from the handle ends

  int hoveredTarget = -1;             // parameter under the pointer
  int highlightedSource = kNoSource;  // guide lines lead from its handle to what it moves
  Point linkAnchor;                   // that handle

  // The pointer of a drag, kept so that the panel goes on scrolling while it rests at an edge.
  Point scrollPointer;

  bool IsPicking() const { return source >= 0 && !isDragged; }
  bool IsDragging() const { return source >= 0 && isDragged; }
  bool IsLinking() const { return source >= 0; }
};

}  // namespace zarvine
