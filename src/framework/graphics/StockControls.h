#pragma once

#include <functional>
#include <string>

#include "framework/graphics/IControl.h"
#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

// A filled rectangle, with a dark outline when `frame` is set.
class IPanelControl : public IControl {
 public:
  IPanelControl(const IRECT& r, const IColor& colour, bool frame = false)
      : IControl(r), mColour(colour), mFrame(frame) {
    mIgnoreMouse = true;
  }
  void Draw(IGraphics& g) override;

  IColor mColour;
  bool mFrame;
};

// One line of text.
class ITextControl : public IControl {
 public:
  ITextControl(const IRECT& r, const std::string& text, const IText& style = {},
               const IColor& background = {0, 0, 0, 0})
      : IControl(r), mText(text), mStyle(style), mBackground(background) {
    mIgnoreMouse = true;
  }
  void Draw(IGraphics& g) override;

  std::string mText;
  IText mStyle;
  IColor mBackground;
};

// Draws with a function: for displays that only show something.
class ILambdaControl : public IControl {
 public:
  using DrawFunction = std::function<void(IGraphics& g, const IRECT& r)>;
  ILambdaControl(const IRECT& r, DrawFunction draw) : IControl(r), mDrawFunction(std::move(draw)) {}
  void Draw(IGraphics& g) override { mDrawFunction(g, mRECT); }

  DrawFunction mDrawFunction;  // a control that covers this one may draw with it too
};

// A parameter's value as text, such as "440 Hz".
class ICaptionControl : public IControl {
 public:
  ICaptionControl(const IRECT& r, int param, const IText& style = {}, bool showLabel = true,
                  const IColor& background = {0, 0, 0, 0})
      : IControl(r, param), mStyle(style), mShowLabel(showLabel), mBackground(background) {}
  void Draw(IGraphics& g) override;

  std::string Text() const;               // with the unit, unless the value has a text of its own
  bool IsBeingEdited() const;             // a text entry of this control covers it
  void DrawTriangle(IGraphics& g) const;  // at the right edge, says that there is a menu

  IText mStyle;
  bool mShowLabel;
  IColor mBackground;
  IColor mTriangle{0, 0, 0, 0};  // transparent: none
  IColor mTriangleHovered{0, 0, 0, 0};
};

}  // namespace iplug::igraphics
