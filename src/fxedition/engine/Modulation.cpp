// What moves the parameters of a block.
#include <cmath>

#include "fxedition/engine/BlockState.h"

namespace fxedition {

namespace {

constexpr double kSilent = 1e-4;  // a macro or LFO below it moves nothing

}  // namespace

// Adds to what is there and clears nothing, so the caller decides what the sums start from. The
// weight scales the macros alone, not the bend, the wheel or the arpeggiator.
void Offsets::AddShared(const BlockState& block, int frame, double macroWeight) {
  const BlockState::Routes& routes = block.routes;
  for (int m = 0; m < kMacros; ++m) {
    const double macro = block.macroLanes[m] ? macroWeight * block.macroLanes[m][frame] : 0;
    if (std::abs(macro) > kSilent) Add(macro, routes.macros[m], block.links.macroLinks[m]);
  }
  Add(block.bend, routes.performance[kPitchBend], block.links.perfLinks[kPitchBend]);
  Add(block.wheel * block.modWheelRatio, routes.performance[kModWheel],
      block.links.perfLinks[kModWheel]);
  for (int a = 0; a < kArpSources; ++a) {
    // Arpeggiator outputs are exactly 0 while no step plays, so no threshold is needed.
    if (block.arpOutputs[a] != 0) Add(block.arpOutputs[a], routes.arps[a], block.links.arpLinks[a]);
  }
}

void Offsets::MoveLfo(const BlockState& block, const double (&outputs)[kLfos], int lfo,
                      FxLfo& moved) const {
  for (int field = 0; field < kLfoFields; ++field) {
    const int slot = LfoSlot(lfo, zarvine::LfoField(field));
    double& offset = moved.offsets[field];
    // Set, not added, so that offsets don't pile up from one call to the next.
    offset = value[slot];
    for (int other = 0; other < kLfos; ++other) {
      // Left out for itself, as an LFO would otherwise feed back into its own settings.
      if (other != lfo && std::abs(outputs[other]) > kSilent) {
        offset += outputs[other] * block.links.lfoLinks[other][slot];
      }
    }
  }
}

}  // namespace fxedition
