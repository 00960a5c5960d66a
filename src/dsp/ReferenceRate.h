#pragma once

#include <cmath>

namespace zarvine {

// The sample rate at which sounds are made, in Hz. At any other they should sound the same, so that
// whatever depends on how close samples lie together is converted from this one.
constexpr double kReferenceRate = 48000;

// The part of its way to a target that a value goes in each frame: `part` at the reference rate,
// and at others what takes it there in the same time.
inline double PartAtRate(double part, double sampleRate) {
  return sampleRate == kReferenceRate ? part : 1 - std::pow(1 - part, kReferenceRate / sampleRate);
}

}  // namespace zarvine
