#include "plugin/LiveWaveformRing.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

template <typename T>
void LiveWaveformRing::WriteFrames(const T* left, const T* right, int frames, float gain, double a,
                                   double b) {
  if (frames < 1) return;
  mSequence.fetch_add(1, std::memory_order_acq_rel);
  mGain.store(std::isfinite(gain) ? std::clamp(gain, 0.05f, 20.0f) : 1.0f,
              std::memory_order_release);
  const uint64_t start = mWritten.load(std::memory_order_relaxed);
  for (int i = 0; i < frames; ++i) {
    const double mono = left ? (double(left[i]) + double((right ? right : left)[i])) * 0.5 : 0;
    const double value = std::isfinite(mono) ? std::clamp(mono, -1.0, 1.0) : 0;
    const uint32_t packed = uint32_t(std::lround(value * 32767) + 32767);
    std::atomic_ref(mSlots[(start + uint64_t(i)) % kFrames])
        .store(packed | packed << 16, std::memory_order_release);
  }
  const uint64_t end = start + uint64_t(frames);
  const auto frameOf = [&](double age) {
    return age >= 0 && age <= double(end) ? double(end) - age : -1.0;
  };
  mMarkerA.store(frameOf(a), std::memory_order_release);
  mMarkerB.store(frameOf(b), std::memory_order_release);
  mWritten.store(end, std::memory_order_release);
  mSequence.fetch_add(1, std::memory_order_acq_rel);
}

void LiveWaveformRing::Write(const float* left, const float* right, int frames, float speed,
                             double markerA, double markerB) {
  WriteFrames(left, right, frames, speed, markerA, markerB);
}

void LiveWaveformRing::WriteDoubles(const double* left, const double* right, int frames,
                                    float speed, double markerA, double markerB) {
  WriteFrames(left, right, frames, speed, markerA, markerB);
}

void WaveformTapSet::WriteOscillator(int oscillator, const double* left, const double* right,
                                     int frames, float speed, double markerA, double markerB) {
  if (!IsOscillator(oscillator) || frames < 1) return;
  writtenOscillators.fetch_or(1u << oscillator);
  oscillators[size_t(oscillator)].WriteDoubles(left, right, frames, speed, markerA, markerB);
}

}  // namespace zarvine
