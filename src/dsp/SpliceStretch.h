#pragma once

#include <algorithm>
#include <cmath>

#include "dsp/SoundReads.h"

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
// A reader may have a method Line(position), a quicker way to compare by, and Plain(from, to): the
// sound itself when nothing is special about all places between, else null.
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

  // The frames from here on that need no new grain, all at once: adds them to `out`, each with its
  // gain, and returns how many there were. `ideal` are their wanted positions.
  template <class Reader>
  int Glide(const double* ideal, const double* gains, int frames, double pitchStep,
            double sampleRate, const Reader& read, double* out);

  template <class Reader>
  static double Read(const SplicePositions& at, const Reader& read, double shift = 0) {
    const double from = read(at.oldPos + shift);
    return from + (read(at.newPos + shift) - from) * at.weight;
  }

 private:
  static double GrainLength(double sampleRate) {
    return std::clamp(0.02 * sampleRate, 16.0, 8192.0);
  }

  template <class Reader>
  double FindGrainStart(double target, double continuation, double length, double direction,
                        const Reader& read) const;
};

template <class Reader>
SplicePositions SpliceStretch::Step(double ideal, double pitchStep, double timeStep,
                                    double sampleRate, const Reader& read) {
  const double length = GrainLength(sampleRate);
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

template <class Reader>
int SpliceStretch::Glide(const double* ideal, const double* gains, int frames, double pitchStep,
                         double sampleRate, const Reader& read, double* out) {
  if (frames == 0 || !active || pitchStep != lastPitchStep || std::fabs(ideal[0] - lastIdeal) > 8)
    return 0;
  constexpr int kMost = 128;
  const double length = GrainLength(sampleRate), direction = pitchStep < 0 ? -1 : 1;
  double oldPlaces[kMost], newPlaces[kMost], oldGains[kMost], newGains[kMost];
  double way = progress;
  int count = 0;
  for (; count < std::min(frames, kMost) && way < length; ++count, way += std::fabs(pitchStep)) {
    const double x = way / length, weight = x * x * (3 - 2 * x);
    oldPlaces[count] = oldBase + (way + length) * direction;
    newPlaces[count] = newBase + way * direction;
    newGains[count] = gains[count] * weight;
    oldGains[count] = gains[count] - newGains[count];
  }
  if (count == 0) return 0;
  const auto plain = [&](const double* places) {
    const auto [from, to] = std::minmax(places[0], places[count - 1]);
    return read.Plain(from, to);
  };
  const float* const sound = plain(oldPlaces);
  if (!sound || !plain(newPlaces)) return 0;
  AddReads(sound, oldPlaces, oldGains, out, count);
  AddReads(sound, newPlaces, newGains, out, count);
  progress = way;
  lastIdeal = ideal[count - 1] + (count > 1 ? ideal[count - 1] - ideal[count - 2] : 0);
  return count;
}

// The place around `target` whose waveform is most like the one at `continuation`.
template <class Reader>
double SpliceStretch::FindGrainStart(double target, double continuation, double length,
                                     double direction, const Reader& read) const {
  constexpr int kPoints = kMatchPoints;
  const double stride = direction * length / kPoints;
  const auto line = [&](double x) -> double {
    if constexpr (requires { read.Line(x); })
      return read.Line(x);
    else
      return read(x);
  };
  double offsets[kPoints], wanted[kPoints], wantedEnergy = 0;
  for (int i = 0; i < kPoints; ++i) {
    offsets[i] = (i + 0.5) * stride;
    wanted[i] = line(continuation + offsets[i]);
    wantedEnergy += wanted[i] * wanted[i];
  }
  const double reach = length / 2;
  const float* sound = nullptr;
  if constexpr (requires { read.Plain(0.0, 0.0); })
    sound = read.Plain(target - 2 * length, target + 2 * length);
  const auto compare = [&](double start) -> WaveMatch {
    if (sound) return MatchWave(sound, start, offsets, wanted);
    WaveMatch match{};
    for (int i = 0; i < kPoints; ++i) {
      const double value = line(start + offsets[i]);
      match.product += value * wanted[i];
      match.energy += value * value;
    }
    return match;
  };
  const auto score = [&](double start) {
    const auto [sum, energy] = compare(start);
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
