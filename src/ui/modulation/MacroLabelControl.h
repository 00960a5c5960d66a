#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// A macro's name, which a click lets the user change.
class MacroLabelControl : public IControl {
 public:
  MacroLabelControl(const IRECT& r, int macro);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnTextEntryCompletion(const std::string& text) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  const int mMacro;
};

}  // namespace zarvine
