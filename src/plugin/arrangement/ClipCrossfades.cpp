#include "plugin/arrangement/ClipCrossfades.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

struct Span {
  double start, end;
};

// What the first of two overlapping clips does; the second does the opposite.
FadeWindow::Type FadeOfFirst(const Span& a, const Span& b) {
  if (a.start == b.start && a.end == b.end) return FadeWindow::kHalf;
  if (b.start > a.start && b.end < a.end) return FadeWindow::kDip;
  if (b.start < a.start && b.end > a.end) return FadeWindow::kSwell;
  const bool aIsFirst = b.start > a.start || (b.start == a.start && b.end > a.end);
  return aIsFirst ? FadeWindow::kFadeOut : FadeWindow::kFadeIn;
}

FadeWindow::Type Opposite(FadeWindow::Type type) {
  switch (type) {
    case FadeWindow::kFadeIn:
      return FadeWindow::kFadeOut;
    case FadeWindow::kFadeOut:
      return FadeWindow::kFadeIn;
    case FadeWindow::kDip:
      return FadeWindow::kSwell;
    case FadeWindow::kSwell:
      return FadeWindow::kDip;
    case FadeWindow::kHalf:
      break;
  }
  return type;
}

}  // namespace

float FadeWindow::GainAt(double beat) const {
  if (!(beat >= start && beat <= end && start < end)) return 1;
  if (type == kHalf) return 0.5f;
  double x = (beat - start) / (end - start);
  if (type == kDip || type == kSwell) x = 2 * std::min(x, 1 - x);
  const double rise = std::expm1(3 * x), fall = std::expm1(3 * (1 - x));
  const double gain = rise / (rise + fall);
  return float(type == kFadeOut || type == kDip ? 1 - gain : gain);
}

std::vector<std::vector<FadeWindow>> BuildClipCrossfades(const AudioTrackSlot& track) {
  const std::vector<SeqItem>& clips = track.clips;
  std::vector<std::vector<FadeWindow>> fades(clips.size());
  const auto spanOf = [&](size_t i) { return Span{clips[i].start, clips[i].End()}; };
  for (size_t i = 0; i < clips.size(); ++i) {
    if (clips[i].filePath.empty()) continue;
    const Span a = spanOf(i);
    for (size_t j = i + 1; j < clips.size(); ++j) {
      const Span b = spanOf(j);
      const double start = std::max(a.start, b.start), end = std::min(a.end, b.end);
      if (start >= end || clips[j].filePath.empty()) continue;
      const FadeWindow::Type type = FadeOfFirst(a, b);
      fades[i].push_back({start, end, type});
      fades[j].push_back({start, end, Opposite(type)});
    }
  }
  return fades;
}

}  // namespace zarvine
