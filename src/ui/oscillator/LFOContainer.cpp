#include "ui/oscillator/LFOContainer.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/SourceColours.h"
#include "ui/shell/Editor.h"

namespace zarvine {

LFOContainer::LFOContainer(const IRECT& r, int oscillator) : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void LFOContainer::Draw(IGraphics& g) {
  const int lfo = PluginOf(*this).panels.selectedLfoTab[size_t(mOscillator)];
  const IColor colour = ModSourceColour(kSourceLfo + lfo);
  g.FillRect(IColor::Opaque(colour.R / 3, colour.G / 3, colour.B / 3), mRECT);
}

}  // namespace zarvine
