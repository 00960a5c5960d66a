#pragma once

#include "ui/kit/HintBox.h"
#include "ui/kit/HintTarget.h"

namespace zarvine {

class HelpRing;
class Zarvine;

// Says what a control does: of the one under the ring in help mode, which the HELP button switches
// on, else of the one under a resting pointer when the settings ask for that.
class HintOverlay : public IControl {
 public:
  // With the HELP button and the ring. Attach it last, above what it explains.
  static HintOverlay* AttachTo(IGraphics& graphics, Zarvine& plugin);

  void OnIdle();  // from the idle tick
  void SetHelpMode(bool on);
  bool IsHelpMode() const;

  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;

 private:
  class HelpButton;

  explicit HintOverlay(Zarvine& plugin);
  void FollowPointer();
  void FollowRing();
  bool IsBoxShown() const { return mAlpha > 0.01f && !mBox.IsEmpty(); }
  bool IsPointerAtBox(float x, float y) const;
  void Show(const HintBox& box, float x, float y);
  void Clear();
  void Rest();  // what is shown fades, the delay begins anew
  void Fade();
  void Scroll(int lines);

  Zarvine& mPlugin;
  HelpRing* mRing = nullptr;
  HelpButton* mButton = nullptr;

  HintTarget mTarget;
  int64_t mRestingSince = 0;             // on the target; 0: not yet
  float mPointerX = -1, mPointerY = -1;  // at the last tick
  HintBox mBox;
  float mAnchorX = 0, mAnchorY = 0;
  bool mIsWanted = false;
  float mAlpha = 0;
  float mScrolledAt = 0;  // the pointer's height at the last line
};

}  // namespace zarvine
