#pragma once

namespace zarvine {

// What the user chose for the spectrometer. It stays from one start to the next.
struct SpectrometerSettings {
  int window = 0;         // see GetWindowShortName
  int fps = 60;           // columns of sound a second: 15, 30, 60 or 120
  int fftSize = 4096;     // samples in one analysis: a power of two from 512 to 8192
  int palette = 0;        // see MakeSpectrumColours
  int resolution = 1024;  // columns of the picture: 512, 1024 or 2048
  float logCurve = 1;     // bends the frequency axis, 0.2 to 3
  float gating = -90;     // dB, -120 to -20; what is quieter stays dark
  float opacity = 1;      // of the ground behind the picture, 0 to 1

  bool operator==(const SpectrometerSettings&) const = default;
};

// With the nearest values that there are; the file may hold anything.
SpectrometerSettings WithinRanges(SpectrometerSettings settings);

}  // namespace zarvine
