#pragma once

namespace iplug {

// What stays of an editor's window from one start to the next, in layout units.
struct WindowSettings {
  float width = 1740, height = 1024, scale = 0.5f;  // the height leaves out the top bar
  float wantedWidth = 0, wantedHeight = 0;          // where the screen has room; 0: as it was
};

}  // namespace iplug
