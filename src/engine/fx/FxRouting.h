#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "engine/fx/FxNodePedals.h"
#include "engine/fx/FxStagePlan.h"
#include "engine/fx/FxTail.h"

namespace zarvine {

// What the pedals need to know of the instrument, once a block.
struct FxTransport {
  double tempo = 120;  // BPM
  double swing = 0;    // 0..1
  bool playing = false;
};

struct FxOscillator {
  // What it played in this block. Null while nothing of it may enter the pedals: it is silent, or
  // another one's Solo is on.
  const double* left = nullptr;
  const double* right = nullptr;
  bool modulator = false;  // heard only through the oscillators that it modulates
  bool active = false;
  const double* heard = nullptr;  // how much of it reaches the master, by frame; null: all
  double level = 0;               // 1 while it sounds, fading to 0 at the end of its tail
  const FxTail* tail = nullptr;   // moves the level within the block

  bool IsHeard() const { return !modulator && (active || level > 0); }
};
using FxOscillators = std::array<FxOscillator, kOscillators>;

// All that the oscillators' way through the pedals depends on.
struct FxRoutingState {
  FxStagePlan plan;
  std::array<std::array<float, kOscillators>, kFxNodes> sends{};
  std::array<uint8_t, kFxNodes> entered{};  // bit o: by oscillator o
  std::array<bool, kFxNodes> sum{};         // the shared pedal plays
  bool bypassed = false;
  bool breaksOff = false;  // pedals come or go under what sounds, at this frame
  bool cut = false;        // something has changed at once, at this frame
  FxTransport transport;
  int64_t block = 0;  // counts up
  FxOscillators oscillators;
  int outputChannels = 0;
};

// Takes all oscillators that are heard directly through the arrangement and adds them to the
// master output (channels 0 and 1) and to a bus each (4 + 2 o and 5 + 2 o). Each stage gets the sum
// of the last one that the oscillator went through, times its send. Channels may be null.
void RunPedals(const FxRoutingState& state, FxPedals& pedals, double** outputs, int length,
               int offset);

// One oscillator alone through its own pedals, whatever the Sum switches say. Silence when it
// enters none.
void RunOwnPedals(const FxRoutingState& state, FxPedals& pedals, int oscillator,
                  const double* inLeft, const double* inRight, double* outLeft, double* outRight,
                  int frames);

// Modulated pedals move in steps, which must not depend on the blocks' size: calls process (offset,
// length) for each part of a block up to the next step. `clock`: of its first frame.
constexpr int kFxStepFrames = 32;
template <typename F>
void ForEachFxSubBlock(int frames, F&& process, uint64_t clock = 0) {
  for (int offset = 0, length; offset < frames; offset += length) {
    length = kFxStepFrames - int((clock + uint64_t(offset)) % kFxStepFrames);
    length = std::min(length, frames - offset);
    process(offset, length);
  }
}

}  // namespace zarvine
