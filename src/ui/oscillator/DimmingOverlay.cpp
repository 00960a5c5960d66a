#include "ui/oscillator/DimmingOverlay.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

DimmingOverlay::DimmingOverlay(const IRECT& r, int oscillator)
    : IControl(r, ParamIndex::Block(oscillator, kSlotOscOn)), mOscillator(oscillator) {
  mIgnoreMouse = true;
  mPaintedOnly = true;
}

void DimmingOverlay::Draw(IGraphics& g) {
  constexpr IColor kUnheard{150, 0, 0, 0}, kNotSoloed{120, 0, 0, 0};
  const Zarvine& plugin = PluginOf(*this);
  if (GetValue() < 0.5) return g.FillRect(kUnheard, mRECT);
  const PanelState& panels = plugin.panels;
  if (panels.focusedOscillator >= 0 && !(panels.focusMask >> mOscillator & 1)) {
    g.FillRect(kUnheard, mRECT);
  }
  bool anySolo = false;
  for (int o = 0; o < kOscillators; ++o) {
    const bool solo = plugin.ParamValue(ParamIndex::Block(o, kSlotSolo)) >= 0.5;
    if (solo && o == mOscillator) return;
    anySolo |= solo;
  }
  if (anySolo) g.FillRect(kNotSoloed, mRECT);
}

}  // namespace zarvine
