/*
 * Makes short test sounds with the same samples in both channels, tunes a pedal, plays a sound
 * through it and measures the result, at the one sample rate kRate unless Tune is given another.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "engine/fx/FXBase.h"
#include "support/Sound.h"

namespace zarvine {

constexpr double kRate = 48000;

struct PedalSetting {
  int param;
  double value;
};

// As the board makes a pedal: its parameters lie between two calls of Init.
inline void Tune(FXBase& pedal, std::initializer_list<PedalSetting> settings, double rate = kRate) {
  pedal.Init(rate);
  for (const PedalSetting& setting : settings) pedal.SetParam(setting.param, setting.value);
  pedal.Init(rate);
}

inline Sound Silence(int frames) {
  return {kRate, {std::vector<double>(size_t(frames)), std::vector<double>(size_t(frames))}};
}

// Needs at least one frame.
inline Sound Impulse(int frames) {
  Sound sound = Silence(frames);
  sound.channels[0][0] = sound.channels[1][0] = 1;
  return sound;
}

inline Sound Sine(double hz, int frames, double level = 1) {
  Sound sound = Silence(frames);
  for (int i = 0; i < frames; ++i) {
    sound.channels[0][size_t(i)] = sound.channels[1][size_t(i)] =
        level * std::sin(2 * M_PI * hz * i / kRate);
  }
  return sound;
}

// Takes the sound by value and works in that copy, so the caller's stays as it was. The last piece
// holds the rest: 100 frames are played as 64 and 36.
inline Sound Play(FXBase& pedal, Sound sound, int buffer = 64) {
  for (int i = 0; i < sound.Frames(); i += buffer) {
    pedal.Process(&sound.channels[0][size_t(i)], &sound.channels[1][size_t(i)],
                  std::min(buffer, sound.Frames() - i));
  }
  return sound;
}

// The peak level of one frequency in the left channel's second half.
inline double LevelAt(const Sound& sound, double hz) {
  return sound.LevelAt(hz, 0, sound.Frames() / 2);
}

// A level of 0 gives minus infinity.
inline double Decibels(double level) { return 20 * std::log10(level); }

}  // namespace zarvine
