#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// A band across the window that takes room from the blocks, with a cross that closes it. What
// derives from it places itself and its content in OnResize.
class DockedPanel : public IControl {
 public:
  explicit DockedPanel(const IRECT& r) : IControl(r) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void Draw(IGraphics& g) override;

 protected:
  static constexpr float kEdge = 3;
  void Place(const IRECT& r) { mRECT = mTargetRECT = r; }
  IRECT CloseBox() const { return {mRECT.R - 26, mRECT.T + 2, mRECT.R - 2, mRECT.T + 22}; }
  // Gives a control of the panel its place; one that stands there already isn't touched.
  static void PlaceInside(IControl& control, const IRECT& r);

 private:
  bool mCloseHovered = false;
};

}  // namespace zarvine
