/*
 * Mixes two samples by arithmetic, by comparison or by their bit patterns. MorphBlend splits the
 * knob's position into a mode and a share of the next one, gets both results through BlendForMorph
 * and crossfades them; BlendSamples holds the formula of each mode. Nothing is remembered between
 * samples, so calls may come in any order.
 */
#include "dsp/BlendModes.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/FrameMath.h"

namespace zarvine {

namespace {

// The larger one of two values, with a rounded corner where they meet.
double SoftMax(double x, double y, double rounding) {
  const double d = x - y;
  // Where x and y are equal the result lies sqrt(rounding) / 2 above them, about 0.016 for a
  // rounding of 0.001.
  return (x + y + std::sqrt(d * d + rounding)) / 2;
}

// From -1 to 1 around 0, complete at +-3.
double SoftStep(double x) {
  if (x < -3) return -1;
  if (x > 3) return 1;
  return x * (x * x + 27) / (9 * x * x + 27);
}

// From a + b + a * b to a + b - a * b while the reference rises through 0.
double Overlay(double a, double b, double reference) {
  return a + b + a * b * (1 - 2 * Smoothstep(std::clamp((reference + 0.05) * 10, 0.0, 1.0)));
}

int Quantise(double x) {
  const double scaled = x * 32767;
  // Converting a double that int cannot hold is undefined, so such values give 0, and so does NaN,
  // which fails the comparison.
  return std::fabs(scaled) < 2147483647.0 ? int(scaled) : 0;
}

// A bit pattern as a sample that fades out where a or b are near 0.
double Bits(int pattern, double a, double b) {
  // Full from 0.05 upwards. Inverted patterns need this: two silent inputs give ~0 = -1, not 0.
  const auto fade = [](double x) { return std::min(std::fabs(x) * 20, 1.0); };
  return pattern / 32767.0 * fade(a) * fade(b) * 0.5;
}

// Triangle folding into -1..1.
double Fold(double x) {
  // Brings x + 1 into one period of 4, so any number of folds takes the same time: 1.5 gives u =
  // 2.5 and comes out as 0.5.
  const double u = x + 1 - 4 * std::floor((x + 1) / 4);
  return u < 2 ? u - 1 : 3 - u;
}

// Screen and difference are meant for values from 0 to 1, as in pictures.
double BlendForMorph(double a, double b, int mode) {
  if (mode != kBlendScreen && mode != kBlendDifference) return BlendSamples(a, b, mode);
  // Screening a = b = -1 gives -1 this way, where BlendSamples alone would give -3.
  return 2 * BlendSamples(a / 2 + 0.5, b / 2 + 0.5, mode) - 1;
}

}  // namespace

double BlendSamples(double a, double b, int mode) {
  const double d = a - b, s = a + b, m = a * b;
  switch (mode) {
    case kBlendMultiply:
      return m;
    case kBlendDarken:
      return -SoftMax(-a, -b, 0.001);
    case kBlendAdd:
      return s;
    case kBlendScreen:
      return s - m;
    case kBlendLighten:
      return SoftMax(a, b, 0.001);
    case kBlendOverlay:
      return Overlay(a, b, a);
    case kBlendHardLight:
      return Overlay(a, b, b);
    case kBlendDifference:
      return std::sqrt(d * d + 0.0001);
    case kBlendSubtract:
      return d;
    case kBlendAnd:
      return Bits(Quantise(a) & Quantise(b), a, b) + m / 2;
    case kBlendOr:
      return Bits(Quantise(a) | Quantise(b), a, b) + std::max(a, b) / 2;
    case kBlendXor:
      return Bits(Quantise(a) ^ Quantise(b), a, b) + std::fabs(d) / 2;
    case kBlendNot:
      return -a;
    case kBlendNand:
      return Bits(~(Quantise(a) & Quantise(b)), a, b) - m / 2;
    case kBlendNor:
      return Bits(~(Quantise(a) | Quantise(b)), a, b) - std::max(a, b) / 2;
    case kBlendXnor:
      return Bits(~(Quantise(a) ^ Quantise(b)), a, b) + (1 - std::fabs(d)) / 2;
    case kBlendGreater:
      // From a difference of 0.3 on the larger sample passes alone; closer together the two
      // crossfade, so that the switch does not click.
      return b + d * (SoftStep(10 * d) + 1) / 2;
    case kBlendLess:
      return b + d * (SoftStep(-10 * d) + 1) / 2;
    case kBlendEqual:
      // The factor turns FastExp2 into exp(-200 d * d): a difference of 0.1 leaves about 0.14 of
      // a.
      return a * FastExp2(-200 * d * d * 1.4426950408889634);
    case kBlendGate:
      // Open from b = 0.15 upwards, shut from -0.15 downwards, and half open at 0.
      return a * (SoftStep(20 * b) + 1) / 2;
    case kBlendRectify:
      return SoftMax(s, 0, 0.0001) - 1;
    case kBlendFold:
      return Fold(s);
    case kBlendSpectral:
      // Without this, a = b = 0 would give 0.005, the rounding of SoftMax.
      if (std::fabs(a) <= 1e-9) return 0;
      return std::copysign(SoftMax(std::fabs(a) - std::fabs(b), 0, 0.0001), a);
    default:
      return a;
  }
}

double MorphBlend(double a, double b, double blend) {
  // The comparison also sends NaN to 0.
  const double position = blend > 0 ? std::min(blend, double(kBlendSpectral)) : 0;
  const int mode = int(position);
  const double share = position - mode;
  if (share >= 0.999999) return BlendForMorph(a, b, mode + 1);
  const double from = BlendForMorph(a, b, mode);
  // At the top position, kBlendSpectral, the share is 0, so this return keeps mode + 1 from
  // running past the last mode. On whole positions it also saves the second blend.
  if (share <= 1e-6) return from;
  return from + (BlendForMorph(a, b, mode + 1) - from) * Smoothstep(share);
}

int ClampSpectralBlendMode(int value) {
  // The result can index kSpectralBlendModeTexts: -1 becomes 0 and 9 becomes 8.
  return std::clamp(value, int(kSpectralSubtract), int(kSpectralDifference));
}

}  // namespace zarvine
