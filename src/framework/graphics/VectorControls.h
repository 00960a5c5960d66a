#pragma once

#include <string>

#include "framework/graphics/IControl.h"
#include "framework/graphics/IGraphics.h"

namespace iplug::igraphics {

// What the drawn knobs, switches and buttons share: a style, a label above, a value below and the
// widget between them. The rectangles follow mRECT in OnResize and may be changed before a Draw.
class IVectorBase {
 public:
  IVectorBase(const std::string& label, const IVStyle& style) : mLabelText(label), mStyle(style) {}
  virtual ~IVectorBase() = default;

  virtual void DrawLabel(IGraphics& g);
  virtual void DrawWidget(IGraphics& g) = 0;
  virtual void DrawValue(IGraphics& g) = 0;

  std::string mLabelText;
  IVStyle mStyle;
  IRECT mLabelRECT, mWidgetRECT, mValueRECT;

 protected:
  void MakeRects(const IRECT& r, bool valueBelow);
  void DrawAll(IGraphics& g, const IRECT& r);  // background, label, widget, value
  // A button in the widget's place: shadow, face with highlight and frame, text.
  void DrawButton(IGraphics& g, bool pressed, bool hovered) const;
  void DrawOnButton(IGraphics& g, const IText& style, const std::string& text) const;
  IRECT ButtonFace() const;  // the shadow takes its room from it
};

// The press of a knob: it opens the host's gesture and hides the pointer, and both end again
// whatever happens. Which movement turns it is up to the classes built on it.
class IKnobControlBase : public IControl {
 public:
  using IControl::IControl;

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void ClearPress();
  bool IsPressed() const { return mPressed; }

 protected:
  virtual IRECT GripRECT() const { return mTargetRECT; }  // where a press takes hold
  bool mHideCursor = true;

 private:
  bool mPressed = false;
};

class IVKnobControl : public IKnobControlBase, public IVectorBase {
 public:
  IVKnobControl(const IRECT& r, int param, const std::string& label = "",
                const IVStyle& style = {});

  void Draw(IGraphics& g) override { DrawAll(g, mRECT); }
  void DrawWidget(IGraphics& g) override;
  void DrawValue(IGraphics& g) override;
  void OnResize() override;

  // Lengths in layout units, angles in degrees, 0 = up.
  float mTrackToHandle = 4;
  float mTrackSize = 2;
  float mInnerPointer = 0.1f, mOuterPointer = 1;  // ends of the pointer, as shares of the radius
  float mPointerThickness = 2.5f;
  float mFromAngle = -135, mToAngle = 135;
  float mAnchorAngle = -135;  // where the arc of the value begins
  float mGearing = 480;       // way of the hand for the whole range, for classes that turn it

 protected:
  IRECT GripRECT() const override { return mWidgetRECT; }
};

// A press takes the next state, after the last one the first.
class IVSwitchControl : public IControl, public IVectorBase {
 public:
  IVSwitchControl(const IRECT& r, int param, const std::string& label = "",
                  const IVStyle& style = {});

  void Draw(IGraphics& g) override { DrawAll(g, mRECT); }
  void DrawWidget(IGraphics& g) override;
  void DrawValue(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnResize() override;

 protected:
  int StateCount() const;
  virtual std::string StateText() const;
  bool mPressed = false;
};

// On or off, with a text for each. Without a parameter its action tells what happens.
class IVToggleControl : public IVSwitchControl {
 public:
  IVToggleControl(const IRECT& r, int param, const std::string& label = "",
                  const IVStyle& style = {}, const std::string& offText = "OFF",
                  const std::string& onText = "ON")
      : IVSwitchControl(r, param, label, style), mOffText(offText), mOnText(onText) {}

  void DrawWidget(IGraphics& g) override;
  bool IsOn() const { return GetValue() >= 0.5; }

  std::string mOffText, mOnText;

 protected:
  std::string StateText() const override { return IsOn() ? mOnText : mOffText; }
};

// Each press runs the action once; the button stays lit for a moment.
class IButtonControlBase : public IControl {
 public:
  IButtonControlBase(const IRECT& r, ActionFunction action);
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

class IVButtonControl : public IButtonControlBase, public IVectorBase {
 public:
  IVButtonControl(const IRECT& r, ActionFunction action, const std::string& label = "",
                  const IVStyle& style = {});

  void Draw(IGraphics& g) override { DrawAll(g, mRECT); }
  void DrawLabel(IGraphics&) override {}  // stands on the button
  void DrawWidget(IGraphics& g) override;
  void DrawValue(IGraphics& g) override;
  void OnResize() override;
};

}  // namespace iplug::igraphics
