#pragma once

#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// Base of the small square buttons on the displays of waves: a face with an icon, darkened with its
// oscillator. Each press counts.
class WaveButton : public BlockWidget<IControl> {
 public:
  WaveButton(const IRECT& r, int oscillator, int param = -1);

  void Draw(IGraphics& g) final;
  bool IsHit(float x, float y) const override { return IsShown() && BlockWidget::IsHit(x, y); }

 protected:
  struct Face {
    IColor fill, outline, icon = kWhite;
  };
  Face PlainFace(const IColor& outline) const;

  virtual bool IsShown() const { return true; }
  virtual Face GetFace() const = 0;
  virtual void DrawIcon(IGraphics& g, const IColor& colour) = 0;

  float Scale() const;  // the panel's zoom
  // An icon is drawn in a square of 2 by 2 around (0, 0).
  float X(float x) const;
  float Y(float y) const;

  const int mOscillator;
};

}  // namespace zarvine
