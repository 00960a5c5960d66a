/*
 * Renders an LFO in whole runs between note starts, or frame by frame when it follows the song or
 * other LFOs shift its start phase. Notes retrigger it only while it runs freely.
 */
#include "dsp/SharedLfo.h"

#include <algorithm>

#include "dsp/SyncDivisionTable.h"

namespace zarvine {

void RenderSharedLfo(LfoGenerator& lfo, const SharedLfoBlock& block, std::span<const int> noteOns,
                     double* output) {
  lfo.swing = block.swing;
  lfo.UpdateRate(block.tempo);
  const bool followsSong = lfo.FollowsSong();
  if (!followsSong) lfo.syncInitialised = false;

  auto next = noteOns.begin();
  const double beatsPerFrame = UsableTempo(block.tempo) / 60 / block.sampleRate;
  const double startPhaseMod = lfo.startPhaseMod;
  const bool frameByFrame = followsSong || block.phaseSourceCount > 0;
  for (int t = block.first, end; t < block.frames; t = end) {
    while (next != noteOns.end() && *next < t) ++next;
    if (!followsSong && next != noteOns.end() && *next == t) lfo.Retrigger(true, 0, 0, 0);
    if (!frameByFrame) {
      // Skips all notes at t, so that end lies beyond t and the loop moves on: notes at 0, 0 and
      // 64 give a first run of 64 frames.
      next = std::upper_bound(next, noteOns.end(), t);
      end = next == noteOns.end() ? block.frames : std::min(*next, block.frames);
      lfo.Render(block.sampleRate, block.customTable, output + t, end - t);
      continue;
    }
    end = t + 1;
    for (int k = 0; k < block.phaseSourceCount; ++k) {
      const SharedLfoBlock::PhaseSource& source = block.phaseSources[k];
      // Each frame starts again from the saved value, or the offsets would add up over the block.
      if (k == 0) lfo.startPhaseMod = startPhaseMod;
      lfo.startPhaseMod += source.depth * source.lane[t];
    }
    if (followsSong) lfo.SyncToTransport(block.beatPosition + t * beatsPerFrame, block.tempo);
    output[t] = lfo.Tick(block.sampleRate, block.customTable, !followsSong);
  }
  lfo.startPhaseMod = startPhaseMod;
}

}  // namespace zarvine
