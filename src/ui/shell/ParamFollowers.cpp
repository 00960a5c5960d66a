// What else in the editor shows the value of a parameter than the controls bound to it.
#include <algorithm>

#include "plugin/Zarvine.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/oscillator/ArpGridControl.h"
#include "ui/routing/OscRoutingOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// Switches between notes and seconds or Hertz, in which other parameters are written.
bool TellsTimeInNotes(int param) {
  if (param >= kOscillators * kBlockSlots) {
    return ParamIndex::FoldOntoChain1(param) == kParamDelaySync;
  }
  const int slot = param % kBlockSlots;
  const bool isLfo = slot >= kSlotLfo && slot < kSlotArpOn;
  return slot == kSlotArpSync || (isLfo && (slot - kSlotLfo) % kLfoFields == kLfoSync);
}

}  // namespace

void Zarvine::ShowParamChange(int param, bool byUser) {
  if (!editor) return;
  if (byUser) editor->envelopePreviews.Show(param);
  if (!editor->routingMatrix->IsHidden()) editor->routingMatrix->SetDirty(false);
  if (TellsTimeInNotes(param)) editor->RedrawAll();
  if (param >= kOscillators * kBlockSlots) return;
  const int slot = param % kBlockSlots;
  if (slot == kSlotSolo || slot == kSlotOscOn) editor->RedrawAll();  // shades over the blocks
  const bool inDisplay = slot == kSlotPulseWidth || slot == kSlotPhase ||
                         (slot >= kSlotSampleLoop && slot <= kSlotZeroCrossSnap);
  if (inDisplay) editor->oscillatorDisplays[size_t(param / kBlockSlots)]->SetDirty(false);
  if (slot >= kSlotLfo && slot < kSlotArpOn) {
    const auto& displays = editor->envelopePreviews.lfoDisplays[size_t(param / kBlockSlots)];
    displays[size_t(slot - kSlotLfo) / kLfoFields]->SetDirty(false);
  }
  if (slot >= kSlotLfoStartPhase && slot < kSlotLfoStartPhase + kLfos) {
    const auto& displays = editor->envelopePreviews.lfoDisplays[size_t(param / kBlockSlots)];
    displays[size_t(slot - kSlotLfoStartPhase)]->SetDirty(false);
  }
  if (slot >= kSlotArpSteps && slot < kSlotFxOn) {
    editor->arpGrids[size_t(param / kBlockSlots)]->SetDirty(false);
  }
  if (slot == kSlotWaveform) editor->UpdateOscillatorSectionVisibility(param / kBlockSlots);
  constexpr int kShownByLinks[] = {kSlotWaveform, kSlotPulseWidth, kSlotPhase, kSlotDfm,
                                   kSlotAm,       kSlotSendTo,     kSlotBlend, kSlotAfm};
  const bool shown = std::find(std::begin(kShownByLinks), std::end(kShownByLinks), slot) !=
                         std::end(kShownByLinks) ||
                     (slot >= kSlotLfoStartPhase && slot < kSlotLfoStartPhase + kLfos);
  if (shown) editor->macroLinks->SetDirty(false);
  if (shown || slot == kSlotOscOn) editor->oscRouting->SetDirty(false);
}

void Zarvine::ShowGesture(int param, bool begins) {
  if (!editor) return;
  if (begins) {
    editor->envelopePreviews.BeginGesture(param);
  } else {
    editor->envelopePreviews.EndGesture(param);
  }
}

}  // namespace zarvine
