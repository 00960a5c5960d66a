#pragma once

#include "ui/kit/Toolkit.h"
#include "ui/kit/WheelSteps.h"

namespace zarvine {

// A box with a parameter's value: the wheel steps it, a click lets the user type it.
class ValueField : public IControl {
 public:
  ValueField(const IRECT& r, int param, double wheelStep);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnTextEntryCompletion(const std::string& text) override;
  void Draw(IGraphics& g) override;

 protected:
  struct Look {
    IColor fill, outline, text;
    float outlineWidth = 1;
  };
  virtual std::string Text() const = 0;        // on the box
  virtual std::string EditedText() const = 0;  // the entry begins with it
  virtual Look GetLook() const;
  double Plain() const;
  void SetPlain(double value);  // within the parameter's range, as the user's change
  void OpenEntry();

 private:
  const double mWheelStep;
  WheelSteps mWheel;
};

}  // namespace zarvine
