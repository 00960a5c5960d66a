/*
 * Limits settings to values that the analyser and painter can work with: numbers with a range are
 * clamped, and those with a few fixed choices are moved to one of them.
 */
#include "spectrometer/SpectrometerSettings.h"

#include <algorithm>

#include "spectrometer/SpectrumAnalyzer.h"
#include "spectrometer/SpectrumPalettes.h"

namespace zarvine {

SpectrometerSettings WithinRanges(SpectrometerSettings s) {
  const SpectrometerSettings usual;
  s.window = std::clamp(s.window, 0, kAnalysisWindows - 1);
  if (s.fps != 15 && s.fps != 30 && s.fps != 120) s.fps = usual.fps;
  // Rounds up to a power of two: 3000 becomes 4096, while 9000 stops at 8192.
  int size = 512;
  while (size < s.fftSize && size < 8192) size *= 2;
  s.fftSize = size;
  s.palette = std::clamp(s.palette, 0, kSpectrumPalettes - 1);
  s.resolution = s.resolution <= 512 ? 512 : s.resolution <= 1024 ? 1024 : 2048;
  s.logCurve = std::clamp(s.logCurve, 0.2f, 3.0f);
  s.gating = std::clamp(s.gating, -120.0f, -20.0f);
  s.opacity = std::clamp(s.opacity, 0.0f, 1.0f);
  return s;
}

}  // namespace zarvine
