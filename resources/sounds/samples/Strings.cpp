// Plucked strings, and things that ring when they are struck; all at middle C.
#include <cmath>
#include <utility>

#include "samples/Tools.h"

namespace sounds {

namespace {

// Real ones ring longer than the files that came first, so they have a second one, "Long". The
// first stays as it is: sounds that people saved have loop marks that are parts of its length.
constexpr struct {
  const char* name;
  double seconds;  // until its lowest tone is 60 dB quieter
} kLong[] = {
    {"Nylon String", 14}, {"Steel String", 17}, {"Harp", 15},        {"Lute", 14},
    {"Zither", 15},       {"Kalimba", 4.5},     {"Vibraphone", 23},  {"Music Box", 9},
    {"Glass", 7},         {"Bowl", 24},         {"Church Bell", 20},
};

struct String {
  const char* name;
  double seconds;   // until it is 60 dB quieter
  double softness;  // how fast its high tones die, 0..0.5
  double pluckHz;   // above it, the finger or pick leaves little
  double place;     // where it is plucked, as a part of its length
  Mode body[3];     // what it is mounted on answers
};
constexpr String kStrings[] = {
    {"Nylon String", 3.4, 0.30, 2600, 0.23, {{118, 0.5, 0.16}, {236, 0.35, 0.12}, {410, 0.2, 0.1}}},
    {"Steel String", 5.5, 0.06, 9000, 0.13, {{104, 0.4, 0.14}, {208, 0.3, 0.12}, {390, 0.2, 0.1}}},
    {"Harp", 5.0, 0.16, 3400, 0.42, {{160, 0.2, 0.2}, {320, 0.2, 0.15}, {560, 0.1, 0.1}}},
    {"Lute", 2.2, 0.22, 5200, 0.17, {{150, 0.5, 0.1}, {290, 0.4, 0.1}, {520, 0.3, 0.08}}},
    {"Zither", 3.8, 0.03, 9000, 0.07, {{210, 0.3, 0.1}, {470, 0.3, 0.1}, {800, 0.2, 0.07}}},
    {"Pizzicato", 0.55, 0.42, 3000, 0.2, {{270, 0.9, 0.12}, {440, 0.7, 0.1}, {560, 0.4, 0.08}}},
    {"Muted String", 0.38, 0.36, 4200, 0.15, {{110, 0.4, 0.1}, {220, 0.3, 0.1}, {400, 0.2, 0.1}}},
};

// What the pluck leaves on the string runs around it and loses its edges each time.
Wave Pluck(const String& string, double seconds, uint32_t seed) {
  const double period = kRate / kMiddleC;
  const double behind = period - string.softness - 0.5;  // the two filters of a round take the rest
  const auto delay = size_t(behind);
  const double part = behind - double(delay) + 0.5;
  const double allPass = (1 - part) / (1 + part);
  const double kept = std::pow(0.001, 1 / (seconds * kMiddleC));

  // Tones that have a knot where it is plucked stay silent; high ones are rounded off.
  Noise noise(seed);
  Wave line(delay);
  for (size_t tone = 1; tone < line.size() / 2; ++tone) {
    const double rounded = double(tone) * kMiddleC / string.pluckHz, phase = M_PI * noise.Next();
    const double level = std::abs(std::sin(M_PI * double(tone) * string.place)) /
                         std::sqrt(double(tone)) / (1 + rounded * rounded);
    for (size_t i = 0; i < line.size(); ++i) {
      line[i] += level * std::sin(2 * M_PI * double(tone * i) / double(line.size()) + phase);
    }
  }

  Wave wave = Silence(0.85 * seconds);
  double before = 0, in = 0, out = 0;
  for (size_t i = 0; i < wave.size(); ++i) {
    double& cell = line[i % line.size()];
    wave[i] = cell;
    const double soft = kept * ((1 - string.softness) * cell + string.softness * before);
    before = cell;
    out = allPass * soft + in - allPass * out;
    in = soft;
    cell = out;
  }
  Wave knock = Ring(0.5, string.body);
  Add(wave, knock, 0.12);
  return wave;
}

struct Struck {
  const char* name;
  struct {
    double seconds;         // of its lowest tone
    double faster;          // how much sooner high tones die
    double knock, knockHz;  // of the mallet
  } ring;
  struct {
    double ratio, level;
  } tones[6];
};
constexpr Struck kStruck[] = {
    {"Kalimba",
     {1.5, 1.1, 0.10, 2500},
     {{1, 1}, {2.02, 0.12}, {5.4, 0.25}, {6.9, 0.1}, {9.1, 0.05}}},
    {"Marimba", {0.9, 1.0, 0.12, 1800}, {{1, 1}, {3.99, 0.35}, {9.4, 0.1}, {10.8, 0.05}}},
    {"Vibraphone", {7, 0.8, 0.03, 3000}, {{1, 1}, {4.0, 0.18}, {10.1, 0.05}}},
    {"Music Box",
     {2.4, 0.6, 0.05, 6000},
     {{1, 1}, {2.0, 0.3}, {6.2, 0.3}, {8.9, 0.2}, {13.2, 0.1}, {17.1, 0.06}}},
    {"Glass",
     {2.8, 0.5, 0.02, 7000},
     {{1, 1}, {2.32, 0.6}, {4.25, 0.35}, {6.63, 0.25}, {9.38, 0.12}, {12.2, 0.06}}},
    {"Bowl",
     {5.5, 0.5, 0.02, 900},
     {{1, 1}, {2.71, 0.45}, {2.73, 0.4}, {5.12, 0.25}, {8.1, 0.1}, {1.004, 0.7}}},
    {"Church Bell",
     {5.0, 0.5, 0.06, 2500},
     {{0.5, 0.6}, {1, 0.8}, {1.19, 0.7}, {1.5, 0.4}, {2.0, 0.9}, {2.67, 0.4}}},
    {"Wood Bar", {0.35, 0.7, 0.25, 1500}, {{1, 1}, {2.57, 0.5}, {4.95, 0.3}, {7.9, 0.1}}},
    {"Log Drum", {0.8, 0.9, 0.15, 900}, {{1, 1}, {1.51, 0.3}, {2.9, 0.15}, {4.4, 0.05}}},
};

// How long a tone rings when all of them lose so much less that the lowest takes `longer`.
double RingOn(double seconds, double lowest, double longer) {
  return 1 / (1 / seconds - 1 / lowest + 1 / longer);
}

Wave Strike(const Struck& struck, double longer, uint32_t seed) {
  std::vector<Mode> modes;
  for (const auto& [ratio, level] : struck.tones) {
    if (level == 0) break;
    const double seconds = struck.ring.seconds / std::pow(std::max(ratio, 1.0), struck.ring.faster);
    modes.push_back({ratio * kMiddleC, level, RingOn(seconds, struck.ring.seconds, longer)});
  }
  Wave wave = Ring(0.8 * longer, modes);
  Add(wave, Burst(0.05, 0.025, 200, struck.ring.knockHz, seed), 4 * struck.ring.knock);
  return wave;
}

struct PianoTone {
  double hz, level;
};
// Its strings have stiff ends, and felt leaves the high tones alone.
PianoTone ToneOfPiano(int tone, double feltHz) {
  const double hz = tone * kMiddleC * std::sqrt(1 + 0.00038 * tone * tone);
  return {hz, std::abs(std::sin(M_PI * tone * 0.119)) / tone * std::exp(-hz / feltHz)};
}

// Three strings that hardly agree.
Wave Piano(double feltHz, double seconds) {
  std::vector<Mode> modes;
  for (int tone = 1; tone <= 34; ++tone) {
    const auto [hz, level] = ToneOfPiano(tone, feltHz);
    for (double cents : {-0.9, 0.0, 1.1}) {
      modes.push_back({hz * std::exp2(cents / 1200), level, seconds / (1 + 0.22 * tone)});
    }
    modes.push_back({hz, 1.5 * level, 0.25 * seconds / (1 + 0.3 * tone)});  // the first blow
  }
  Wave wave = Ring(0.75 * seconds, modes);  // until the lowest tone is silent
  Add(wave, Burst(0.09, 0.05, 60, 1100, 77), 0.35);
  return wave;
}

// The same blow, and what stays in the strings when it is over.
Wave RingingPiano(double feltHz, double seconds) {
  constexpr double kRise = 0.35;  // seconds
  std::vector<Mode> modes;
  for (int tone = 1; tone <= 12; ++tone) {
    const auto [hz, level] = ToneOfPiano(tone, feltHz);
    modes.push_back({hz, 0.8 * level / std::sqrt(tone), 24 / (0.75 + 0.25 * tone)});
  }
  Wave rest = Ring(16, modes);
  for (size_t i = 0; i < rest.size(); ++i) {
    rest[i] *= std::pow(1 - std::exp(-double(i) / kRate / kRise), 2);
  }
  Wave wave = Piano(feltHz, seconds);
  Add(wave, rest);
  return wave;
}

// The file ends before the sound does, and sooner the higher the key is.
Sample Long(const std::string& name, Wave wave) {
  const size_t fade = wave.size() / 4;
  for (size_t i = 0; i < fade; ++i) {
    wave[wave.size() - 1 - i] *= std::pow(double(i) / double(fade), 2);
  }
  return {name + " Long", std::move(wave)};
}

}  // namespace

std::vector<Sample> MakeStrings() {
  std::vector<Sample> list;
  uint32_t seed = 100;
  const auto add = [&](const std::string& name, double seconds, const auto& make) {
    list.push_back({name, make(seconds)});
    for (const auto& longer : kLong) {
      if (name == longer.name) list.push_back(Long(name, make(longer.seconds)));
    }
  };
  for (const String& string : kStrings) {
    ++seed;
    add(string.name, string.seconds, [&](double seconds) { return Pluck(string, seconds, seed); });
  }
  for (const Struck& struck : kStruck) {
    ++seed;
    add(struck.name, struck.ring.seconds,
        [&](double seconds) { return Strike(struck, seconds, seed); });
  }

  list.push_back({"Felt Piano", Piano(1500, 6.5)});
  list.push_back(Long("Felt Piano", RingingPiano(1500, 6.5)));
  list.push_back({"Bright Piano", Piano(5500, 9)});
  list.push_back(Long("Bright Piano", RingingPiano(5500, 9)));
  return list;
}

}  // namespace sounds
