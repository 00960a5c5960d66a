#pragma once

namespace zarvine {

class Zarvine;

// Oscillator `source` sends to `target` as the main window shows it: with any blend above 0.
bool SendsTo(const Zarvine& plugin, int source, int target);

// Turns a pair around: the modulator becomes the carrier. Their switches, blends and gains change
// places, and with them the links that all oscillators can have. One step of undo.
void SwapCarrierModulator(Zarvine& plugin, int modulator, int carrier);

}  // namespace zarvine
