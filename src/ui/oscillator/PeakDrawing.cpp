#include "ui/oscillator/PeakDrawing.h"

#include <algorithm>

namespace zarvine {

void FillPeaks(IGraphics& g, const std::vector<PeakRange>& peaks, float left, float middle,
               float reach, const IColor& colour) {
  if (peaks.empty()) return;
  constexpr float kThinnest = 1.5f;
  std::vector<PeakRange> edges;  // on the screen: `min` is the upper one
  edges.reserve(peaks.size());
  for (size_t i = 0; i < peaks.size(); ++i) {
    const PeakRange next = peaks[std::min(i + 1, peaks.size() - 1)];
    // Up to where the next column begins, or steep parts would have gaps. What is above full scale
    // would paint over what stands beside it.
    const float highest = std::clamp(std::max(peaks[i].max, next.min), -1.0f, 1.0f);
    const float lowest = std::clamp(std::min(peaks[i].min, next.max), -1.0f, 1.0f);
    const float y = middle - reach * (highest + lowest) / 2;
    const float half = std::max(reach * (highest - lowest), kThinnest) / 2;
    edges.push_back({y - half, y + half});
  }
  g.PathMoveTo(left, edges[0].min);
  for (size_t i = 1; i < edges.size(); ++i) g.PathLineTo(left + float(i), edges[i].min);
  for (size_t i = edges.size(); i-- > 0;) g.PathLineTo(left + float(i), edges[i].max);
  g.PathClose();
  g.PathFill(colour);
}

}  // namespace zarvine
