#pragma once

#include "ui/kit/Overlay.h"

namespace zarvine {

// A card with how far the two wheels reach.
class WheelSettingsOverlay : public Overlay {
 public:
  explicit WheelSettingsOverlay(const IRECT& r);

  void Hide(bool hide) override;
  void OnResize() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void Draw(IGraphics& g) override;

 private:
  IRECT Card() const;
  IRECT CloseArea() const;

  bool mOverClose = false;
};

}  // namespace zarvine
