// What else in the editor shows the value of a parameter than the controls bound to it.
#include <algorithm>

#include "framework/graphics/IControl.h"
#include "plugin/Zarvine.h"
#include "ui/shell/RedrawControls.h"

namespace zarvine {

void Zarvine::ShowParamChange(int param) {
  if (param >= kOscillators * kBlockSlots) return;
  const int slot = param % kBlockSlots;
  if (slot == kSlotSolo) RedrawAll(*this);
  constexpr int kShownByLinks[] = {kSlotWaveform, kSlotPulseWidth, kSlotPhase, kSlotDfm,
                                   kSlotAm,       kSlotSendTo,     kSlotBlend, kSlotAfm};
  const bool shown = std::find(std::begin(kShownByLinks), std::end(kShownByLinks), slot) !=
                         std::end(kShownByLinks) ||
                     (slot >= kSlotLfoStartPhase && slot < kSlotLfoStartPhase + kLfos);
  if (shown && linkMode.linkOverlay) linkMode.linkOverlay->SetDirty();
}

}  // namespace zarvine
