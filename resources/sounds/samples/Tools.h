#pragma once

#include <span>

#include "samples/Sample.h"

namespace sounds {

Wave Silence(double seconds);
void Add(Wave& to, const Wave& from, double level = 1, double atSeconds = 0);

// A part of a struck thing: where it sounds, how loud, and how long until it is 60 dB quieter.
struct Mode {
  double hz, level, seconds;
};
Wave Ring(double seconds, std::span<const Mode> modes);

// Noise that dies away, between two frequencies.
Wave Burst(double seconds, double decay, double lowHz, double highHz, uint32_t seed);

// A tone that falls from one pitch to another, as a skin does.
struct Fall {
  double fromHz, toHz, fallSeconds, decay;
};
Wave Drop(double seconds, const Fall& fall);

void LowPass(Wave& wave, double hz);
void HighPass(Wave& wave, double hz);
void Saturate(Wave& wave, double drive);

}  // namespace sounds
