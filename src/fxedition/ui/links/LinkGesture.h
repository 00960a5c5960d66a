#pragma once

#include "fxedition/ui/Toolkit.h"

namespace fxedition {

// What a hand does with the handle of a modulation source. A drag links the source to the knob
// where it ends. A click picks the source for knobs that are clicked next; another click on the
// handle ends that. A handle has one of these and passes its pointer events on.
class LinkGesture {
 public:
  // `grip` is the part of the handle that was pressed; lines begin in its middle.
  void Press(const IControl& handle, int source, const IRECT& grip, float x, float y);
  void Drag(float x, float y);
  void Release(float x, float y);
  void Cancel();  // the press was taken away

  bool IsActive() const { return mHandle != nullptr; }

 private:
  const IControl* mHandle = nullptr;  // while it is pressed
  float mPressX = 0, mPressY = 0;
  bool mWasPicked = false;
};

}  // namespace fxedition
