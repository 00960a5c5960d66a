#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Lies under the blocks and takes the clicks beside their controls.
class PluginScrollBackground : public IControl {
 public:
  explicit PluginScrollBackground(const IRECT& r);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void Draw(IGraphics&) override {}
};

}  // namespace zarvine
