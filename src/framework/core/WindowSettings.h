#pragma once

namespace iplug {

constexpr float kTopBarHeight = 130;

// What stays of an editor's window from one start to the next, in layout units. Heights leave out
// the top bar.
struct WindowSettings {
  float width = 1740, height = 1024, scale = 0.5f;
  float wantedWidth = 0, wantedHeight = 0;  // where the screen has room; 0: as it was
};

}  // namespace iplug
