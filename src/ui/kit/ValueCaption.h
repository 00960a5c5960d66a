#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The value below a knob. A click opens a field to type another one, or the list of values that
// have a name. What differs from its default stands out.
class ValueCaption : public ICaptionControl {
 public:
  ValueCaption(const IRECT& r, int param, const IText& style);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnTextEntryCompletion(const std::string& text) override;
  void Draw(IGraphics& g) override;

 private:
  virtual void ShowMenu(IPopupMenu& menu) = 0;
  IText ScaledStyle() const;

  IPopupMenu mMenu;
};

}  // namespace zarvine
