#pragma once

#include "engine/ModSources.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// A control with handles of modulation sources.
class LinkHandles {
 public:
  virtual ~LinkHandles() = default;
  virtual bool IsHandleAt(float x, float y) const = 0;
};

// What a hand does with the handle of a modulation source. A click picks the source, and clicks on
// parameters link it until one lands beside them or on the same handle; a drag links it to where it
// ends. A handle has one of these and passes its pointer events on. Each finger carries its own
// source; the window shows the one that moved last.
class LinkGesture {
 public:
  // `grip` is the part of the handle that was pressed; lines begin in its middle.
  void Press(const IControl& handle, int source, const IRECT& grip, float x, float y);
  void Drag(float x, float y);
  void Release(float x, float y);
  void Cancel();  // the touch was taken away

  bool IsActive() const { return mHandle != nullptr; }
  bool IsDragging() const { return IsActive() && mDragged; }

 private:
  void Show(float x, float y) const;

  const IControl* mHandle = nullptr;  // while it is pressed
  int mSource = kNoSource;
  bool mWasPicked = false;  // before
  IRECT mGrip;
  float mPressX = 0, mPressY = 0;
  bool mDragged = false;
};

// While the pointer rests on a handle, lines lead from there to all that the source moves.
void HighlightSource(const IControl& handle, int source, const IRECT& grip, bool over);

}  // namespace zarvine
