#pragma once

#include <vector>

namespace zarvine {

// The metronome's clicks, as played at 44.1 kHz: "m1.wav" and "m2.wav" beside the program, else our
// own.
std::vector<float> LoadAccentClick();
std::vector<float> LoadBeatClick();

}  // namespace zarvine
