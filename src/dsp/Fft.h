#pragma once

#include <utility>
#include <vector>

namespace zarvine {

// Fourier transform of a power of two of points, from 8 on. Build it before audio starts: it
// computes its tables then. The transforms allocate nothing, and threads may share one object.
// Nothing is scaled: there and back multiplies by Size.
class Fft {
 public:
  explicit Fft(int size);
  int Size() const { return mSize; }

  // In place.
  void Forward(float* re, float* im) const { Transform(re, im, mSize, mSwaps, 1); }
  void Inverse(float* re, float* im) const { Transform(re, im, mSize, mSwaps, -1); }

  // For a signal without imaginary part, in half the time: Size samples give the Size / 2 + 1
  // frequencies from 0 up; those above mirror them.
  void ForwardReal(const float* signal, float* re, float* im) const;

 private:
  using Swaps = std::vector<std::pair<int, int>>;  // places that change their contents
  static Swaps ReverseBits(int size);
  void Transform(float* re, float* im, int size, const Swaps& swaps, float direction) const;

  int mSize;
  std::vector<float> mCosine, mSine;  // of the stage that joins pairs of n at n..2n-1
  Swaps mSwaps, mHalfSwaps;
};

}  // namespace zarvine
