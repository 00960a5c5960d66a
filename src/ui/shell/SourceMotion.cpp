#include "ui/shell/SourceMotion.h"

#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// True when the value moved further than `least` from what was shown.
bool Follow(double& shown, double value, double least) {
  if (std::abs(value - shown) <= least) return false;
  shown = value;
  return true;
}

constexpr double kLeastOutput = 2e-4, kLeastMacro = 1e-5, kLeastPhase = 1e-6;

}  // namespace

void SourceMotion::Update(const Zarvine& plugin) {
  shared = 0;
  for (size_t o = 0; o < kOscillators; ++o) {
    const ZarvineDSP& engine = plugin.engines[o];
    own[o] = 0;
    for (int l = 0; l < kLfos; ++l) {
      const LfoDisplay& lfo = engine.lfoDisplay[l];
      LfoState& shown = mLfos[o][size_t(l)];
      const double phase = lfo.valid ? double(lfo.phase) : 0;
      const bool moved = Follow(shown.output, lfo.valid ? double(lfo.output) : 0, kLeastOutput);
      const bool stepped = std::exchange(shown.counter, int(lfo.randomCounter)) != shown.counter;
      if (moved) own[o] |= kLinkLfo << l;
      lfoDrawings[o][size_t(l)] = Follow(shown.phase, phase, kLeastPhase) || moved || stepped;
    }
    for (int i = 0; i < 4; ++i) {
      if (!Follow(mArps[o][size_t(i)], engine.arp.outputs[i], kLeastOutput)) continue;
      own[o] |= i == 3 ? uint32_t(kLinkArpStep) : kLinkArp << i;
    }
  }
  for (int macro = 0; macro < kMacros; ++macro) {
    const double value = plugin.GetModulatedMacroValue(macro);
    if (Follow(mMacros[size_t(macro)], value, kLeastMacro)) shared |= kLinkMacro << macro;
  }
  const Modulation& player = plugin.engines[0].modulation;
  const auto follow = [this](int row, double value) {
    if (Follow(mPlayer[size_t(row)], value, kLeastOutput)) shared |= LinkBitOf(SharedSourceId(row));
  };
  int row = kSharedPitchBend;
  for (const double value : player.PlayerValues()) follow(row++, value);
  for (int o = 0; o < kOscillators; ++o) follow(kSharedOsc + o, player.osc[o]);
}

bool SourceMotion::Moves(uint32_t links, int oscillator) const {
  if (links & shared) return true;
  if (IsOscillator(oscillator)) return links & own[size_t(oscillator)];
  return std::any_of(own.begin(), own.end(), [links](uint32_t moved) { return links & moved; });
}

bool SourceMotion::Any() const {
  return shared != 0 || std::any_of(own.begin(), own.end(), [](uint32_t moved) { return moved; });
}

}  // namespace zarvine
