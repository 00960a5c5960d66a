#pragma once

#include <string>

#include "fxedition/ui/block/BlockWidget.h"
#include "ui/kit/GlideTriangle.h"

namespace fxedition {

// The switches of a block that aren't plain ones with a text.

// A small round one in the middle of a knob, whose cell it gets.
class CenteredSnapButton : public BlockWidget<IControl> {
 public:
  CenteredSnapButton(const IRECT& knobCell, int param, const std::string& label);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  const std::string mLabel;
};

// "Always glide", behind the knob of the glide's time.
class TriangularAGButton : public BlockWidget<IControl> {
 public:
  TriangularAGButton(const IRECT& knobCell, int param);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  GlideTriangle Triangle() const;
};

// Only soloed blocks are heard. It acts when it is let go.
class SoloButton : public BlockView {
 public:
  SoloButton(const IRECT& r, int block);

  void OnIdleTick() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  void SetPressed(bool pressed);
  bool mPressed = false;
};

// One of the four circuits that the filter can be.
class VCFStyleButton : public BlockWidget<IControl> {
 public:
  VCFStyleButton(const IRECT& r, int param, int style, const char* label)
      : BlockWidget(r, param), mStyle(style), mLabel(label) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const int mStyle;
  const char* const mLabel;
};

}  // namespace fxedition
