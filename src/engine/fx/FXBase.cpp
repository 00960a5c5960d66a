#include "engine/fx/FXBase.h"

#include <cmath>

namespace zarvine {

void FXBase::Process(double* left, double* right, int frames) {
  Render(left, right, frames);

  double check = 0;  // stays 0 for finite samples, else becomes NaN
  for (int i = 0; i < frames; ++i) check += left[i] * 0 + right[i] * 0;
  if (check == 0) return;

  for (int i = 0; i < frames; ++i) {
    if (!std::isfinite(left[i])) left[i] = 0;
    if (!std::isfinite(right[i])) right[i] = 0;
  }
  Clear();
}

}  // namespace zarvine
