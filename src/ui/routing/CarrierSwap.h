#pragma once

namespace zarvine {

class Zarvine;

// Turns a pair around: the modulator becomes the carrier. Their switches, blends and gains change
// places, and with them the links that all oscillators can have. One step of undo.
void SwapCarrierModulator(Zarvine& plugin, int modulator, int carrier);

}  // namespace zarvine
