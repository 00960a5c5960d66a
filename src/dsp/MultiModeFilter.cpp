#include "dsp/MultiModeFilter.h"

#include <algorithm>
#include <cmath>

#include "dsp/FilterKernels.h"

namespace zarvine {

using namespace filter;

void MultiModeFilter::StartResponse(int type, int style) {
  const bool ladderHighPass = style == kFilterLadder && type == kFilterHighPass;
  if (ladderHighPass && !hpReady) {
    for (double* states : {hp, ladder, ladderIn}) std::fill_n(states, 4, 0.0);
    std::fill_n(next.hp, 4, 0.0);
    ladderFb = 0;
  }
  hpReady = ladderHighPass;
  if (style == kFilterNinetyDegrees && type != kFilterOff && type != ellipType) {
    for (FilterStates* states : {static_cast<FilterStates*>(this), &next}) {
      std::fill_n(&states->ellip[0][0], 10, 0.0);
      states->peak1 = states->peak2 = 0;
    }
    ellipType = type;
  }
}

namespace {

double Warped(MultiModeFilter& f, double cutoffHz, double rate) {
  if (!(std::fabs(cutoffHz - f.cachedCutoff) < 1e-6) || rate != f.cachedRate) {
    f.cachedCutoff = cutoffHz;
    f.cachedRate = rate;
    f.cachedTan = Prewarp(cutoffHz / rate);
  }
  return f.cachedTan;
}

const LadderCoefficients<double>& Ladder(MultiModeFilter& f, double cutoffHz, double resonance,
                                         double sampleRate, int oversampling) {
  if (cutoffHz != f.ladderCutoff || resonance != f.ladderResonance || sampleRate != f.ladderRate ||
      oversampling != f.ladderOversampling) {
    f.ladderCutoff = cutoffHz;
    f.ladderResonance = resonance;
    f.ladderRate = sampleRate;
    f.ladderOversampling = oversampling;
    SetLadder(f.ladderCoefficients, cutoffHz, resonance, sampleRate, oversampling);
  }
  return f.ladderCoefficients;
}

// Runs one frame of one or two channels; the first filter keeps the coefficients for both.
template <int channels>
void RunTurn(MultiModeFilter* const (&filters)[channels], double (&samples)[channels], int type,
             int style, double cutoffHz, double resonance, double sampleRate, int oversampling) {
  MultiModeFilter& first = *filters[0];
  oversampling = OversamplingAt(sampleRate, oversampling);
  if (style == kFilterLadder) {
    const auto& ladder = Ladder(first, cutoffHz, resonance, sampleRate, oversampling);
    if (type == kFilterHighPass) {
      LadderHighPass<double> c;
      SetLadderHighPass(c, ladder, Warped(first, cutoffHz, sampleRate));
      for (int i = 0; i < channels; ++i)
        samples[i] = StepLadderHighPass(*filters[i], c, 0.4 * samples[i]);
      return;
    }
    for (int step = 0; step < oversampling; ++step)
      for (int i = 0; i < channels; ++i) StepLadder(*filters[i], ladder, 0.4 * samples[i]);
    for (int i = 0; i < channels; ++i) samples[i] = ReadLadder(*filters[i], ladder, type);
  } else if (style == kFilterNinetyDegrees) {
    cutoffHz = std::max(std::min(cutoffHz, 0.49 * sampleRate), 1.0);
    EllipticCoefficients<double> c;
    SetElliptic(c, resonance, Warped(first, cutoffHz, sampleRate), type);
    for (int i = 0; i < channels; ++i)
      samples[i] = StepElliptic(*filters[i], c, ClipInput(0.5 * samples[i]), type);
  } else {
    const int steps = StateVariableSteps(oversampling);
    StateVariableCoefficients<double> c;
    SetStateVariable(c, cutoffHz, resonance, Warped(first, cutoffHz, steps * sampleRate),
                     sampleRate);
    for (int i = 0; i < channels; ++i) {
      const double x = ClipInput(0.5 * samples[i]);
      for (int step = 0; step < steps; ++step)
        samples[i] = StepStateVariable(*filters[i], c, x, type);
    }
  }
}

template <int channels>
void Run(MultiModeFilter* const (&filters)[channels], double (&samples)[channels], int type,
         int style, double cutoffHz, double resonance, double sampleRate, int oversampling) {
  for (MultiModeFilter* f : filters) f->StartResponse(type, style);
  if (type == kFilterOff) return;
  const int turns = TakesTurns(type, style) ? FilterTurns(sampleRate) : 1;
  RunTurn(filters, samples, type, style, cutoffHz, resonance, sampleRate / turns, oversampling);
  if (turns == 1) return;
  for (MultiModeFilter* f : filters) f->TakeTurns();
}

}  // namespace

double MultiModeFilter::Process(double x, int type, int style, double cutoffHz, double resonance,
                                double sampleRate, int oversampling) {
  double samples[] = {x};
  Run<1>({this}, samples, type, style, cutoffHz, resonance, sampleRate, oversampling);
  return samples[0];
}

void MultiModeFilter::ProcessStereo(MultiModeFilter& left, MultiModeFilter& right, double xLeft,
                                    double xRight, double& yLeft, double& yRight, int type,
                                    int style, double cutoffHz, double resonance, double sampleRate,
                                    bool* monoLink, int oversampling) {
  const bool ladder = style == kFilterLadder && type != kFilterOff && type != kFilterHighPass;
  if (ladder && monoLink && *monoLink) {
    if (xLeft == xRight) {
      yLeft = yRight =
          left.Process(xLeft, type, style, cutoffHz, resonance, sampleRate, oversampling);
      right.hpReady = false;
      std::copy_n(left.ladder, 4, right.ladder);
      std::copy_n(left.ladderIn, 4, right.ladderIn);
      right.ladderFb = left.ladderFb;
      return;
    }
    *monoLink = false;
  }
  double samples[] = {xLeft, xRight};
  Run<2>({&left, &right}, samples, type, style, cutoffHz, resonance, sampleRate, oversampling);
  yLeft = samples[0];
  yRight = samples[1];
}

}  // namespace zarvine
