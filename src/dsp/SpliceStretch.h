#pragma once

#include <algorithm>
#include <cmath>

namespace zarvine {

// Two places to read and how far the second one has faded in.
struct SplicePositions {
  double oldPos;
  double newPos;
  double weight;  // 0..1
};

// Plays a sample at one pitch while its position moves at another speed: it reads on at the pitch
// and splices over to the wanted position every 20 ms, where the waveforms agree. A voice keeps
// one per read head and calls, for every frame, with its own way to read the sample
// (double position -> double value):
//   const SplicePositions at = stretch.Step(ideal, pitchStep, timeStep, sampleRate, read);
//   y = SpliceStretch::Read(at, read, shift);
struct SpliceStretch {
  double stagger = 0;  // part of a grain, so that heads which start together search in turn
  bool active = false;
  double progress = 0;   // source frames read since the grain began
  double oldBase = 0;    // start of the previous grain
  double newBase = 0;    // start of the current grain
  double lastIdeal = 0;  // where the next call is expected
  double lastPitchStep = 0;

  // ideal: wanted source position; pitchStep: source frames per output frame at the wanted pitch,
  // negative backwards; timeStep: advance of `ideal` per call; sampleRate: of the source.
  template <class Reader>
  SplicePositions Step(double ideal, double pitchStep, double timeStep, double sampleRate,
                       const Reader& read);

  template <class Reader>
  static double Read(const SplicePositions& at, const Reader& read, double shift = 0) {
    const double from = read(at.oldPos + shift);
    return from + (read(at.newPos + shift) - from) * at.weight;
  }

 private:
  template <class Reader>
  double FindGrainStart(double target, double continuation, double length, double direction,
                        const Reader& read) const;
};

template <class Reader>
SplicePositions SpliceStretch::Step(double ideal, double pitchStep, double timeStep,
                                    double sampleRate, const Reader& read) {
  const double length = std::clamp(0.02 * sampleRate, 16.0, 8192.0);
  const double direction = pitchStep < 0 ? -1 : 1;
  const bool runsOn = active && pitchStep == lastPitchStep &&
                      std::fabs(ideal - lastIdeal) <= std::max(4 * std::fabs(timeStep), 8.0);
  if (!runsOn) {
    active = true;
    progress = stagger * length;
    lastPitchStep = pitchStep;
    newBase = ideal - progress * direction;
    oldBase = newBase - length * direction;
  } else if (progress >= length) {
    progress -= length;
    oldBase = newBase;
    newBase = FindGrainStart(ideal - progress * direction, oldBase + length * direction, length,
                             direction, read);
  }
  const double x = std::clamp(progress / length, 0.0, 1.0);
  const SplicePositions at = {oldBase + (progress + length) * direction,
                              newBase + progress * direction, x * x * (3 - 2 * x)};
  lastIdeal = ideal + timeStep;
  progress += std::fabs(pitchStep);
  return at;
}

// The place around `target` whose waveform is most like the one at `continuation`.
template <class Reader>
double SpliceStretch::FindGrainStart(double target, double continuation, double length,
                                     double direction, const Reader& read) const {
  constexpr int kPoints = 32;
  const double stride = direction * length / kPoints;
  double wanted[kPoints], wantedEnergy = 0;
  for (int i = 0; i < kPoints; ++i) {
    wanted[i] = read(continuation + (i + 0.5) * stride);
    wantedEnergy += wanted[i] * wanted[i];
  }
  const double reach = length / 2;
  const auto score = [&](double start) {
    double sum = 0, energy = 0;
    for (int i = 0; i < kPoints; ++i) {
      const double value = read(start + (i + 0.5) * stride);
      sum += value * wanted[i];
      energy += value * value;
    }
    const bool silent = wantedEnergy <= 1e-12 || energy <= 1e-12;
    return (silent ? 0 : sum / std::sqrt(wantedEnergy * energy)) -
           std::fabs(start - target) * 0.002 / reach;
  };
  double best = target, bestScore = score(target);
  const auto search = [&](double centre, double distance, double step) {
    for (double offset = -distance; offset <= distance; offset += step) {
      const double found = score(centre + offset);
      if (found <= bestScore) continue;
      best = centre + offset;
      bestScore = found;
    }
  };
  const double coarse = std::max(std::floor(reach / 16), 1.0);
  search(target, reach, coarse);
  search(best, coarse, 1);
  return best;
}

}  // namespace zarvine
