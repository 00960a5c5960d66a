// Where in their cycles the waves of a new note start, and what else is random about it.
#include <array>
#include <cmath>

#include "dsp/KeyPitch.h"
#include "dsp/Xorshift.h"
#include "dsp/voice/VoiceWaves.h"

namespace zarvine {

namespace {

double Fraction(double x) { return x - std::floor(x); }

// Spreads the unison voices over the cycle; the first one always starts at 0.
double UnisonStartPhase(int unisonVoice, double seed) {
  if (unisonVoice < 1) return 0;
  const double a = Fraction(0.61803398875 * unisonVoice);
  const double b = Fraction(0.41421356237 * unisonVoice);
  return Fraction((b + 0.92 * a) * seed + 0.08 * a);
}

// Frequencies of free-running unison voices, a quarter tone either way.
const std::array<double, kMaxUnison> kFreeRatios = [] {
  std::array<double, kMaxUnison> ratios;
  for (size_t u = 0; u < ratios.size(); ++u) {
    const double x = 2 * double(u) / (kMaxUnison - 1) - 1;
    ratios[u] = std::exp2((0.4 * x * x + 0.6) * x * 50 / 1200);
  }
  return ratios;
}();

// Always the same 0..1 for the same note at the same place in the song.
double NoteRandom(int key, int oscillator, double beat) {
  constexpr double kRounding = 1e-3;  // a beat that falls short of a thousandth by rounding

  const uint64_t a = (uint64_t(key) * 12345 + 1) ^ (uint64_t(oscillator + 1) * 0x2b992ddfa23249d6u);
  const uint64_t b = uint64_t(std::max(0.0, beat * 1000 + kRounding)) * 58414159;
  uint64_t h = a == b ? 123456789 : a ^ b;
  h ^= h << 13;
  h ^= h >> 7;
  h ^= h << 17;
  return double(uint32_t(h)) / 4294967296.0;
}

double SongSeconds(const OscillatorState& state) {
  return 60 / std::max(1.0, state.tempo) * state.noteBeat + 1000;
}

}  // namespace

void VoiceWaves::StartNote(OscillatorState& state, const Start& note) {
  mPhaseOffset.Reset();  // it doesn't glide from that of the voice's last note
  mWidth = mOldWidth = -1;
  StartPhases(state, note);
  StartRandom(state, note.playedKey);
}

void VoiceWaves::StartPhases(const OscillatorState& state, const Start& note) {
  if (state.params.IsOn(kSlotRetrigger)) {
    for (int u = 0; u < kMaxUnison; ++u)
      mPhases[0][u] = mPhases[1][u] = UnisonStartPhase(u, note.phase);
    return;
  }
  // As if the wave had been running all along, so that a song sounds the same every time.
  const double semitones = note.semitones + 9;
  const double frequency = SemitonesToHz(state, semitones);
  const double offset =
      Fraction(NoteRandom(note.key, state.index, state.noteBeat) + semitones * 0.61803398875 +
               Fraction(state.index * 0.7548776662466927));
  for (int u = 0; u < kMaxUnison; ++u)
    mPhases[0][u] = mPhases[1][u] = Fraction(kFreeRatios[u] * frequency * SongSeconds(state) +
                                             Fraction(0.41421356237 * u + offset));
}

void VoiceWaves::StartRandom(OscillatorState& state, int key) {
  // Far apart for the notes of a chord: one step of the generator leaves close ones close.
  constexpr uint32_t kSpread = 0x9e3779b1;
  const uint32_t note = state.params.IsOn(kSlotRetrigger)
                            ? uint32_t(key) * 1234567 + 1
                            : (++state.waveNotes * kOscillators + uint32_t(state.index)) * kSpread;
  constexpr double kRounding = 0.03;  // of a microsecond
  mNoise = note + uint32_t(int64_t(SongSeconds(state) * 1e6 + kRounding));
  if (mNoise == 0) mNoise = 1;
  const double range = state.params[kSlotPulseWidthRandom];
  mPulseWidthOffset = range > 0.001 ? (RandomUnit(mNoise) * 2 - 1) * range * 0.5 : 0;
}

}  // namespace zarvine
