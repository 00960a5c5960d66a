#pragma once

#include "fxedition/plugin/ZarvineFX.h"

namespace fxedition {

// What of a block a control belongs to. Vocoder and drive take the place of the main controls.
enum BlockPage : int {
  kPageAlways,
  kPageMain,
  kPageVocoder,
  kPageDrive,
  kPageLfo,  // + LFO: beside the main controls, while its tab is chosen
};

inline BlockPage LfoPage(int lfo) { return BlockPage(kPageLfo + lfo); }

inline bool IsPageShown(const ZarvineFX& effects, int block, int page) {
  const bool drive = effects.driveCrushView >> block & 1;
  const bool vocoder = !drive && effects.vocoderView >> block & 1;
  if (page == kPageAlways) return true;
  if (page == kPageDrive) return drive;
  if (page == kPageVocoder) return vocoder;
  if (drive || vocoder) return false;
  return page == kPageMain || effects.lfoTabPage[size_t(block)] == page - kPageLfo;
}

}  // namespace fxedition
