#pragma once

#include <cstdint>

#include "ui/kit/HintBox.h"
#include "ui/kit/HintTarget.h"

namespace zarvine {

// Says what a control does once the pointer has rested on it. Attach it above what it explains.
class HintBubble : public IControl {
 public:
  HintBubble();

  void FollowPointer(HintLookup lookup, const HintLook& look, int64_t delay);  // ns; on every tick
  void Draw(IGraphics& g) override;

 protected:
  virtual bool KeepsBox(float /*x*/, float /*y*/) const {
    return false;
  }  // while the pointer is there

  bool IsBoxShown() const { return mAlpha > 0.01f && !mBox.IsEmpty(); }
  void Show(const HintBox& box, float x, float y);
  void Clear();
  void Rest();  // what is shown fades, the delay begins anew
  void Fade();

  HintTarget mTarget;
  int64_t mRestingSince = 0;  // on the target; 0: not yet
  HintBox mBox;
  float mAnchorX = 0, mAnchorY = 0;
  bool mIsWanted = false;
  float mAlpha = 0;

 private:
  float mPointerX = -1, mPointerY = -1;  // at the last tick
};

// Farther than a resting pointer may move.
bool IsFarFrom(float x, float y, float fromX, float fromY);

}  // namespace zarvine
