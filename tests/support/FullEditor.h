#pragma once

#include <memory>
#include <vector>

#include "framework/core/PluginBase.h"
#include "framework/graphics/IGraphics.h"

// An editor as large as the instrument's: 6,800 controls, of which some 800 are visible, and 3,503
// parameters. For measuring the toolkit.
class FullEditor : public iplug::PluginBase {
 public:
  static constexpr int kControls = 6800, kVisible = 800, kParameters = 3503;
  static constexpr int kWidth = 1740, kHeight = 1154;

  explicit FullEditor(float scale = 1);
  void AttachAll(iplug::igraphics::IGraphics& graphics);

  iplug::igraphics::IControl* knob = nullptr;  // a visible one
};
