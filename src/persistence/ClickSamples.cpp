#include "persistence/ClickSamples.h"

#include <cmath>
#include <numbers>

#include "persistence/DataFolders.h"
#include "persistence/WavFileMono.h"

namespace zarvine {

namespace {

// A small wooden bar: the second partial is out of tune and dies first. `hz` is a C, because clicks
// are transposed to the root of the scale.
std::vector<float> StrikeBar(double hz, int frames) {
  constexpr double kRate = 44100, kAttack = 0.0005;  // Hz, s
  constexpr double kSecondPartial = 2.76, kSecondLevel = 0.35;
  std::vector<float> click(static_cast<size_t>(frames));
  for (int i = 0; i < frames; ++i) {
    const double left = 1 - double(i) / frames;  // ends in silence, without a step
    const double time = i / kRate, angle = 2 * std::numbers::pi * hz * time;
    const double bar = std::exp(-60 * time) * std::sin(angle) +
                       kSecondLevel * std::exp(-200 * time) * std::sin(kSecondPartial * angle);
    click[size_t(i)] = float(0.9 * left * std::min(time / kAttack, 1.0) * bar);
  }
  return click;
}

std::vector<float> LoadClick(const char* file, double hz, int frames) {
  std::vector<float> click;
  if (!ReadWavFileMono(FindResourceFile(file), click)) click = StrikeBar(hz, frames);
  return click;
}

}  // namespace

std::vector<float> LoadAccentClick() { return LoadClick("m1.wav", 2093.0, 3925); }
std::vector<float> LoadBeatClick() { return LoadClick("m2.wav", 1046.5, 2910); }

}  // namespace zarvine
