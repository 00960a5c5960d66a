#include "ui/oscillator/WaveformMenu.h"

#include "dsp/Slots.h"
#include "ui/kit/PlainLook.h"

namespace zarvine {

WaveformMenu::WaveformMenu(const IRECT& r, int param) : IControl(r, param) {}

void WaveformMenu::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

std::string WaveformMenu::HintTextAt(float, float) const {
  return GetParamIdx() % kBlockSlots == kSlotWaveform
             ? "OSC Waveform: Displays the oscillator shape or loaded sample. Click to choose a "
               "waveform or sample; use the edit button to open its editor."
             : "LFO Waveform: Displays this LFO's shape. Click to choose a waveform; use the edit "
               "button to draw a custom shape.";
}

}  // namespace zarvine
