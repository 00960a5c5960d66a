#pragma once

#include <string>

#include "ui/modulation/LinkGesture.h"

namespace zarvine {

// The handle of a modulation source, from which it is linked; see LinkGesture. What derives from
// it draws it.
class SourceHandle : public IControl, public LinkHandles {
 public:
  SourceHandle(const IRECT& r, int source);  // see ModSourceId

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHandleAt(float, float) const override { return true; }

 protected:
  bool IsSelected() const;  // its source is on its way to a parameter

  // What most of them look like: a label, and an L at the right.
  struct Face {
    const std::string& label;
    float textSize, letterSize;
    float scale = 1;
  };
  void DrawFace(IGraphics& g, const Face& face) const;

  const int mSource;

 private:
  LinkGesture mGesture;
};

}  // namespace zarvine
