#pragma once

#include "engine/fx/FxNodes.h"

namespace zarvine {

class Zarvine;

constexpr double kOpenSend = 0.01;  // what enters a pedal with less isn't worth a light

int PedalMixParam(FxNodeId node);  // -1 for volume stages, which have none

// Whether a node gets all oscillators, or any.
bool GetsAllOscillators(const Zarvine& plugin, FxNodeId node);
bool GetsAnyOscillator(const Zarvine& plugin, FxNodeId node);

// Opens or closes the way of one oscillator, or of all (-1), in one step of undo. With `wakes` a
// pedal that is mixed in with nothing comes to half.
void SetPedalSend(Zarvine& plugin, FxNodeId node, int oscillator, bool open, bool wakes = false);

}  // namespace zarvine
