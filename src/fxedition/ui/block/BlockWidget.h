#pragma once

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/Toolkit.h"

namespace fxedition {

// Base of the blocks' controls: the wheel scrolls the strip, whatever it turns over, and every
// press counts, also the second one of a double click.
template <typename Base = IControl>
class BlockWidget : public Base {
 public:
  template <typename... Args>
  explicit BlockWidget(Args&&... args) : Base(std::forward<Args>(args)...) {
    this->mDblAsSingleClick = true;
  }
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override {
    EditorOf(*this).ScrollContent(x, y, mod, notches);
  }
};

// A control that shows more than its own parameter: it is drawn anew when any parameter of its
// block changes, and may follow what sounds.
class BlockView : public BlockWidget<IControl> {
 public:
  BlockView(const IRECT& r, int ofBlock, int param = -1) : BlockWidget(r, param), block(ofBlock) {}

  virtual void OnIdleTick() {}  // only while it is shown

  const int block;

 protected:
  double Value(int slot) const {
    return PluginOf(*this).ParamValue(FxParamLayout::Block(block, slot));
  }
  bool IsOn(int slot) const { return Value(slot) > 0.5; }
};

}  // namespace fxedition
