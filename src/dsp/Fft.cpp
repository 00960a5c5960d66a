#include "dsp/Fft.h"

#include <cassert>
#include <cmath>
#include <cstring>
#include <numbers>

namespace zarvine {

namespace {

using Floats = float __attribute__((vector_size(16)));

// Four neighbouring points.
struct Points {
  Floats re, im;
  Points(const float* realPart, const float* imaginaryPart) {
    std::memcpy(&re, realPart, sizeof re);
    std::memcpy(&im, imaginaryPart, sizeof im);
  }
  void Store(float* realPart, float* imaginaryPart) const {
    std::memcpy(realPart, &re, sizeof re);
    std::memcpy(imaginaryPart, &im, sizeof im);
  }
};

// Turns `high` by `angle`; `low` becomes the sum and `high` the difference.
inline void Join(Points& low, Points& high, const Points& angle) {
  const Floats turnedRe = high.re * angle.re - high.im * angle.im;
  const Floats turnedIm = high.re * angle.im + high.im * angle.re;
  high.re = low.re - turnedRe;
  high.im = low.im - turnedIm;
  low.re += turnedRe;
  low.im += turnedIm;
}

}  // namespace

Fft::Fft(int size)
    : mSize(size),
      mCosine(size),
      mSine(size),
      mSwaps(ReverseBits(size)),
      mHalfSwaps(ReverseBits(size / 2)) {
  assert(size >= 8 && (size & (size - 1)) == 0);
  for (int half = 1; half < size; half *= 2)
    for (int i = 0; i < half; ++i) {
      const double angle = -std::numbers::pi * i / half;
      mCosine[half + i] = float(std::cos(angle));
      mSine[half + i] = float(std::sin(angle));
    }
}

Fft::Swaps Fft::ReverseBits(int size) {
  Swaps swaps;
  for (int i = 0; i < size; ++i) {
    int reversed = 0;
    for (int bit = 1; bit < size; bit *= 2) reversed = reversed * 2 + ((i & bit) != 0);
    if (reversed > i) swaps.emplace_back(i, reversed);
  }
  return swaps;
}

void Fft::Transform(float* re, float* im, int size, const Swaps& swaps, float direction) const {
  for (const auto& [i, j] : swaps) {
    std::swap(re[i], re[j]);
    std::swap(im[i], im[j]);
  }
  // The first two stages turn by quarters only.
  for (int i = 0; i < size; i += 4) {
    const float sumRe = re[i] + re[i + 1], sumIm = im[i] + im[i + 1];
    const float gapRe = re[i] - re[i + 1], gapIm = im[i] - im[i + 1];
    const float nextRe = re[i + 2] + re[i + 3], nextIm = im[i + 2] + im[i + 3];
    const float turnedRe = direction * (im[i + 2] - im[i + 3]);
    const float turnedIm = direction * (re[i + 3] - re[i + 2]);
    re[i] = sumRe + nextRe;
    im[i] = sumIm + nextIm;
    re[i + 1] = gapRe + turnedRe;
    im[i + 1] = gapIm + turnedIm;
    re[i + 2] = sumRe - nextRe;
    im[i + 2] = sumIm - nextIm;
    re[i + 3] = gapRe - turnedRe;
    im[i + 3] = gapIm - turnedIm;
  }
  const auto angle = [cosines = mCosine.data(), sines = mSine.data(), direction](int i) {
    Points turn(cosines + i, sines + i);
    turn.im *= direction;
    return turn;
  };
  int half = 4;
  // Two stages at a time, which halves the ways to memory.
  for (; 2 * half < size; half *= 4)
    for (int start = 0; start < size; start += 4 * half)
      for (int i = 0; i < half; i += 4) {
        float *const toRe = re + start + i, *const toIm = im + start + i;
        Points a(toRe, toIm), b(toRe + half, toIm + half);
        Points c(toRe + 2 * half, toIm + 2 * half), d(toRe + 3 * half, toIm + 3 * half);
        const Points inner = angle(half + i);
        Join(a, b, inner);
        Join(c, d, inner);
        Join(a, c, angle(2 * half + i));
        Join(b, d, angle(3 * half + i));
        a.Store(toRe, toIm);
        b.Store(toRe + half, toIm + half);
        c.Store(toRe + 2 * half, toIm + 2 * half);
        d.Store(toRe + 3 * half, toIm + 3 * half);
      }
  if (half < size)
    for (int i = 0; i < half; i += 4) {
      Points low(re + i, im + i), high(re + half + i, im + half + i);
      Join(low, high, angle(half + i));
      low.Store(re + i, im + i);
      high.Store(re + half + i, im + half + i);
    }
}

// The even samples go in as real part and the odd ones as imaginary part of half as many points;
// what is symmetric in the result belongs to the ones, the rest to the others.
void Fft::ForwardReal(const float* signal, float* re, float* im) const {
  const int half = mSize / 2;
  for (int i = 0; i < half; ++i) {
    re[i] = signal[2 * i];
    im[i] = signal[2 * i + 1];
  }
  Transform(re, im, half, mHalfSwaps, 1);
  re[half] = re[0] - im[0];
  re[0] += im[0];
  im[0] = im[half] = 0;
  for (int low = 1, high = half - 1; low <= high; ++low, --high) {
    const float evenRe = (re[low] + re[high]) / 2, evenIm = (im[low] - im[high]) / 2;
    const float oddRe = (im[low] + im[high]) / 2, oddIm = (re[high] - re[low]) / 2;
    const float cosine = mCosine[half + low], sine = mSine[half + low];
    const float turnedRe = oddRe * cosine - oddIm * sine;
    const float turnedIm = oddRe * sine + oddIm * cosine;
    re[low] = evenRe + turnedRe;
    im[low] = evenIm + turnedIm;
    re[high] = evenRe - turnedRe;
    im[high] = turnedIm - evenIm;
  }
}

}  // namespace zarvine
