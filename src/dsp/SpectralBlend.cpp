#include "dsp/SpectralBlend.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "dsp/FrameMath.h"
#include "dsp/SignalCourse.h"

namespace zarvine {

namespace {

constexpr int kMask = kSpectralFrame - 1;
constexpr int kHalf = kSpectralFrame / 2;
constexpr int kSeamFrames = 192;

SpectralTables MakeTables() {
  SpectralTables tables;
  float sum = 0;
  for (int i = 0; i < kSpectralFrame; ++i) {
    tables.window[i] = std::sin(std::numbers::pi_v<float> * (i + 0.5f) / kSpectralFrame);
    sum += tables.window[i];
  }
  for (int bin = 0; bin < kSpectralBins; ++bin)
    tables.magnitudeScale[bin] = (bin == 0 || bin == kHalf ? 1 : 2) / sum;
  return tables;
}

struct Spectrum {
  float re[kSpectralFrame];
  float im[kSpectralFrame] = {};

  // The last 512 values of a ring, oldest first; the first `missing` are silence.
  Spectrum(const float* ring, int oldest, int missing) {
    const SpectralTables& tables = SpectralTables::Get();
    std::rotate_copy(ring, ring + oldest, ring + kSpectralFrame, re);
    std::fill_n(re, missing, 0.0f);
    for (int i = 0; i < kSpectralFrame; ++i) re[i] *= tables.window[i];
    tables.fft.Forward(re, im);
  }
};

// Gives every frequency of the carrier the magnitude that `blend` makes of the carrier's and the
// modulator's, keeping the phase. What got quieter as a whole is lifted again, by up to 12 dB.
template <class Blend>
void BlendMagnitudes(Spectrum& carrier, const Spectrum& modulator, const Blend& blend) {
  constexpr float kSilence = 1e-9f;
  float carrierEnergy = 0, blendedEnergy = 0;
  for (int bin = 0; bin < kSpectralBins; ++bin) {
    float& re = carrier.re[bin];
    float& im = carrier.im[bin];
    const float modRe = modulator.re[bin], modIm = modulator.im[bin];
    const float own = std::sqrt(re * re + im * im);
    const float other = std::sqrt(modRe * modRe + modIm * modIm);
    const float magnitude = blend(own, other, bin);
    const float weight = bin == 0 || bin == kHalf ? 1 : 2;
    carrierEnergy += own * own * weight;
    if (own > kSilence) {
      re *= magnitude / own;
      im *= magnitude / own;
    } else if (other > kSilence && Blend::kTakesModulatorPhase) {
      re = modRe * (magnitude / other);
      im = modIm * (magnitude / other);
    } else {
      re = im = 0;
      continue;
    }
    blendedEnergy += magnitude * magnitude * weight;
  }
  if (blendedEnergy > 1e-12f && blendedEnergy < carrierEnergy) {
    const float gain = std::min(std::sqrt(carrierEnergy / blendedEnergy), 4.0f);
    for (int bin = 0; bin < kSpectralBins; ++bin) {
      carrier.re[bin] *= gain;
      carrier.im[bin] *= gain;
    }
  }
}

struct Subtract {
  static constexpr bool kTakesModulatorPhase = false;
  float operator()(float own, float other, int) const {
    const float rest = own - other;
    return (std::sqrt(rest * rest + 1e-6f) + rest) / 2;
  }
};

// The other modes are those of pictures, for magnitudes from 0 to 1.
template <class Formula>
struct Picture {
  static constexpr bool kTakesModulatorPhase = true;
  const float* scale = SpectralTables::Get().magnitudeScale;
  Formula formula;
  explicit Picture(Formula f) : formula(f) {}
  float operator()(float own, float other, int bin) const {
    return formula(std::min(scale[bin] * own, 1.0f), std::min(scale[bin] * other, 1.0f)) /
           scale[bin];
  }
};

void BlendSpectra(Spectrum& carrier, const Spectrum& modulator, int mode) {
  const auto apply = [&](auto formula) {
    BlendMagnitudes(carrier, modulator, Picture<decltype(formula)>(formula));
  };
  const auto screen = [](float a, float b) { return 1 - (1 - a) * (1 - b); };
  const auto overlay = [](float a, float b, float reference) {
    return reference <= 0.5f ? 2 * a * b : 1 - 2 * (1 - a) * (1 - b);
  };
  switch (mode) {
    case kSpectralMultiply:
      return apply([](float a, float b) { return a * b; });
    case kSpectralDarken:
      return apply([](float a, float b) { return std::min(a, b); });
    case kSpectralAdd:
      return apply([](float a, float b) { return std::min(a + b, 1.0f); });
    case kSpectralScreen:
      return apply(screen);
    case kSpectralLighten:
      return apply([](float a, float b) { return std::max(a, b); });
    case kSpectralOverlay:
      return apply([=](float a, float b) { return overlay(a, b, a); });
    case kSpectralHardLight:
      return apply([=](float a, float b) { return overlay(a, b, b); });
    case kSpectralDifference:
      return apply([](float a, float b) { return std::fabs(a - b); });
    default:
      return BlendMagnitudes(carrier, modulator, Subtract());
  }
}

}  // namespace

const SpectralTables& SpectralTables::Get() {
  static const SpectralTables tables = MakeTables();
  return tables;
}

void SpectralSeam::Begin(const float* leftRing, const float* rightRing, int next, int filled,
                         double left, double right) {
  if (filled < SignalCourse::kPast) return;
  const auto past = [next](const float* ring, int ago) { return ring[(next - ago) & kMask]; };
  const auto goesOn = [&](const float* ring, double x) {
    SignalCourse course;
    for (int ago = SignalCourse::kPast; ago > 0; --ago) course.Add(&ring[(next - ago) & kMask], 1);
    return course.GoesOnWith(x);
  };
  if (goesOn(leftRing, left) && goesOn(rightRing, right)) return;
  SignalEnd end;
  end.current = {past(leftRing, 1), past(rightRing, 1)};
  end.previous = {past(leftRing, 2), past(rightRing, 2)};
  for (int ago = 1; ago <= std::min(filled, kSpectralFrame); ++ago) {
    end.peak.left = std::max<double>(end.peak.left, std::fabs(past(leftRing, ago)));
    end.peak.right = std::max<double>(end.peak.right, std::fabs(past(rightRing, ago)));
  }
  mOld.Begin(end, kSeamFrames);
  mFramesLeft = kSeamFrames;
}

void SpectralSeam::Lead(double& left, double& right) {
  if (mFramesLeft == 0) return;
  const double x = 1 - double(--mFramesLeft) / kSeamFrames, rise = Smoothstep(x);
  const StereoValue old = mOld.At(x);
  left = rise * left + old.left;
  right = rise * right + old.right;
}

void SpectralBlendState::Process(double carrierL, double carrierR, double modL, double modR,
                                 int mode, double& wetLeft, double& wetRight, double& foldLeft,
                                 double& foldRight) {
  wetLeft = wetRight = foldLeft = foldRight = 0;
  // Nothing broken gets into the rings, so nothing broken comes out of them.
  const double loudness =
      std::fabs(carrierL) + std::fabs(carrierR) + std::fabs(modL) + std::fabs(modR);
  if (!(loudness < 1e6)) return Reset();
  if (!started) {
    writePos = readPos = hopCount = filled = 0;
    primed = joins = false;
    carrierSeam = modSeam = {};
    started = true;
  }
  if (std::exchange(joins, false)) {
    carrierSeam.Begin(carrierLeft, carrierRight, writePos, filled, carrierL, carrierR);
    modSeam.Begin(modLeft, modRight, writePos, filled, modL, modR);
  }
  carrierSeam.Lead(carrierL, carrierR);
  modSeam.Lead(modL, modR);
  // Sound without delay bridges the time until there is a delayed one, which fades in then.
  double late = 1;
  if (filled >= kSpectralFrame) {
    foldLeft = BlendSamples(carrierLeft[writePos], modLeft[writePos], kBlendFold);
    foldRight = BlendSamples(carrierRight[writePos], modRight[writePos], kBlendFold);
  }
  if (filled < kSpectralFrame + kSpectralHop) {
    late = std::max(0.0, double(filled - kSpectralFrame) / kSpectralHop);
    foldLeft = late * foldLeft + (1 - late) * BlendSamples(carrierL, modL, kBlendFold);
    foldRight = late * foldRight + (1 - late) * BlendSamples(carrierR, modR, kBlendFold);
    ++filled;
  }
  carrierLeft[writePos] = float(carrierL);
  carrierRight[writePos] = float(carrierR);
  modLeft[writePos] = float(modL);
  modRight[writePos] = float(modR);
  if (primed) {
    wetLeft = late * std::exchange(outLeft[readPos], 0.0f);
    wetRight = late * std::exchange(outRight[readPos], 0.0f);
  }
  writePos = (writePos + 1) & kMask;
  readPos = (readPos + 1) & kMask;
  if (++hopCount < kSpectralHop) return;
  hopCount = 0;
  ComputeFrame(0, mode, !primed);
  ComputeFrame(1, mode, !primed);
  primed = true;
}

void SpectralBlendState::ComputeFrame(int channel, int mode, bool overwrite) {
  const SpectralTables& tables = SpectralTables::Get();
  const int missing = std::max(0, kSpectralFrame - filled);
  Spectrum carrier(channel ? carrierRight : carrierLeft, writePos, missing);
  const Spectrum modulator(channel ? modRight : modLeft, writePos, missing);
  BlendSpectra(carrier, modulator, mode);
  for (int bin = kSpectralBins; bin < kSpectralFrame; ++bin) {
    carrier.re[bin] = carrier.re[kSpectralFrame - bin];
    carrier.im[bin] = -carrier.im[kSpectralFrame - bin];
  }
  tables.fft.Inverse(carrier.re, carrier.im);

  // 1/512 for the transform, 1/2 because four frames overlap under the squared window.
  float* out = channel ? outRight : outLeft;
  for (int i = 0; i < kSpectralFrame; ++i) {
    float& slot = out[(readPos + i) & kMask];
    slot = (overwrite ? 0 : slot) + tables.window[i] * carrier.re[i] / (2 * kSpectralFrame);
  }
}

}  // namespace zarvine
