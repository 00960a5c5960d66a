#include "plugin/Metronome.h"

#include "plugin/Zarvine.h"

namespace zarvine {

void Metronome::LoadClickSamples() {}

void Zarvine::RenderMetronome() {}

}  // namespace zarvine
