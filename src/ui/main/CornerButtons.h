#pragma once

#include "ui/kit/CompactButton.h"

namespace zarvine {

// Buttons at the bottom right of the blocks, which rest while something covers them.

class MidiSeqButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
};

class VideoSynthButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
};

// Lets all oscillators be heard and seen again.
class UnfocusButton : public CompactButton {
 public:
  using CompactButton::CompactButton;
  void Draw(IGraphics& g) override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;

 private:
  bool IsShown() const;
};

}  // namespace zarvine
