#include "dsp/SpliceStretch.h"

#include "dsp/FrameMath.h"
#include "dsp/HotLoops.h"

namespace zarvine {

int SpliceStretch::FramesLeft(double ideal, double pitchStep, double sampleRate,
                              const SoundPiece& sound) const {
  if (!active || pitchStep != lastPitchStep || std::fabs(ideal - lastIdeal) > 8) return 0;
  const double length = GrainLength(sampleRate), step = std::fabs(pitchStep);
  const bool forward = pitchStep > 0;
  const double oldStart = oldBase + (forward ? length : -length);
  const double low = std::min(oldStart, newBase), high = std::max(oldStart, newBase);
  const double from = forward ? sound.from - low : high - sound.to;
  const double to = std::min(length, forward ? sound.to - high : low - sound.from);
  if (!(progress >= from && progress < to)) return 0;
  return int(std::ceil((to - progress) / step - 1e-6));  // rounding must not lead past the end
}

ZARVINE_HOT void SpliceStretch::Glide(const SoundPiece& sound, double sampleRate,
                                      const double* ideal, const double* gains, int frames,
                                      double* out) {
  constexpr int kAtOnce = 128;
  const double length = GrainLength(sampleRate), step = std::fabs(lastPitchStep);
  const double direction = lastPitchStep < 0 ? -1 : 1, oldStart = oldBase + length * direction;
  for (int first = 0; first < frames; first += kAtOnce) {
    const int count = std::min(frames - first, kAtOnce);
    double ways[kAtOnce], oldPlaces[kAtOnce], newPlaces[kAtOnce];
    double oldGains[kAtOnce], newGains[kAtOnce];
    for (int i = 0; i < count; ++i, progress += step) ways[i] = progress;
    for (int i = 0; i < count; ++i) {
      const double x = ways[i] * (1 / length), weight = Smoothstep(x);
      oldPlaces[i] = oldStart + ways[i] * direction;
      newPlaces[i] = newBase + ways[i] * direction;
      newGains[i] = gains[first + i] * weight;
      oldGains[i] = gains[first + i] - newGains[i];
    }
    AddReads(sound, oldPlaces, oldGains, out + first, count);
    AddReads(sound, newPlaces, newGains, out + first, count);
  }
  lastIdeal = ideal[frames - 1] + (frames > 1 ? ideal[frames - 1] - ideal[frames - 2] : 0);
}

}  // namespace zarvine
