#pragma once

#include "ui/kit/HintBubble.h"
#include "ui/kit/WheelSteps.h"

namespace zarvine {

class HelpRing;
class Zarvine;

// Says what a control does: of the one under the ring in help mode, which the HELP button switches
// on, else of the one under a resting pointer when the settings ask for that.
class HintOverlay : public HintBubble {
 public:
  // With the HELP button and the ring. Attach it last, above what it explains.
  static HintOverlay* AttachTo(IGraphics& graphics, Zarvine& plugin);

  void OnIdle();  // from the idle tick
  void SetHelpMode(bool on);
  bool IsHelpMode() const;

  bool IsHit(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float d) override;

 private:
  class HelpButton;

  explicit HintOverlay(Zarvine& plugin);
  bool KeepsBox(float x, float y) const override;
  void FollowRing();
  void Clear();
  void Scroll(int lines);

  Zarvine& mPlugin;
  HelpRing* mRing = nullptr;
  HelpButton* mButton = nullptr;
  float mScrolledAt = 0;  // the pointer's height at the last line
  WheelSteps mWheel;
};

}  // namespace zarvine
