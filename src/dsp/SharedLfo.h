#pragma once

#include <span>

#include "dsp/LfoGenerator.h"

namespace zarvine {

// What an engine's LFO needs for one block, besides its own parameters and modulation offsets.
struct SharedLfoBlock {
  int frames = 0;
  int first = 0;  // those before it are rendered already
  double sampleRate = 44100;
  double tempo = 120;
  double beatPosition = 0;  // of the first frame
  double swing = 0;
  const double* customTable = nullptr;  // CustomShape::AudioTable of this LFO

  // Other LFOs that move its start phase sample by sample.
  struct PhaseSource {
    const double* lane;
    double depth;  // cycles
  };
  PhaseSource phaseSources[3] = {};
  int phaseSourceCount = 0;
};

// Renders one block of an engine's LFO into `output` (frames values). `noteOns` are the frames at
// which notes start, in order; they may lie beyond the block.
void RenderSharedLfo(LfoGenerator& lfo, const SharedLfoBlock& block, std::span<const int> noteOns,
                     double* output);

}  // namespace zarvine
