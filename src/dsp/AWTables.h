#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "dsp/DspTables.h"

namespace zarvine {

constexpr int kSawTables = 130;
constexpr int kSawTableSize = 4096;
constexpr int kCornerTableSize = 2048;

// Which saw tables an oscillator reads at its frequency. Keep one per oscillator, or unison voice,
// and pass it to every AWTables::ReadSaw: it is worked out anew only when the frequency changes.
struct SawMip {
  int index = 0;
  double fraction = 0;  // of the way to table index + 1
  double frequency = -1;

  static SawMip For(double normalizedFrequency) {
    const double f = std::min(0.49, std::max(6.1e-5, normalizedFrequency));
    const double m = std::max(0.0, std::min(128.999, 10 * (FastLog2(f) + 14)));
    return {int(m), m - int(m), normalizedFrequency};
  }

  void Update(double normalizedFrequency) {
    if (normalizedFrequency != frequency) *this = For(normalizedFrequency);
  }
};

// Saws without aliasing, for every pitch, and what other waves need for their corners. One set per
// process, constant once it is there: create it with Instance before audio starts.
class AWTables {
 public:
  // Where the saw tables may come from and go to, so that only the first start computes them.
  struct Files {
    std::vector<std::string> caches;     // read in this order
    std::span<const std::byte> carried;  // the same bytes, inside the program
    std::string written;                 // where to keep computed or carried tables; "" nowhere
  };
  // The usual places in the folders of the factory content and of the user's data.
  static Files FilesIn(const std::string& factoryContent, const std::string& userData);

  // The set of the process. The first call builds it; later ones ignore `files`. Without files
  // nothing is read or written.
  static const AWTables& Instance(const Files& files = {});
  static const AWTables* IfBuilt();  // nullptr before the first Instance; never waits

  explicit AWTables(const Files& files = {});
  AWTables(const AWTables&) = delete;
  AWTables& operator=(const AWTables&) = delete;

  // The rising saw at 0 <= phase < 1 for an oscillator at normalizedFrequency (Hz / sample rate).
  double ReadSaw(double phase, double normalizedFrequency, SawMip& mip) const {
    mip.Update(normalizedFrequency);
    return ReadSaw(phase, mip.index, mip.fraction);
  }
  double ReadSaw(double phase, int mipIndex, double mipFraction) const {
    const double x = phase * kSawTableSize;
    const int i = int(x);
    const double t = x - i;
    const float* low = SawTable(mipIndex) + (i & (kSawTableSize - 1));
    const float* high = low + kSawTableSize;
    const double a = low[0] + (double(low[1]) - low[0]) * t;
    const double b = high[0] + (double(high[1]) - high[0]) * t;
    return a + (b - a) * mipFraction;
  }

  // kSawTableSize values and one more that closes the cycle: every table starts with 0, so the next
  // one's first value serves.
  const float* SawTable(int index) const { return &mSaws[size_t(index) * kSawTableSize]; }

  // Waves with the saw's harmonics that are smooth but for the cycle's start: there the slope of
  // the one and the curvature of the other rise by 1 a cycle. Every wave of straight and bent
  // pieces is a sum of such and saws. Read them as the saws; each table is closed by a value of its
  // own.
  static constexpr int kCornerTableStride = kCornerTableSize + 1;
  const float* SlopeTable(int index) const { return &mSlopes[size_t(index) * kCornerTableStride]; }
  const float* CurveTable(int index) const { return &mCurves[size_t(index) * kCornerTableStride]; }

 private:
  void IntegrateSaws();
  bool LoadSaws(std::span<const std::byte> file);
  bool LoadSaws(const std::string& path);
  void SaveSaws(const std::string& path) const;

  std::unique_ptr<float[], decltype(&std::free)> mSaws;  // and the value that closes the last one
  std::vector<float> mSlopes, mCurves;
};

}  // namespace zarvine
