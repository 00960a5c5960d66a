#pragma once

#include "ui/modulation/LinkGesture.h"

namespace zarvine {

// The handle of a modulation source, from which it is linked; see LinkGesture. What derives from
// it draws it.
class SourceHandle : public IControl {
 public:
  SourceHandle(const IRECT& r, int source);  // see ModSourceId

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 protected:
  bool IsSelected() const;  // its source is on its way to a parameter

  const int mSource;

 private:
  LinkGesture mGesture;
};

}  // namespace zarvine
