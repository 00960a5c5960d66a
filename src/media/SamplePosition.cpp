#include "media/SamplePosition.h"

#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"

namespace zarvine {

double SamplePosition(const Zarvine& plugin, int oscillator) {
  const ZarvineDSP& engine = plugin.engines[size_t(oscillator)];
  const float playhead = engine.samplePlayhead;
  const bool plays = engine.SoundingPitchClasses() != 0 && playhead >= 0 && playhead <= 1;
  return plays ? playhead : plugin.ParamValue(ParamIndex::Block(oscillator, kSlotPhase)) / 360;
}

}  // namespace zarvine
