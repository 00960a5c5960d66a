/*
 * Compares the transform with its definition, summed directly in double precision, for complex and
 * real input, then checks that the inverse restores the signal. Every size given at the end runs
 * through the same test.
 */
#include "dsp/Fft.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

namespace zarvine {
namespace {

using Signal = std::vector<float>;

Signal Noise(int size, float seed) {
  Signal noise(size);
  // seed * i is a float before the second i joins, so i * i never has to fit an int at 65536
  // values.
  for (int i = 0; i < size; ++i) noise[i] = std::sin(seed * i * i);
  return noise;
}

// What the transform is by definition, at one frequency.
std::complex<double> Frequency(const Signal& re, const Signal& im, int bin) {
  const int size = int(re.size());
  std::complex<double> sum = 0;
  for (int i = 0; i < size; ++i) {
    // int64_t holds products beyond an int, and the remainder keeps the angle within one turn,
    // where rounding stays small.
    const double angle = -2 * std::numbers::pi * (int64_t(i) * bin % size) / size;
    sum += std::complex<double>(re[i], im[i]) * std::polar(1.0, angle);
  }
  return sum;
}

class FftSizes : public testing::TestWithParam<int> {};

TEST_P(FftSizes, IsTheFourierTransformAndItsWayBack) {
  const int size = GetParam();
  const Fft fft(size);
  const Signal re = Noise(size, 0.37f), im = Noise(size, 0.71f), silence(size);
  const double tolerance = 1e-6 * size;
  Signal outRe = re, outIm = im, realRe(size / 2 + 1), realIm(size / 2 + 1);
  fft.Forward(outRe.data(), outIm.data());
  fft.ForwardReal(re.data(), realRe.data(), realIm.data());
  // At most 64 bins are compared, because each one sums the whole signal.
  for (int bin = 0; bin < size; bin += std::max(1, size / 64)) {
    const auto expected = Frequency(re, im, bin);
    ASSERT_NEAR(outRe[bin], expected.real(), tolerance) << bin;
    ASSERT_NEAR(outIm[bin], expected.imag(), tolerance) << bin;
  }
  for (int bin = 0; bin <= size / 2; bin += std::max(1, size / 64)) {
    const auto expected = Frequency(re, silence, bin);
    ASSERT_NEAR(realRe[bin], expected.real(), tolerance) << bin;
    ASSERT_NEAR(realIm[bin], expected.imag(), tolerance) << bin;
  }
  fft.Inverse(outRe.data(), outIm.data());
  for (int i = 0; i < size; ++i) {
    // Inverse does not divide by the size, so the test does.
    ASSERT_NEAR(outRe[i] / size, re[i], 1e-5) << i;
    ASSERT_NEAR(outIm[i] / size, im[i], 1e-5) << i;
  }
}

INSTANTIATE_TEST_SUITE_P(, FftSizes, testing::Values(8, 16, 512, 4096, 65536));

}  // namespace
}  // namespace zarvine
