#pragma once

#include <time.h>

#include <algorithm>

// The cores of shared machines turn slower for seconds at a time. A fixed piece of arithmetic
// beside each measurement tells such spells, and the measurement is taken again.
class SteadyTime {
 public:
  // Seconds that `work` takes.
  template <typename Work>
  double Measure(Work work) {
    for (int attempt = 0;; ++attempt) {
      const double before = Arithmetic();
      const double time = Seconds(work);
      const double after = Arithmetic();
      mFastest = std::min({mFastest, before, after});
      if (std::max(before, after) < 1.1 * mFastest || attempt == 50) return time;
    }
  }

  // What this thread alone has used.
  static double ThreadSeconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
  }

 private:
  template <typename Work>
  static double Seconds(Work& work) {
    const double start = ThreadSeconds();
    work();
    return ThreadSeconds() - start;
  }

  static double Arithmetic() {
    volatile double sink = 1;
    double x = sink;
    auto work = [&] {
      for (int i = 0; i < 20000; ++i) x = x * 0.999999 + 1e-6;
    };
    const double time = Seconds(work);
    sink = x;
    return time;
  }

  inline static double mFastest = 1;  // seconds, of the whole program
};
