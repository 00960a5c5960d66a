#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace sounds {

constexpr double kRate = 48000;
constexpr double kMiddleC = 261.6256;  // pitched samples are this key, as oscillators expect

using Wave = std::vector<double>;

struct Sample {
  enum class Kind {
    kSound,
    kLoop,   // goes on from its end at its start: kept as it is, to be looped as a whole
    kCurve,  // moves other sounds through the sidechain, too slowly to be heard
  };
  std::string name;
  Wave wave;
  Kind kind = Kind::kSound;
};

// The same numbers each time, -1..1.
class Noise {
 public:
  explicit Noise(uint32_t seed) : mState(seed * 2654435761u + 1) {}
  double Next() {
    mState ^= mState << 13;
    mState ^= mState >> 17;
    mState ^= mState << 5;
    return double(mState) / 2147483648.0 - 1;
  }
  double Between(double low, double high) { return low + (Next() + 1) / 2 * (high - low); }

 private:
  uint32_t mState;
};

std::vector<Sample> MakeDrums();
std::vector<Sample> MakeStrings();  // plucked and struck
std::vector<Sample> MakeHeld();     // breaths, voices and noises that go on

// What a microphone would have heard, for the sounds of "Start".
std::vector<Sample> MakePhrases();

}  // namespace sounds
