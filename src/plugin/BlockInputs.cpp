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

namespace {

double Clean(StereoBuffer& sound, int frames) {  // returns its peak
  return std::max(CleanInput(sound.left.data(), frames), CleanInput(sound.right.data(), frames));
}

// Joins the host's "Sidechain" to the input. False: nothing is routed there, as mostly.
bool AddSidechain(AudioBlock& block) {
  if (block.inputCount < 4) return false;
  const auto ifHeard = [&](const double* side) {
    return side && PeakOf(side, block.frames, 0) != 0 ? side : nullptr;
  };
  const double* const left = ifHeard(block.inputs[2]);
  const double* const right = ifHeard(block.inputs[3] ? block.inputs[3] : block.inputs[2]);
  if (!left && !right) return false;
  const auto add = [&](const std::vector<double>& input, const double* more,
                       std::vector<double>& sum) {
    std::copy_n(input.begin(), block.frames, sum.begin());
    if (more) Add(sum.data(), more, block.frames);
  };
  add(block.input.left, left, block.withSidechain.left);
  add(block.input.right, right, block.withSidechain.right);
  return true;
}

}  // namespace

void Zarvine::ReadInput() {
  const size_t frames = size_t(block.frames);
  const double* const left = block.inputCount > 0 ? block.inputs[0] : nullptr;
  const double* const right = block.inputCount > 1 ? block.inputs[1] : nullptr;
  if (capture.micEnabled) {
    capture.mic.PopStereo(block.micLeft.data(), block.micRight.data(), block.frames);
  } else if (!left || !right) {
    std::fill_n(block.micLeft.begin(), frames, 0.0f);
    std::fill_n(block.micRight.begin(), frames, 0.0f);
  }
  const auto copy = [&](const double* host, const std::vector<float>& mic,
                        std::vector<double>& to) {
    host ? std::copy_n(host, frames, to.begin()) : std::copy_n(mic.begin(), frames, to.begin());
  };
  copy(left, block.micLeft, block.input.left);
  copy(right ? right : left, block.micRight, block.input.right);
  double peak = Clean(block.input, block.frames);
  const bool hasSidechain = AddSidechain(block);
  if (hasSidechain) peak = Clean(block.withSidechain, block.frames);
  block.listened = hasSidechain ? &block.withSidechain : &block.input;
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
  const bool clips = transport.playing && !song.Played().audioTracks[0].clips.empty();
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
