#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The value below a knob. A click opens a field to type another one, or the list of values that
// have a name. What differs from its default stands out.
class ForwardingCaptionControl : public ICaptionControl {
 public:
  ForwardingCaptionControl(const IRECT& r, int param, const IText& style);

  bool IsHit(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnTextEntryCompletion(const std::string& text, int valIdx) override;
  void Draw(IGraphics& g) override;

 private:
  IText ScaledStyle() const;

  IPopupMenu mMenu;
};

}  // namespace zarvine
