#pragma once

#include "framework/core/WindowSettings.h"

namespace zarvine {

struct Settings;

using iplug::kTopBarHeight;

// The editor's size as the settings keep it.
struct EditorSize {
  int width, height;  // layout units, with the top bar
  float scale;
};
EditorSize StoredEditorSize(const Settings& settings);    // sizes that can't be right are replaced
EditorSize WindowedEditorSize(const Settings& settings);  // before the full screen

// The scales that menus offer.
constexpr float kWindowScales[] = {0.5f, 0.55f, 0.6f, 0.7f, 0.75f, 1, 1.5f};

}  // namespace zarvine
