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
  void Clear(int frames) {
    std::fill_n(left.begin(), frames, 0.0);
    std::fill_n(right.begin(), frames, 0.0);
  }
};

}  // namespace zarvine
