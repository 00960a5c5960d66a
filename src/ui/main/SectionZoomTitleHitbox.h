#pragma once

#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// The title of a section: a click lets the section fill the view, another one ends that.
class SectionZoomTitleHitbox : public BlockWidget<IControl> {
 public:
  SectionZoomTitleHitbox(const IRECT& r, int section);  // see PanelScroll::zoom

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const int mSection;
};

}  // namespace zarvine
