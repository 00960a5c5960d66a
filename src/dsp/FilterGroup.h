#pragma once

#include "dsp/MultiModeFilter.h"

namespace zarvine {

constexpr int kFilterGroupVoices = 8;

// One value for each voice of a group, for one frame.
using FilterGroupFrame = double[kFilterGroupVoices];

// Filters up to eight voices in step over a span of frames, several times faster than one after
// another. Type, style, rate and oversampling are shared; cutoff and resonance belong to each
// voice and frame, prepared by MultiModeFilter::PrepareStyle. The states stay in the voices' own
// filters, so a voice may change between this and MultiModeFilter::ProcessStereo at any frame and
// sounds the same. Fill in the fields and call Process; the voices' columns 0..voices-1 count,
// the others may hold anything and end up as 0.
struct FilterGroup {
  int voices = 0;
  int type = kFilterOff;
  int style = kFilterLadder;
  int oversampling = 1;
  double sampleRate = 48000;
  bool steady = false;  // the first cutoffs and resonances hold for all frames
  MultiModeFilter* left[kFilterGroupVoices] = {};
  MultiModeFilter* right[kFilterGroupVoices] = {};

  // Filters left and right in place. With right = nullptr every voice is mono: left serves both
  // channels, and the right filters take over the left ones' states, as if they had run too.
  void Process(FilterGroupFrame* leftSamples, FilterGroupFrame* rightSamples,
               const FilterGroupFrame* cutoffHz, const FilterGroupFrame* resonance, int frames);

 private:
  void ProcessInTurns(FilterGroupFrame* leftSamples, FilterGroupFrame* rightSamples,
                      const FilterGroupFrame* cutoffHz, const FilterGroupFrame* resonance,
                      int frames);
  void Run(FilterGroupFrame* leftSamples, FilterGroupFrame* rightSamples,
           const FilterGroupFrame* cutoffHz, const FilterGroupFrame* resonance, int frames,
           double rate);
};

// From the frames of single voices to those of the group, and back; a null row is left out.
void SideBySide(const double* const* rows, int voices, int frames, FilterGroupFrame* out);
void Apart(const FilterGroupFrame* in, int voices, int frames, double* const* rows);

}  // namespace zarvine
