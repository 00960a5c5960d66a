#include "ui/main/PanicFlashOverlay.h"

#include <algorithm>

namespace zarvine {

PanicFlashOverlay::PanicFlashOverlay(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void PanicFlashOverlay::Flash() {
  constexpr int kMilliseconds = 500;
  Hide(false);
  StartAnimation(
      [this](IControl*) {
        if (AnimationProgress() < 1) return;
        OnEndAnimation();
        Hide(true);
      },
      kMilliseconds);
}

void PanicFlashOverlay::Draw(IGraphics& g) {
  const float p = std::clamp(float(AnimationProgress()), 0.0f, 1.0f);
  const int alpha = int(160 * (1 - (3 - 2 * p) * p * p));
  // A circle, stretched to the window.
  constexpr float kRadius = 100;
  g.SaveTransform();
  g.Translate(mRECT.CentreX(), mRECT.CentreY());
  g.Scale(mRECT.Width() / (2 * kRadius), mRECT.Height() / (2 * kRadius));
  g.PathRect({-kRadius, -kRadius, kRadius, kRadius});
  g.PathFillRadial(0, 0, kRadius, {{0.35f, {0, 255, 24, 16}}, {1, {alpha, 255, 24, 16}}});
  g.RestoreTransform();
}

}  // namespace zarvine
