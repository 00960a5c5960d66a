// From the oscillators' outputs to the master output: pedals, volume and what plays on top.
#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/AudioBlock.h"
#include "plugin/ModulatedGlobals.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

constexpr double kMostOutput = 8;  // of any sample

// How fast the master volume and Solo follow their controls: a part of the way each frame.
constexpr double kGainFollow = 0.01, kGainSettled = 1e-6;

void LimitChannel(double* samples, int frames) {
  RemoveNonFinite(samples, frames);
  for (int i = 0; i < frames; ++i) {
    samples[i] = std::min(std::max(samples[i], -kMostOutput), kMostOutput);
  }
}

}  // namespace

void Zarvine::MixOscillators() {
  for (int o = 0; o < kOscillators; ++o) {
    PlayedOscillator& played = block.oscillators[size_t(o)];
    FxOscillator& toPedals = block.pedalInputs[size_t(o)];
    toPedals = {};
    const bool quiet = !played.active && played.tail.IsOver();
    const double* const heard = FollowSolo(played, quiet);
    double* const left = played.output.left.data();
    double* const right = played.output.right.data();
    if (played.routedSource) {
      toPedals.modulator = true;
      // Its own sound fades: from now on it is only heard in others.
      if (quiet || !heard || heard[0] < kGainSettled) continue;
      for (int c = 0; c < 2; ++c) {
        double* const sound = c ? right : left;
        Scale(sound, heard, block.frames);
        if (block.master[c]) Add(block.master[c], sound, block.frames);
      }
      continue;
    }
    if (played.routing.on) {
      ShowWaveform(o, left, right);
      MeterOscillator(o);
    } else {
      RestOscillator(o);
      if (!quiet) played.output.Clear(block.frames);  // only its pedals still ring
    }

    if (pedals.IsOscillatorRoutedToFx(o)) {
      if (!quiet) FollowTail(o);
      const bool plays =
          played.routing.on && !quiet && (!heard || PeakOf(heard, block.frames, 0) > 0);
      if (plays && heard) {
        Scale(left, heard, block.frames);
        Scale(right, heard, block.frames);
      }
      toPedals = {plays ? left : nullptr, plays ? right : nullptr, false, played.active, heard,
                  played.tail.Gain()};
      continue;
    }
    played.tail.Clear();
    if (!played.routing.on) continue;
    for (int c = 0; c < 2; ++c) {
      double* const sound = c ? right : left;
      const int channel = 4 + 2 * o + c;
      double* bus = channel < block.outputCount ? block.outputs[channel] : nullptr;
      if (bus) std::copy_n(sound, block.frames, bus);
      if (heard) Scale(sound, heard, block.frames);
      if (block.master[c]) Add(block.master[c], sound, block.frames);
    }
  }
}

// How much of an oscillator reaches the master, by frame; null: all of it. Solo fades the others,
// and so does what is only heard through others: switching must not click.
const double* Zarvine::FollowSolo(PlayedOscillator& played, bool quiet) {
  const double target = !played.routedSource && (!block.anySolo || played.routing.solo);
  if (quiet) played.heard.Reset();
  double* const lane = played.heardLane.data();
  played.heard.Follow(target, kGainFollow, kGainSettled, lane, block.frames);
  return lane[0] == 1 && target == 1 ? nullptr : lane;
}

// Keeps an oscillator alive while its pedals ring.
void Zarvine::FollowTail(int o) {
  PlayedOscillator& played = block.oscillators[size_t(o)];
  const ZarvineDSP& engine = engines[size_t(o)];
  const double* left = played.output.left.data();
  const double* right = played.output.right.data();
  double energy = 0, peak = 0;
  for (int i = 0; i < block.frames; i += 4) {
    const double level = std::abs(left[i]) + std::abs(right[i]);
    energy += level;
    peak = std::max(peak, level);
  }
  const bool plays = played.routing.on &&
                     (engine.AreVoicesActive() || (engine.arp.on && !engine.arpeggiator.IsIdle()));
  played.tail.Follow(peak, energy < 1e-7 && !plays, block.frames, engine.sampleRate,
                     pedals.EstimateFxTail(o, block.tempo));
}

void Zarvine::RunPedals() {
  const bool any = std::any_of(
      block.pedalInputs.begin(), block.pedalInputs.end(), [](const FxOscillator& oscillator) {
        return !oscillator.modulator && (oscillator.active || oscillator.level >= kTailEnd);
      });
  if (pedals.IsBypassed() || !any) return;
  pedals.SnapshotFxRouting(block.pedalInputs, block.outputCount);
  ForEachFxSubBlock(block.frames, [&](int offset, int length) {
    if (offset == 0 || globals.perFrame) UpdateModulatedFx(-1, offset);
    pedals.ProcessFxRouting(block.outputs, length, offset);
  });
}

ZARVINE_BOTH void Zarvine::ApplyMasterStage() {
  block.volume.Follow(ParamValue(kParamMasterVolume), kGainFollow, kGainSettled,
                      block.volumeLane.data(), block.frames);
  for (int c = 0; c < 2; ++c) {
    double* output = block.master[c];
    DcBlocker& blocker = block.dcBlockers[c];
    if (!output) continue;
    RemoveNonFinite(output, block.frames);
    Scale(output, block.volumeLane.data(), block.frames);
    if (settings.enableDCBlocker) {
      blocker.Process(output, block.frames);
    } else {
      blocker.Clear();
    }
  }
}

void Zarvine::FadeOverCuts() {
  constexpr double kSeconds = 0.005;
  if (pedals.TakeCut()) block.cut.Begin(int(kSeconds * engines[0].sampleRate));
  block.cut.Process(block.master[0], block.master[1], block.frames);
}

// What leaves the instrument is a number that a device can play.
ZARVINE_BOTH void Zarvine::LimitOutputs() {
  const auto limit = [&](int channel) {
    double* output = channel < block.outputCount ? block.outputs[channel] : nullptr;
    if (output) LimitChannel(output, block.frames);
  };
  limit(0);
  limit(1);
  for (int o = 0; o < kOscillators; ++o) {
    const PlayedOscillator& played = block.oscillators[size_t(o)];
    if (!played.active && played.tail.IsOver()) continue;  // its bus is silent
    limit(4 + 2 * o);
    limit(5 + 2 * o);
  }
}

}  // namespace zarvine
