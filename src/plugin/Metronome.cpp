#include "plugin/Metronome.h"

#include "persistence/ClickSamples.h"
#include "plugin/Zarvine.h"

namespace zarvine {

void Metronome::LoadClickSamples() {
  if (loaded) return;
  accentClick = LoadAccentClick();
  beatClick = LoadBeatClick();
  loaded = true;
}

void Zarvine::RenderMetronome() {}

}  // namespace zarvine
