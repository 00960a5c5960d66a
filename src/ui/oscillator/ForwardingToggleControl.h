#pragma once

#include "framework/graphics/VectorControls.h"
#include "ui/kit/Toolkit.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

class ModulatorGainFader;

// A switch of an oscillator's block. With Alt it switches in all oscillators.
class ForwardingToggleControl : public BlockWidget<IVToggleControl> {
 public:
  ForwardingToggleControl(const IRECT& r, int param, const IVStyle& style,
                          const std::string& offText, const std::string& onText);

  ModulatorGainFader* gainFader = nullptr;  // opens while the pointer is here; most have none

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void OnResize() override;
  void DrawValue(IGraphics& g) override;

 private:
  const float mHeight, mShadowOffset;  // as they were laid out, for the zoom
  float mScale = 1;
};

// A switch of three states, as restarts have them: off, on, and another way of being on, which is
// lit in a colour of its own.
class ThreeStateToggle : public ForwardingToggleControl {
 public:
  using Texts = std::array<const char*, 3>;
  ThreeStateToggle(const IRECT& r, int param, const IVStyle& style, const Texts& texts);

  void DrawWidget(IGraphics& g) override;

 protected:
  std::string StateText() const override { return mTexts[State()]; }

 private:
  size_t State() const { return size_t(std::lround(GetValue() * 2)); }

  const Texts mTexts;
  const IColor mOnColour;
};

}  // namespace zarvine
