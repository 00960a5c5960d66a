#pragma once

#include <string>
#include <type_traits>

#include "fxedition/ui/block/BlockPages.h"
#include "fxedition/ui/block/BlockWidget.h"
#include "fxedition/ui/block/BlocksPanel.h"
#include "fxedition/ui/block/PluginScrollControl.h"

namespace fxedition {

// Makes the controls of one block. BlockSections.cpp says which, where and on which page.
class BlockBuilder {
 public:
  BlockBuilder(BlocksPanel& owner, IGraphics& context, int number)
      : panel(owner),
        graphics(context),
        block(number),
        left(PluginScrollControl::kMargin + PluginScrollControl::kBlockPitch * float(number)),
        right(left + PluginScrollControl::kBlockWidth) {}

  BlocksPanel& panel;
  IGraphics& graphics;
  const int block;
  const float left, right;
  int page = kPageAlways;  // of what is added from now on

  int Param(int slot) const { return FxParamLayout::Block(block, slot); }
  float Column(int column) const { return left + 23 + 104 * float(column); }
  IRECT KnobCell(int column, float top) const {
    return {Column(column), top, Column(column) + kKnob, top + kKnob};
  }
  IRECT Across(float top, float bottom) const { return {left, top, right, bottom}; }

  template <typename Control>
  Control* Add(Control* control, int tag = -1) {
    graphics.AttachControl(control, tag);
    panel.strip->AddChild(control, block, page);
    if constexpr (std::is_base_of_v<BlockView, Control>) panel.views.push_back(control);
    return control;
  }

  void AddPanel(const IRECT& r, const IColor& colour);
  void AddText(const IRECT& r, const std::string& text, float size, const IColor& colour,
               Align align = Align::Left);
  // A knob with its value below. Its links stand in front of everything, see AddLinks.
  void AddKnob(int param, const char* caption, int column, float top, const IColor& colour);
  void AddLinks();  // of all its knobs

 private:
  static constexpr float kKnob = 58;
  struct Knob {
    int param, page;
    float x, top;
  };
  std::vector<Knob> mKnobs;
};

void BuildBlock(BlockBuilder& block);

}  // namespace fxedition
