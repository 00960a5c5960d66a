/*
 * Turns each analysis into a slice of coloured pixels, one, two or four columns wide. The columns
 * lead from the brightness of the call before to the new one, so Paint keeps its last result and
 * must be called in the order of the sound.
 */
#include "spectrometer/SpectrumPainter.h"

#include <cstddef>
#include <utility>

namespace zarvine {

SpectrumPainter::Size SpectrumPainter::PictureSize(const SpectrometerSettings& settings) {
  return {settings.resolution, settings.resolution == 512 ? 512 : 1024};
}

SpectrumPainter::SpectrumPainter(const SpectrometerSettings& settings, double sampleRate)
    : mAnalyzer(settings, sampleRate, PictureSize(settings).height),
      mColours(MakeSpectrumColours(settings.palette)),
      mColumns(settings.resolution / 512),
      mBrightness(size_t(mAnalyzer.Rows())),
      mBefore(mBrightness.size()) {}

SpectrumAnalyzer::Peak SpectrumPainter::Paint(const float* samples, SpectrumSlice& slice) {
  const SpectrumAnalyzer::Peak peak = mAnalyzer.Analyze(samples, mBrightness.data());
  // The first call has nothing to lead over from, so all its columns are alike.
  if (!std::exchange(mHasBefore, true)) mBefore = mBrightness;
  const int rows = mAnalyzer.Rows();
  slice = {mColumns, rows, std::vector<uint32_t>(size_t(mColumns) * size_t(rows))};
  uint32_t* pixel = slice.pixels.data();
  // Backwards, as brightness starts at the lowest frequency but the slice at the top row.
  for (size_t row = size_t(rows); row-- > 0;) {
    const float from = mBefore[row], step = (mBrightness[row] - from) / float(mColumns);
    // Four columns lie at 1/4, 1/2, 3/4 and 1 of the way, so the last shows the new analysis
    // itself.
    for (int i = 1; i <= mColumns; ++i) {
      *pixel++ = mColours[size_t((from + float(i) * step) * 255 + 0.5f)];
    }
  }
  std::swap(mBefore, mBrightness);
  return peak;
}

}  // namespace zarvine
