#pragma once

#include <algorithm>
#include <cmath>

namespace zarvine {

// Remembers the last samples of a signal, and by them whether it goes on where it was.
class SignalCourse {
 public:
  static constexpr int kPast = 4;  // samples that count

  template <typename Sample>
  void Add(const Sample* x, int frames) {
    for (int i = std::max(0, frames - kPast); i < frames; ++i) {
      std::copy_backward(mPast, mPast + kPast - 1, mPast + kPast);
      mPast[0] = x[i];
    }
  }
  bool IsSilent() const { return mPast[0] == 0; }
  // A break is a bend that is much sharper than the last ones.
  bool GoesOnWith(double x) const {
    const auto bend = [](double a, double b, double c) { return std::abs(a - 2 * b + c); };
    const double usual =
        std::max(bend(mPast[0], mPast[1], mPast[2]), bend(mPast[1], mPast[2], mPast[3]));
    return bend(x, mPast[0], mPast[1]) <= 4 * usual;
  }

 private:
  double mPast[kPast] = {};  // the newest first
};

}  // namespace zarvine
