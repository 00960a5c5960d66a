// Sound that comes into an audio block: of the host, the microphone and the arrangement's
// sidechain.
#include <algorithm>

#include "dsp/FrameMath.h"
#include "engine/ZarvineDSP.h"
#include "plugin/AudioBlock.h"
#include "plugin/Capture.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/SongPlayer.h"

namespace zarvine {

void Zarvine::ReadInput() {
  const size_t frames = size_t(block.frames);
  const double* left = block.inputCount > 0 ? block.inputs[0] : nullptr;
  const double* right = block.inputCount > 1 ? block.inputs[1] : nullptr;
  if (capture.micEnabled) {
    capture.mic.PopStereo(block.micLeft.data(), block.micRight.data(), block.frames);
  } else if (!left || !right) {
    std::fill_n(block.micLeft.begin(), frames, 0.0f);
    std::fill_n(block.micRight.begin(), frames, 0.0f);
  }
  if (left) {
    std::copy_n(left, frames, block.input.left.begin());
  } else {
    std::copy_n(block.micLeft.begin(), frames, block.input.left.begin());
  }
  if (right || left) {
    std::copy_n(right ? right : left, frames, block.input.right.begin());
  } else {
    std::copy_n(block.micRight.begin(), frames, block.input.right.begin());
  }
  double peak = std::max(CleanInput(block.input.left.data(), block.frames),
                         CleanInput(block.input.right.data(), block.frames));
  block.listened = &block.input;

  // Mostly nothing is routed to the host's "Sidechain".
  const auto sidechain = [&](int side) -> const double* {
    if (block.inputCount < 4) return nullptr;
    const double* const from = block.inputs[2 + side] ? block.inputs[2 + side] : block.inputs[2];
    return from && PeakOf(from, block.frames, 0) != 0 ? from : nullptr;
  };
  const double* const added[] = {sidechain(0), sidechain(1)};
  if (added[0] || added[1]) {
    peak = 0;
    const double* const input[] = {block.input.left.data(), block.input.right.data()};
    double* const both[] = {block.withSidechain.left.data(), block.withSidechain.right.data()};
    for (int side = 0; side < 2; ++side) {
      std::copy_n(input[side], frames, both[side]);
      if (added[side]) Add(both[side], added[side], block.frames);
      peak = std::max(peak, CleanInput(both[side], block.frames));
    }
    block.listened = &block.withSidechain;
  }
  capture.levels[kTrackMeter] = capture.micEnabled ? float(peak) : 0.0f;
}

void Zarvine::RenderInputSide() {
  block.inputSide.Clear(block.frames);
  if (!block.rendering) {
    const StereoBuffer& heard = capture.micEnabled ? *block.listened : block.inputSide;
    song.RecordInput(heard.left.data(), heard.right.data());
  }
  song.RenderAudio(block.inputSide.left.data(), block.inputSide.right.data(), true);
}

void Zarvine::FeedSidechains() {
  const bool clips = transport.playing && !project.audioTracks[0].clips.empty();
  for (size_t o = 0; o < kOscillators; ++o) {
    ZarvineDSP& engine = engines[o];
    const bool listens = capture.micEnabled && (engine.params.IsOn(kSlotVocoder) ||
                                                engine.params.IsOn(kSlotSidechainFm) ||
                                                engine.params.IsOn(kSlotSidechainAm));
    if (!listens && !clips) {
      engine.SetSidechainInput(nullptr, nullptr);
      continue;
    }
    StereoBuffer& sidechain = ensemble.oscillators[o].sidechain;
    for (size_t i = 0; i < size_t(block.frames); ++i) {
      sidechain.left[i] = block.inputSide.left[i] + (listens ? block.listened->left[i] : 0);
      sidechain.right[i] = block.inputSide.right[i] + (listens ? block.listened->right[i] : 0);
    }
    engine.SetSidechainInput(sidechain.left.data(), sidechain.right.data());
  }
}

}  // namespace zarvine
