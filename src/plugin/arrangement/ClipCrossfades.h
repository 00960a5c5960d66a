#pragma once

#include <vector>

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// What a clip does where another one of its track sounds at the same time.
struct FadeWindow {
  enum Type : int {
    kFadeIn,
    kFadeOut,
    kDip,    // makes room for a clip inside it
    kSwell,  // that clip
    kHalf,   // both are in the same place
  };

  double start = 0, end = 0;  // beats
  int type = kFadeIn;

  float GainAt(double beat) const;  // 1 outside
};

// For each clip of the track its windows; its gain is their product.
std::vector<std::vector<FadeWindow>> BuildClipCrossfades(const AudioTrackSlot& track);

}  // namespace zarvine
