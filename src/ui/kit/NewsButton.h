/*
 * Draws a compact button labelled NEWS and runs the given callback as soon as the mouse goes down;
 * the callback must not be empty.
 */
#pragma once

#include "ui/kit/CompactButton.h"

namespace zarvine {

class NewsButton : public CompactButton {
 public:
  NewsButton(const IRECT& r, std::function<void()> press)
      : CompactButton(r), mPress(std::move(press)) {}

  void Draw(IGraphics& g) override {
    DrawCompactButton(g, mRECT, "NEWS", CompactButtonPalette(false, mMouseIsOver));
  }
  void OnMouseDown(float, float, const IMouseMod&) override { mPress(); }

 private:
  const std::function<void()> mPress;
};

}  // namespace zarvine
