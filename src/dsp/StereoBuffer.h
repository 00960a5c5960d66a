#pragma once

#include <algorithm>
#include <vector>

namespace zarvine {

template <typename T>
void GrowTo(int frames, std::vector<T>& buffer) {
  if (int(buffer.size()) < frames) buffer.resize(size_t(frames));
}

struct StereoBuffer {
  std::vector<double> left, right;

  void Grow(int frames) {
    GrowTo(frames, left);
    GrowTo(frames, right);
  }
  void Clear(int frames) { Clear(0, frames); }
  void Clear(int first, int last) {
    std::fill(left.begin() + first, left.begin() + last, 0.0);
    std::fill(right.begin() + first, right.begin() + last, 0.0);
  }
};

}  // namespace zarvine
