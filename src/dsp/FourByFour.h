#pragma once

#include "dsp/HotLoops.h"

namespace zarvine {

using FourDoubles = double __attribute__((vector_size(32)));

// Four frames of four signals, to four signals of four frames, and back.
ZARVINE_KERNEL void Transpose(FourDoubles (&rows)[4]) {
  const FourDoubles a = __builtin_shufflevector(rows[0], rows[1], 0, 4, 2, 6);
  const FourDoubles b = __builtin_shufflevector(rows[0], rows[1], 1, 5, 3, 7);
  const FourDoubles c = __builtin_shufflevector(rows[2], rows[3], 0, 4, 2, 6);
  const FourDoubles d = __builtin_shufflevector(rows[2], rows[3], 1, 5, 3, 7);
  rows[0] = __builtin_shufflevector(a, c, 0, 1, 4, 5);
  rows[1] = __builtin_shufflevector(b, d, 0, 1, 4, 5);
  rows[2] = __builtin_shufflevector(a, c, 2, 3, 6, 7);
  rows[3] = __builtin_shufflevector(b, d, 2, 3, 6, 7);
}

}  // namespace zarvine
