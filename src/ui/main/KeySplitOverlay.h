#pragma once

#include "ui/kit/Toolkit.h"
#include "ui/main/KeySplitBars.h"

namespace zarvine {

// The key ranges of the oscillators, over the keyboard at the bottom. Beside its bars the keyboard
// takes the pointer.
class KeySplitOverlay : public IControl {
 public:
  explicit KeySplitOverlay(const IRECT& r);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override { OnMouseUp(x, y, mod); }
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  bool IsActive() const;
  std::vector<KeySplitBars::Bar> FindBars() const;
  int KeyAt(float x) const;

  KeySplitBars mBars;
};

}  // namespace zarvine
