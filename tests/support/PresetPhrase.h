#pragma once

#include <string>

#include "plugin/Zarvine.h"
#include "support/Sound.h"

// How presets are judged: each plays the same phrase. C, then a chord; Bass and Leads play its keys
// one after another, Bass an octave lower. Eight seconds of rest follow.
struct PresetPhrase {
  Sound sound;  // the master, 48 kHz
  bool isSong = false;
  int end = kLastKeyUp;  // of what is played; then it rests
  double cost = 0;       // of a core while it plays; 1 is all of it

  static constexpr int kSecond = 48000, kLastKeyUp = 4 * kSecond;
};

// A preset, or the text of one. Throws std::runtime_error when it can't be read.
void LoadPreset(const std::string& file, zarvine::Zarvine& synth);

// The name of the file's folder decides how it plays. A macro, 0 to 7, can be turned first.
PresetPhrase PlayPresetPhrase(const std::string& file, int macro = 0, double turned = 0);

struct SoundFigures {
  double loudness;  // ITU-R BS.1770, LUFS
  double peak;      // dB of full scale, like the following
  double constant;  // the largest mean of a second
  double click;     // the steepest step where it begins or ends, beyond those of its own wave
  double rest;      // 8 s after the last key
};
SoundFigures MeasurePhrase(const PresetPhrase& phrase);

double Loudness(const Sound& sound);  // of the first two channels at 48 kHz

// What macros are to move.
struct SoundCharacter {
  double brightness;  // the middle of its spectrum, octaves above 1 kHz
  double length;      // seconds after the last key until it is 50 dB below its peak
  double width;       // the sides beside the middle, dB
};
SoundCharacter DescribePhrase(const Sound& sound);

// Time from left to right, with a line each second. Above, the wave. Below, 30 Hz to 24 kHz, an
// octave as high as the other, with lines at 100 Hz, 1, 10 and 15 kHz; white is loud, black -100
// dB.
bool DrawSpectrogram(const Sound& sound, const std::string& pngFile);
