// What a microphone would have heard: somebody speaks, somebody drums; and what a drum does to
// others. Two bars of 120 BPM.
#include <algorithm>
#include <array>
#include <cmath>

#include "samples/Tools.h"

namespace sounds {

namespace {

constexpr double kBeat = 0.5;  // seconds

using Vowel = std::array<double, 4>;  // where the mouth resonates, Hz
constexpr Vowel kAh = {780, 1250, 2650, 3600}, kEe = {290, 2250, 3000, 3700},
                kOh = {460, 850, 2500, 3400}, kEh = {550, 1800, 2550, 3600},
                kOo = {320, 780, 2300, 3300};

struct Syllable {
  // Both in beats, so a length of 0.45 is 0.225 s.
  double beat, length;
  Vowel from, to;
  // A `hiss` of 0 means none, and then `hissHz` is not used.
  double hiss, hissHz;  // before it
  double pitch;
};
constexpr Syllable kSpeech[] = {
    {0.0, 0.45, kAh, kEe, 0.0, 0, 128},     {0.5, 0.45, kEh, kEh, 0.5, 6500, 138},
    {1.0, 0.90, kOh, kOo, 0.25, 2200, 122}, {2.0, 0.45, kEe, kEe, 0.6, 7000, 146},
    {2.5, 0.45, kAh, kAh, 0.2, 3500, 132},  {3.0, 0.85, kOo, kAh, 0.0, 0, 112},
    {4.0, 0.45, kAh, kEe, 0.3, 3000, 134},  {4.5, 0.45, kOh, kOh, 0.5, 5200, 144},
    {5.0, 0.45, kEh, kEe, 0.2, 2500, 150},  {5.5, 0.45, kAh, kAh, 0.6, 6800, 136},
    {6.0, 1.70, kOh, kAh, 0.0, 0, 118},
};

// A resonance whose place may move; it keeps its level.
struct Resonator {
  // The last two outputs. They must live from sample to sample, so each resonance needs a
  // Resonator of its own.
  double y1 = 0, y2 = 0;
  double Next(double x, double hz, double width) {
    const double radius = std::exp(-M_PI * width / kRate);
    const double y =
        (1 - radius) * x + 2 * radius * std::cos(2 * M_PI * hz / kRate) * y1 - radius * radius * y2;
    y2 = y1;
    return y1 = y;
  }
};

Wave Speak(const Syllable& syllable) {
  constexpr double kLevels[] = {1, 0.6, 0.3, 0.18}, kWidths[] = {80, 110, 160, 220};
  Wave wave = Silence(syllable.length * kBeat);
  Resonator mouth[4];
  double phase = 0, before = 0;
  for (size_t i = 0; i < wave.size(); ++i) {
    const double way = double(i) / double(wave.size());
    // The pitch rises, then sinks: 128 Hz becomes about 136 halfway and 118 at the end. Summing
    // the phase lets it glide without jumps.
    phase += syllable.pitch * (1 + 0.1 * std::sin(M_PI * way) - 0.08 * way) / kRate;
    phase -= std::floor(phase);
    // Vocal cords open slowly and close at once.
    const double flow = phase < 0.6 ? std::sin(M_PI * phase / 0.6 * phase / 0.6) : 0;
    // The change of the flow drives the mouth. The flow peaks at a phase of 0.42 and is back at
    // zero at 0.6, so its fall is steeper than its rise and gives the stronger pulse.
    const double source = flow - before;
    before = flow;
    // The vowel arrives after 1 / 1.6, or 62.5 %, of the syllable and then holds.
    const double move = 0.5 - 0.5 * std::cos(M_PI * std::min(1.0, 1.6 * way));
    for (size_t f = 0; f < 4; ++f) {
      const double hz = syllable.from[f] + move * (syllable.to[f] - syllable.from[f]);
      wave[i] += kLevels[f] * mouth[f].Next(source, hz, kWidths[f]);
    }
    // Fades in over the first twelfth and out over the last fifth, so that no syllable starts or
    // ends with a click.
    wave[i] *= std::min({1.0, way * 12, (1 - way) * 5});
  }
  return wave;
}

Wave Speech() {
  Wave wave = Silence(8 * kBeat);
  uint32_t seed = 500;
  for (const Syllable& syllable : kSpeech) {
    Wave voice = Speak(syllable);
    double peak = 0;
    for (double sample : voice) peak = std::max(peak, std::abs(sample));
    const double start = syllable.beat * kBeat;
    // Dividing by the peak makes all syllables equally loud, whatever their vowels and pitch do to
    // the level. After a hiss the voice comes 30 ms late; as the hiss lasts 90 ms, they overlap.
    Add(wave, voice, 1 / peak, start + (syllable.hiss > 0 ? 0.03 : 0));
    if (syllable.hiss > 0) {
      Add(wave, Burst(0.09, 0.08, 0.6 * syllable.hissHz, 1.4 * syllable.hissHz, ++seed),
          syllable.hiss, start);
    }
  }
  // Add may lengthen the wave; this holds it to exactly two bars, 4 s or 192000 samples.
  wave.resize(size_t(8 * kBeat * kRate));
  return wave;
}

Wave Pulse() {
  Wave wave = Silence(8 * kBeat);
  for (int beat = 0; beat < 8; ++beat) {
    Add(wave, Drop(0.4, {220, 48, 0.025, 0.4}), 1, beat * kBeat);
    Add(wave, Burst(0.05, 0.04, 6000, 15000, uint32_t(520 + beat)), 0.25, (beat + 0.5) * kBeat);
  }
  wave.resize(size_t(8 * kBeat * kRate));
  return wave;
}

// How a compressor that hears a drum on each beat turns others down and lets them return.
Wave Pump() {
  constexpr double kDown = 0.008, kBack = 0.36;  // seconds
  Wave wave = Silence(8 * kBeat);
  for (size_t i = 0; i < wave.size(); ++i) {
    const double time = std::fmod(double(i) / kRate, kBeat);
    // 1 at the beat, 0 after 8 ms, back at 1 after 368 ms and held there by the min. As each beat
    // ends where the next starts, the curve has no jump, not even when it repeats.
    const double way = std::min(time < kDown ? 1 - time / kDown : (time - kDown) / kBack, 1.0);
    // Eases both ends of the way and shifts it to -1..0: 1 gives 0, no change; 0.5 gives -0.5; 0
    // gives -1, fully down.
    wave[i] = way * way * (3 - 2 * way) - 1;
  }
  return wave;
}

}  // namespace

std::vector<Sample> MakePhrases() {
  return {
      {"Speech 120", Speech()}, {"Pulse 120", Pulse()}, {"Pump 120", Pump(), Sample::Kind::kCurve}};
}

}  // namespace sounds
