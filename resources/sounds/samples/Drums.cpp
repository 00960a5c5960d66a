// A drum kit, and percussion beside it.
#include <cmath>

#include "samples/Tools.h"

namespace sounds {

namespace {

struct Kick {
  const char* name;
  Fall skin;
  double click, drive;
};
constexpr Kick kKicks[] = {
    {"Kick Deep", {230, 43, 0.035, 1.1}, 0.10, 1.6},
    {"Kick Tight", {340, 58, 0.018, 0.42}, 0.30, 2.2},
    {"Kick Soft", {120, 50, 0.030, 0.55}, 0.04, 1.1},
};

Wave MakeKick(const Kick& kick, uint32_t seed) {
  // Drop is 60 dB down after the skin's decay, so 1.3 times as long leaves it 78 dB down at the
  // cut, too quiet to end in a click.
  Wave wave = Drop(1.3 * kick.skin.decay, kick.skin);
  Add(wave, Burst(0.02, 0.012, 1500, 9000, seed), kick.click);
  Saturate(wave, kick.drive);
  return wave;
}

struct Snare {
  const char* name;
  // `ring` is how long the skin takes to fall by 60 dB; `lowHz` bounds only the longer of the two
  // noises from below.
  double hz, wires, ring, lowHz;
};
constexpr Snare kSnares[] = {{"Snare Crisp", 196, 0.9, 0.22, 1400},
                             {"Snare Low", 148, 0.75, 0.34, 600},
                             {"Snare Brush", 175, 0.6, 0.30, 2600}};

Wave MakeSnare(const Snare& snare, uint32_t seed) {
  Wave wave = Drop(0.45, {snare.hz * 1.7, snare.hz, 0.012, snare.ring});
  Add(wave, Drop(0.45, {snare.hz * 2.6, snare.hz * 1.62, 0.01, 0.6 * snare.ring}), 0.55);
  Add(wave, Burst(0.5, 0.05, 2500, 14000, seed), snare.wires);
  // The tail takes the next seed, or its noise would repeat the short burst's sample for sample.
  // So a snare uses up two seeds.
  Add(wave, Burst(0.5, 0.32, snare.lowHz, 11000, seed + 1), 0.8 * snare.wires);
  Saturate(wave, 1.4);
  return wave;
}

// Metal rings in more places than anybody could name.
Wave Metal(double seconds, double lowHz, double highHz, double decay, int modes, uint32_t seed) {
  Noise noise(seed);
  std::vector<Mode> list;
  for (int i = 0; i < modes; ++i) {
    // Spread evenly by octaves, not by Hz: a draw of 0.5 between 3800 and 15000 gives about 7550,
    // the geometric middle.
    const double hz = lowHz * std::pow(highHz / lowHz, noise.Between(0, 1));
    // The level may be negative, which only flips the mode. Dividing by the root of the count
    // keeps the loudness about equal for 40 modes or 260. Braces evaluate from left to right, so
    // the draws keep their order; another order would change each sound made here.
    list.push_back({hz, noise.Next() / std::sqrt(modes), decay * noise.Between(0.5, 1.3)});
  }
  return Ring(seconds, list);
}

Wave MakeHat(double decay, uint32_t seed) {
  Wave wave = Metal(1.2 * decay, 3800, 15000, decay, 90, seed);
  Add(wave, Burst(1.2 * decay, 0.8 * decay, 6500, 18000, seed + 1), 0.6);
  HighPass(wave, 4000);
  return wave;
}

Wave MakeCymbal(double decay, double stick, uint32_t seed) {
  Wave wave = Metal(1.1 * decay, 320, 3000, 0.8 * decay, 60, seed);
  // The high modes ring longer than the low ones: with a decay of 2.4 s, theirs centre on 2.4 s
  // and the low ones' on 1.92 s, before each is scaled by 0.5 to 1.3.
  Add(wave, Metal(1.1 * decay, 2500, 15000, decay, 260, seed + 1), 1.6);
  Add(wave, Burst(0.4, 0.3, 3000, 16000, seed + 2), stick);
  HighPass(wave, 300);
  return wave;
}

Wave MakeClap() {
  Wave wave;
  // Add lengthens the empty wave as needed. Each burst lasts 20 ms but the next starts after 11 or
  // 12 ms, so they overlap.
  for (double at : {0.0, 0.011, 0.023}) Add(wave, Burst(0.02, 0.02, 900, 5000, 31), 0.8, at);
  Add(wave, Burst(0.35, 0.22, 800, 4500, 32), 1, 0.033);
  return wave;
}

Wave MakeShaker(double decay, uint32_t seed) {
  Wave wave = Burst(1.4 * decay, decay, 5000, 15000, seed);
  // Burst starts at full level; this ramp of 20 ms, 960 samples, softens the onset.
  for (size_t i = 0; i < wave.size(); ++i) wave[i] *= std::min(1.0, double(i) / (0.02 * kRate));
  return wave;
}

Wave MakeTom(double hz, uint32_t seed) {
  Wave wave = Drop(0.9, {hz * 1.6, hz, 0.05, 0.75});
  Add(wave, Drop(0.5, {hz * 2.7, hz * 1.59, 0.03, 0.3}), 0.35);
  Add(wave, Burst(0.06, 0.04, 900, 7000, seed), 0.25);
  return wave;
}

Wave MakeTambourine() {
  Wave wave;
  for (int i = 0; i < 4; ++i) {
    // Four hits at 0, 17, 34 and 51 ms, with levels 1, 1/2, 1/3 and 1/4, each with modes of its
    // own.
    Add(wave, Metal(0.35, 5200, 14500, 0.22, 40, uint32_t(50 + i)), 1.0 / (1 + i), 0.017 * i);
  }
  return wave;
}

}  // namespace

std::vector<Sample> MakeDrums() {
  std::vector<Sample> kit;
  uint32_t seed = 1;
  for (const Kick& kick : kKicks) kit.push_back({kick.name, MakeKick(kick, seed++)});
  // The kicks took 1 to 3 and left 4, so the snares get 6, 8 and 10, and with their second noises
  // reach 11.
  for (const Snare& snare : kSnares) kit.push_back({snare.name, MakeSnare(snare, seed += 2)});
  kit.push_back({"Clap", MakeClap()});
  kit.push_back({"Hat Closed", MakeHat(0.09, 12)});
  // The same seed as the closed hat gives the same pitches and levels, so both sound like one pair
  // of cymbals; only the decay differs.
  kit.push_back({"Hat Open", MakeHat(0.6, 12)});
  kit.push_back({"Crash", MakeCymbal(2.4, 1.2, 15)});
  kit.push_back({"Ride", MakeCymbal(1.8, 0.5, 18)});
  kit.push_back({"Tom Low", MakeTom(82, 21)});
  kit.push_back({"Tom High", MakeTom(138, 22)});
  kit.push_back({"Shaker", MakeShaker(0.14, 23)});
  kit.push_back({"Tambourine", MakeTambourine()});
  constexpr Mode kRim[] = {{1720, 0.8, 0.05}, {520, 0.6, 0.06}, {3100, 0.4, 0.03}};
  kit.push_back({"Rim", Ring(0.15, kRim)});
  constexpr Mode kWood[] = {{1045, 1, 0.11}, {1570, 0.45, 0.08}, {2980, 0.2, 0.04}};
  kit.push_back({"Woodblock", Ring(0.25, kWood)});
  Wave conga = Drop(0.6, {390, 212, 0.012, 0.42});
  Add(conga, Burst(0.03, 0.02, 1200, 6000, 27), 0.3);
  kit.push_back({"Conga", conga});
  return kit;
}

}  // namespace sounds
