#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

struct Settings;

// The editor's size as the settings keep it: their height leaves out the top bar.
struct EditorSize {
  int width, height;  // layout units, with the top bar
  float scale;
};
EditorSize StoredEditorSize(const Settings& settings);    // sizes that can't be right are replaced
EditorSize WindowedEditorSize(const Settings& settings);  // before the full screen

// The layout size that comes nearest to `wanted` pixels and still is a whole number of pixels, at
// the draw scale and the screen's. `pixels` is what it covers.
int FitFullScreenDimension(int wanted, int smallest, float scale, float screenScale, int& pixels);

// The layout size nearest to `pixels` that covers a whole even number of them at this draw scale.
int SnapEditorDimension(float pixels, float scale);
// The largest one of at most `size` layout units.
int FitEditorDimension(float size, float scale);

// The scales that menus offer: 0.5 is "100%".
void FillScaleMenu(IPopupMenu& menu, float current);
float ScaleOfMenuItem(int item);

}  // namespace zarvine
