#include "dsp/SampleReader.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"
#include "dsp/StretchCache.h"

namespace zarvine {

namespace {

constexpr double kGrainSeconds = 0.02;
constexpr double kOnsetSeconds = 0.002;  // in which an onset takes over
constexpr int kSearchPoints = 64;        // of a grain, compared where two grains join

// One grain's waveform, thinned out to a few points of both channels.
struct GrainShape {
  float points[2 * kSearchPoints];
  double energy;

  // Straight lines between frames are close enough to compare by, and a search reads thousands.
  GrainShape(const SampleReader& view, double start, int grainLength) {
    const double stride = double(grainLength) / kSearchPoints;
    for (int i = 0; i < kSearchPoints; ++i) {
      const double along = start + (i + 0.5) * stride;
      const double x = view.reverse ? view.frames - 1 - along : along;
      const bool inside = x >= 0 && x < view.frames - 1;
      const int frame = inside ? int(x) : 0;
      const float t = float(x - frame);
      const auto read = [&](const float* channel) {
        return inside ? channel[frame] + (channel[frame + 1] - channel[frame]) * t : 0;
      };
      points[i] = read(view.left);
      points[kSearchPoints + i] = view.right ? read(view.right) : 0;
    }
    energy = Correlate(*this);
  }

  double Correlate(const GrainShape& other) const {
    double sums[4] = {};  // apart, so that no addition waits for the one before
    for (int i = 0; i < 2 * kSearchPoints; i += 4)
      for (int j = 0; j < 4; ++j) sums[j] += double(points[i + j]) * other.points[i + j];
    return sums[0] + sums[1] + sums[2] + sums[3];
  }
};

// The correlation of two shapes, 1 for the same waveform at any level.
double Similarity(const GrainShape& a, const GrainShape& b) {
  if (a.energy <= 1e-12 || b.energy <= 1e-12) return 0;
  return a.Correlate(b) / std::sqrt(a.energy * b.energy);
}

void BeginGrain(StretchCache& cache, int64_t grain) {
  const bool isFirst = !cache.valid;
  const double ideal = double(grain) * cache.grainLength * cache.speed + cache.offset;
  cache.valid = true;
  cache.grainIndex = grain;
  if (isFirst && grain == 0) {
    cache.oldStart = cache.offset - cache.grainLength;
    cache.newStart = cache.offset;
    return;
  }
  cache.oldStart = isFirst ? ideal - cache.grainLength * cache.speed : cache.newStart;
  cache.newStart = SampleReader::FindGrainStart(cache, ideal, cache.startOnTransient);
  cache.onset = StretchCache::kNoOnset;
  if (cache.startOnTransient)  // which has taken over already where nothing sounded before it
    cache.onset = isFirst ? -kOnsetSeconds * cache.view.sampleRate : 0;
}

// From the grain before to this one, `within` frames after its start.
void Crossfade(StretchCache& cache, double within, float& left, float& right) {
  const SampleReader& view = cache.view;
  const double from = cache.oldStart + cache.grainLength + within;
  const double to = cache.newStart + within;
  const float before = view.Read(view.left, from);
  const float after = view.Read(view.left, to);
  double weight = Smoothstep(std::clamp(within / cache.grainLength, 0.0, 1.0));
  // An onset in the new grain must not fade in slowly.
  if (cache.onset == StretchCache::kNoOnset && weight < 0.95 && to >= 8 && to < view.frames - 8 &&
      std::fabs(after) > std::max(0.12f, 2.5f * std::fabs(before) + 0.08f))
    cache.onset = within;
  const double rise = kOnsetSeconds * view.sampleRate;
  weight = std::max(weight, Smoothstep(std::clamp((within - cache.onset) / rise, 0.0, 1.0)));

  const auto crossfade = [&](float a, float b) { return a + (b - a) * float(weight); };
  left = crossfade(before, after);
  right = view.right ? crossfade(view.Read(view.right, from), view.Read(view.right, to)) : left;
}

}  // namespace

void SampleReader::ReadStretched(StretchCache& cache, const SampleReader& view, double time,
                                 double timeStep, double offset, double speed, float& left,
                                 float& right) {
  left = right = 0;
  const double plain = time * speed + offset;
  const bool readable = view.left && view.frames > 0 && std::isfinite(view.sampleRate) &&
                        view.sampleRate > 0 && time >= 0 && time < 1e15 &&
                        std::isfinite(timeStep) && timeStep > 0 && std::isfinite(offset) &&
                        std::isfinite(speed) && speed > 0 && plain >= 0 && plain < view.frames;
  if (!readable || std::fabs(speed - 1) < 1e-7) {
    cache.Invalidate();
    if (!readable) return;
    left = view.Read(view.left, plain);
    right = view.right ? view.Read(view.right, plain) : left;
    return;
  }

  const int length = int(std::clamp(kGrainSeconds * view.sampleRate, 16.0, 8192.0));
  const int64_t grain = int64_t(time / length);
  const bool runsOn = cache.valid && cache.view == view && cache.offset == offset &&
                      cache.speed == speed && cache.timeStep == timeStep &&
                      std::fabs(time - cache.expectedTime) <= std::max(0.01 * timeStep, 1e-4) &&
                      grain >= cache.grainIndex;
  if (!runsOn)
    cache = {.view = view,
             .grainLength = length,
             .offset = offset,
             .speed = speed,
             .timeStep = timeStep};
  if (!runsOn || grain != cache.grainIndex) BeginGrain(cache, grain);
  cache.expectedTime = time + timeStep;
  Crossfade(cache, time - double(grain) * length, left, right);
}

double SampleReader::FindGrainStart(const StretchCache& cache, double ideal, bool& onTransient) {
  const SampleReader& view = cache.view;
  const int reach = std::max(cache.grainLength / 2, 1);
  const int step = std::max(reach / 24, 1);
  const double low = std::max(ideal - reach, cache.offset);
  const double high = std::min(ideal + reach, view.frames - 1.0);
  onTransient = false;
  if (low > high) return ideal;
  const double onset = FindTransient(view, low, high);
  if (onset >= 0) {
    onTransient = true;
    return onset;
  }

  const GrainShape wanted(view, cache.oldStart + cache.grainLength, cache.grainLength);
  const auto score = [&](double start) {
    return Similarity(GrainShape(view, start, cache.grainLength), wanted) -
           std::fabs(start - ideal) * 0.002 / reach;
  };
  double best = std::clamp(ideal, low, high), bestScore = score(best);
  const auto search = [&](double first, double last, int stride) {
    for (double start = first; start <= last; start += stride) {
      const double found = score(start);
      if (found <= bestScore) continue;
      best = start;
      bestScore = found;
    }
  };
  search(low, high, step);
  search(std::max(best - step, low), std::min(best + step, high), 1);
  return best;
}

double SampleReader::FindTransient(const SampleReader& view, double from, double to) {
  constexpr int kBefore = 24, kAfter = 16;  // frames compared around an onset
  constexpr double kQuiet = 0.08;
  if (!view.left) return -1;
  const auto level = [&](const float* channel, int i) {
    return channel ? std::fabs(double(channel[view.reverse ? view.frames - 1 - i : i])) : 0;
  };
  const auto peakAt = [&](int i) { return std::max(level(view.left, i), level(view.right, i)); };
  // A low tone swells from zero in every cycle: an onset also stands out from the grain before it.
  const int grain = int(kGrainSeconds * view.sampleRate);
  const auto standsOut = [&](int i, double peak) {
    for (int j = i - 1; j >= std::max(i - grain, 0); --j)
      if (1.5 * peakAt(j) > peak) return false;
    return true;
  };
  double best = -1, bestStrength = 0.1;
  const int last = int(std::min(to, view.frames - 17.0));
  for (int i = int(std::max(from, 16.0)); i <= last; i += 4) {
    if (peakAt(i) < kQuiet) continue;
    double before = 0, after = 0, peak = 0;
    for (int j = std::max(i - kBefore, 0); j < i; ++j)
      before += level(view.left, j) + level(view.right, j);
    before /= view.right ? 2 * kBefore : kBefore;
    for (int j = i; j < i + kAfter; ++j) {
      after += peakAt(j) / kAfter;
      peak = std::max(peak, peakAt(j));
    }
    if (peak > kQuiet && after > 2 * before + 0.02 && peak - before > bestStrength &&
        standsOut(i, peak)) {
      best = i;
      bestStrength = peak - before;
    }
  }
  return best;
}

}  // namespace zarvine
