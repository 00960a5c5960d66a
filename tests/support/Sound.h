#pragma once

#include <string>
#include <vector>

// Rendered sound and what tests want to know of it. Ranges are frames; `to` -1 is the end.
struct Sound {
  double rate = 48000;
  std::vector<std::vector<double>> channels;  // the buses one after the other

  int Frames() const { return channels.empty() ? 0 : int(channels[0].size()); }
  double Peak(int channel = 0, int from = 0, int to = -1) const;
  double Rms(int channel = 0, int from = 0, int to = -1) const;
  // The first frame louder than the threshold; -1 in silence.
  int FirstSound(int channel = 0, double threshold = 1e-9) const;
  // Hz of a sound whose wave crosses zero once upwards in each period; 0 without two crossings.
  double Frequency(int channel = 0, int from = 0, int to = -1) const;
  // The peak level of one frequency.
  double LevelAt(double hz, int channel = 0, int from = 0, int to = -1) const;
  // Clicks are steps between two samples, and bends, which the wave itself hides less.
  double SteepestStep(int channel = 0, int from = 0, int to = -1) const;
  double SharpestBend(int channel = 0, int from = 0, int to = -1) const;

  void Append(const Sound& next);  // what was rendered after it
  std::vector<float> Interleaved() const;
  static Sound Load(const std::string& path);  // of any format; throws when it can't be read
  // All channels as 32-bit floats, to listen to. False when the file can't be written.
  bool SaveWav(const std::string& path) const;
};
