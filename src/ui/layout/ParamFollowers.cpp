// What else in the editor shows the value of a parameter than the controls bound to it.
#include <algorithm>

#include "plugin/Zarvine.h"
#include "ui/main/KeySplitOverlay.h"
#include "ui/main/MobilePianoRollOverlay.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/oscillator/ArpGridControl.h"
#include "ui/oscillator/CustomWaveEditor.h"
#include "ui/routing/OscRoutingOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/ControlTags.h"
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

constexpr struct {
  int param, caption;  // tag
} kWheelCaptions[] = {{kParamPitchBendRange, kTagBendRangeCaption},
                      {kParamModWheelRatio, kTagWheelRatioCaption}};

// The LFO that an oscillator's slot belongs to, -1 none.
int LfoOf(int slot) {
  if (slot >= kSlotLfo && slot < kSlotArpOn) return (slot - kSlotLfo) / kLfoFields;
  const int phase = slot - kSlotLfoStartPhase;
  return phase >= 0 && phase < kLfos ? phase : -1;
}

bool IsInOscillatorDisplay(int slot) {
  return slot == kSlotPulseWidth || slot == kSlotPhase ||
         (slot >= kSlotSampleLoop && slot <= kSlotZeroCrossSnap);
}

// What tells where the rings of links and the lines between oscillators are drawn.
bool MovesLinkDrawings(int slot) {
  constexpr int kSlots[] = {kSlotWaveform, kSlotPulseWidth, kSlotPhase, kSlotDfm,
                            kSlotAm,       kSlotSendTo,     kSlotBlend, kSlotAfm};
  return std::find(std::begin(kSlots), std::end(kSlots), slot) != std::end(kSlots) ||
         (slot >= kSlotLfoStartPhase && slot < kSlotLfoStartPhase + kLfos);
}

void FollowSlot(Editor& editor, int oscillator, int slot) {
  const size_t o = size_t(oscillator);
  if (slot == kSlotSolo || slot == kSlotOscOn) editor.RedrawAll();  // shades over the blocks
  if (IsInOscillatorDisplay(slot)) editor.oscillatorDisplays[o]->SetDirty(false);
  if (const int lfo = LfoOf(slot); lfo >= 0) {
    editor.envelopePreviews.lfoDisplays[o][size_t(lfo)]->SetDirty(false);
  }
  if (slot >= kSlotArpSteps && slot < kSlotFxOn) editor.arpGrids[o]->SetDirty(false);
  if (slot >= kSlotSplitOn && slot <= kSlotSplitHigh) {
    editor.keySplitOverlay->SetDirty(false);
    if (editor.pianoRollOverlay) editor.pianoRollOverlay->SetDirty(false);
  }
  if (slot == kSlotWaveform) editor.UpdateOscillatorSectionVisibility(oscillator);
  if (MovesLinkDrawings(slot)) editor.macroLinkOverlay->SetDirty(false);
  if (MovesLinkDrawings(slot) || slot == kSlotOscOn) editor.oscRoutingOverlay->SetDirty(false);
}

}  // namespace

void Editor::OnParamChanged(int param, bool byUser) {
  if (byUser) envelopePreviews.Show(param);
  if (!routingMatrixOverlay->IsHidden()) routingMatrixOverlay->SetDirty(false);
  if (TellsTimeInNotes(param)) RedrawAll();
  customWaveEditor->FollowWave(param);
  for (const auto& [shown, caption] : kWheelCaptions) {
    if (param == shown) graphics.GetControlWithTag(caption)->SetDirty(false);
  }
  if (param < kOscillators * kBlockSlots) {
    FollowSlot(*this, param / kBlockSlots, param % kBlockSlots);
  }
}

void Editor::OnGesture(int param, bool begins) {
  begins ? envelopePreviews.BeginGesture(param) : envelopePreviews.EndGesture(param);
}

}  // namespace zarvine
