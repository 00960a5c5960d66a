#include "engine/fx/FXBase.h"

#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

void FXBase::Process(double* left, double* right, int frames) {
  Render(left, right, frames);

  if (IsFinite(left, frames) && IsFinite(right, frames)) return;

  for (int i = 0; i < frames; ++i) {
    if (!std::isfinite(left[i])) left[i] = 0;
    if (!std::isfinite(right[i])) right[i] = 0;
  }
  Clear();
}

}  // namespace zarvine
