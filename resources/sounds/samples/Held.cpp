// Sounds that hold: a whole sample is one cycle, which goes on from its end at its start.
#include <algorithm>
#include <cmath>
#include <functional>

#include "dsp/Fft.h"
#include "samples/Tools.h"

namespace sounds {

namespace {

constexpr int kCycle = 131072;  // 2.7 s

// What a cycle is made of, by frequency.
class Spectrum {
 public:
  explicit Spectrum(uint32_t seed) : mNoise(seed), mRe(kCycle), mIm(kCycle) {}

  // `levelAt` gives the amplitude at a frequency.
  void AddNoise(const std::function<double(double hz)>& levelAt) {
    for (int bin = 1; bin < kCycle / 2; ++bin) {
      Add(bin, levelAt(bin * kRate / kCycle), M_PI * mNoise.Next());
    }
  }

  // So that a tone lives, its pitch wanders by so many cents. Its level stays: a narrow band of
  // noise would live, too, but fade away and come back.
  void AddTone(double hz, double level, double cents) {
    constexpr int kPoints = 4096;           // of the phase's way through the cycle
    constexpr int kFirst = 3, kWaves = 16;  // slower ones would take the tone away from its pitch
    static const zarvine::Fft fft(kPoints);
    std::vector<float> re(kPoints), im(kPoints);
    const double turns = hz * (std::exp2(cents / 1200) - 1) * kCycle / kRate;
    for (int wave = kFirst; wave < kFirst + kWaves; ++wave) {
      const double width = turns * std::sqrt(2.0 / kWaves) / wave, phase = M_PI * mNoise.Next();
      re[size_t(wave)] = float(width * std::cos(phase));
      im[size_t(wave)] = float(width * std::sin(phase));
    }
    fft.Inverse(re.data(), im.data());
    const double start = M_PI * mNoise.Next();
    for (size_t i = 0; i < kPoints; ++i) {
      const double phase = start + re[i];
      re[i] = float(level / kPoints * std::cos(phase));
      im[i] = float(level / kPoints * std::sin(phase));
    }
    fft.Forward(re.data(), im.data());
    const int middle = int(std::lround(hz * kCycle / kRate));
    for (int i = std::max(-kPoints / 2, 1 - middle); i < kPoints / 2; ++i) {
      const auto bin = size_t(middle + i), point = size_t(i + kPoints) % kPoints;
      if (bin >= kCycle / 2) break;
      mRe[bin] += re[point];
      mIm[bin] += im[point];
    }
  }

  Wave Play() {
    static const zarvine::Fft fft(kCycle);
    fft.Inverse(mRe.data(), mIm.data());
    return Wave(mRe.begin(), mRe.end());
  }

 private:
  void Add(int bin, double level, double phase) {
    mRe[size_t(bin)] += float(level * std::cos(phase));
    mIm[size_t(bin)] += float(level * std::sin(phase));
  }

  Noise mNoise;
  std::vector<float> mRe, mIm;
};

struct Formant {
  double hz, width, level;
};

struct Tones {
  const char* name;
  struct {
    double slope;  // how much quieter each octave is, as a power
    double cents;  // how far each tone wanders
    double air;    // noise between the tones
    bool onlyOdd;
  } shape;
  Formant formants[4];
};
constexpr Tones kTones[] = {
    {"Choir Ah",
     {0.9, 14, 0.0022, false},
     {{800, 130, 1}, {1150, 160, 0.7}, {2900, 300, 0.35}, {3900, 400, 0.2}}},
    {"Choir Ooh",
     {1.0, 12, 0.0011, false},
     {{340, 110, 1}, {870, 130, 0.25}, {2240, 260, 0.05}, {3300, 300, 0.02}}},
    {"Choir Ee",
     {0.8, 13, 0.0016, false},
     {{290, 90, 1}, {2250, 240, 0.5}, {3000, 300, 0.4}, {3900, 400, 0.15}}},
    {"Flute",
     {1.5, 5, 0.0027, false},
     {{400, 500, 1}, {900, 500, 0.5}, {2400, 1500, 0.12}, {6000, 4000, 0.03}}},
    {"Pan Pipe",
     {1.6, 6, 0.027, true},
     {{300, 300, 1}, {900, 600, 0.4}, {2400, 1600, 0.2}, {5200, 4000, 0.12}}},
    {"Reed",
     {0.35, 4, 0.0005, true},
     {{500, 500, 1}, {1500, 700, 0.8}, {3100, 900, 0.4}, {5000, 2000, 0.1}}},
    {"Bowed String",
     {0.75, 10, 0.0016, false},
     {{300, 250, 1}, {600, 300, 0.8}, {1200, 500, 0.6}, {2900, 1400, 0.5}}},
    {"Low Brass",
     {0.6, 7, 0.0005, false},
     {{300, 350, 1}, {700, 500, 0.8}, {1300, 600, 0.4}, {2400, 900, 0.12}}},
};

// As throats and bodies resonate: wide at the foot.
double Resonance(double x) { return 1 / (1 + x * x); }

double Shaped(const Formant (&formants)[4], double hz) {
  double level = 0;
  for (const Formant& formant : formants) {
    level += formant.level * Resonance((hz - formant.hz) / formant.width);
  }
  return level;
}

Wave Hold(const Tones& tones, uint32_t seed) {
  const auto body = [&](double hz) { return Shaped(tones.formants, hz) + 0.002; };
  Spectrum spectrum(seed);
  spectrum.AddNoise([&](double hz) {
    return tones.shape.air * std::min(1.0, std::pow(hz / kMiddleC, 3)) * body(hz);
  });
  for (int tone = 1; tone * kMiddleC < 0.45 * kRate; ++tone) {
    const double hz = tone * kMiddleC;
    const double level = tones.shape.onlyOdd && tone % 2 == 0 ? 0.06 : 1;
    spectrum.AddTone(hz, level / std::pow(tone, tones.shape.slope) * body(hz), tones.shape.cents);
  }
  return spectrum.Play();
}

struct Air {
  const char* name;
  double slope;  // dB an octave, from 1 kHz
  Formant formants[4];
};
constexpr Air kAir[] = {
    {"Breath", -3, {{900, 500, 0.6}, {2600, 900, 1}, {5200, 2500, 0.7}, {9000, 4000, 0.3}}},
    {"Wind", -8, {{320, 130, 1}, {640, 90, 0.6}, {1150, 120, 0.2}, {2300, 900, 0.02}}},
    {"Surf", -5, {{150, 200, 1}, {700, 700, 0.5}, {2500, 2500, 0.3}, {8000, 5000, 0.15}}},
    {"Hiss", 0, {{3000, 3000, 0.3}, {7000, 4000, 0.8}, {11000, 4000, 1}, {15000, 3000, 0.6}}},
};

// Drops that fall on something, more of them than can be counted; the last ones ring into the
// start.
Wave Rain() {
  Noise noise(401);
  Wave wave(kCycle);
  for (int drop = 0; drop < 1400; ++drop) {
    const Mode mode{noise.Between(1200, 9500), 0.1 + std::pow(noise.Between(0, 1), 6),
                    noise.Between(0.002, 0.012)};
    const Wave ring = Ring(0.015, {&mode, 1});
    const auto at = size_t(noise.Between(0, kCycle - 1));
    for (size_t i = 0; i < ring.size(); ++i) wave[(at + i) % kCycle] += ring[i];
  }
  return wave;
}

Wave Vinyl() {
  Spectrum ground(402);
  ground.AddNoise([](double hz) { return hz < 60 ? 0.0 : 0.02 / std::sqrt(hz / 100); });
  Wave wave = ground.Play();
  Noise noise(403);
  double peak = 0;
  for (double sample : wave) peak = std::max(peak, std::abs(sample));
  for (double& sample : wave) sample *= 0.08 / peak;
  for (int tick = 0; tick < 46; ++tick) {
    const double level = 0.1 + 0.9 * std::pow(noise.Between(0, 1), 4);
    const Mode mode{noise.Between(1500, 6000), level, 0.002};
    const Wave ring = Ring(0.004, {&mode, 1});
    const auto at = size_t(noise.Between(0, kCycle - 1));
    for (size_t i = 0; i < ring.size(); ++i) wave[(at + i) % kCycle] += ring[i];
  }
  return wave;
}

}  // namespace

std::vector<Sample> MakeHeld() {
  std::vector<Sample> list;
  uint32_t seed = 300;
  for (const Tones& tones : kTones)
    list.push_back({tones.name, Hold(tones, ++seed), Sample::Kind::kLoop});
  for (const Air& air : kAir) {
    Spectrum spectrum(++seed);
    spectrum.AddNoise([&](double hz) {
      // What nobody hears would take the room of what sounds.
      const double foot = std::min(1.0, std::pow(hz / 70, 4));
      return foot * Shaped(air.formants, hz) * std::pow(hz / 1000, air.slope / 6.02);
    });
    list.push_back({air.name, spectrum.Play(), Sample::Kind::kLoop});
  }
  list.push_back({"Rain", Rain(), Sample::Kind::kLoop});
  list.push_back({"Vinyl", Vinyl(), Sample::Kind::kLoop});
  return list;
}

}  // namespace sounds
