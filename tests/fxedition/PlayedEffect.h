#pragma once

#include <cmath>

#include "fxedition/plugin/ZarvineFX.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace fxedition {

// The effects edition in a host, for a user who starts it for the first time.
struct PlayedEffect {
  explicit PlayedEffect(int blockSize = 256, double rate = 48000)
      : host(iplug::Deliverable::Vst3, rate, blockSize) {}

  void Set(int param, double value) { host.Automate(param, fx.GetParam(param)->Normalize(value)); }
  void SetSlot(int block, int slot, double value) { Set(FxParamLayout::Block(block, slot), value); }

  UserFolder user;
  TestHost host;
  ZarvineFX& fx = host.Make<ZarvineFX>();
};

inline Sound Tone(double hz, int frames, double level = 0.5) {
  Sound sound{48000, {std::vector<double>(size_t(frames)), {}}};
  for (int i = 0; i < frames; ++i) {
    sound.channels[0][size_t(i)] = level * std::sin(2 * M_PI * hz * i / sound.rate);
  }
  sound.channels[1] = sound.channels[0];
  return sound;
}

}  // namespace fxedition
