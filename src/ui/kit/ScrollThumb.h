#pragma once

#include <algorithm>

namespace zarvine {

// Where a scroll bar's thumb lies on its track.
struct ScrollThumb {
  float start = 0, length = 0;
};

// `hidden`: how much doesn't fit into the view, which is as long as the track; more than 0.
inline ScrollThumb FindScrollThumb(float track, float hidden, float offset) {
  constexpr float kShortest = 42;
  const float length = std::max(kShortest, track * track / (track + hidden));
  return {std::max(0.0f, track - length) * std::clamp(offset / hidden, 0.0f, 1.0f), length};
}

// The offset for a thumb that was dragged to `start`.
inline float OffsetOfThumb(float track, float hidden, float start) {
  const float way = track - FindScrollThumb(track, hidden, 0).length;
  return way > 0 ? hidden * std::clamp(start / way, 0.0f, 1.0f) : 0;
}

}  // namespace zarvine
