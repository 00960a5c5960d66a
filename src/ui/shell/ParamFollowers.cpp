// What else in the editor shows the value of a parameter than the controls bound to it.
#include <algorithm>

#include "plugin/Zarvine.h"
#include "ui/main/KeySplitOverlay.h"
#include "ui/main/MobilePianoRollOverlay.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/oscillator/ArpGridControl.h"
#include "ui/routing/OscRoutingOverlay.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

// Switches between notes and seconds or Hertz, in which other parameters are written.
bool TellsTimeInNotes(int param) {
  // Beyond the blocks only the delay's switch matters; folding makes that of any chain count.
  if (param >= kOscillators * kBlockSlots) {
    return ParamIndex::FoldOntoChain1(param) == kParamDelaySync;
  }
  const int slot = param % kBlockSlots;
  // The LFOs' fields repeat every kLfoFields slots, so the remainder finds the sync switch of
  // each.
  const bool isLfo = slot >= kSlotLfo && slot < kSlotArpOn;
  return slot == kSlotArpSync || (isLfo && (slot - kSlotLfo) % kLfoFields == kLfoSync);
}

// Captions that spell out a parameter's value without being bound to it, found by tag.
constexpr struct {
  int param, caption;  // tag
} kWheelCaptions[] = {{kParamPitchBendRange, kTagBendRangeCaption},
                      {kParamModWheelRatio, kTagWheelRatioCaption}};

}  // namespace

// Passes a change on to whatever draws the value without being bound to it. The overlays, displays
// and captions must exist by then; only pianoRollOverlay may be missing. SetDirty(false) asks for
// a redraw without running the control's action, so nothing is written back to the parameter.
void Editor::OnParamChanged(int param, bool byUser) {
  // Previews answer the user's own changes, not those that come from elsewhere.
  if (byUser) envelopePreviews.Show(param);
  if (!routingMatrixOverlay->IsHidden()) routingMatrixOverlay->SetDirty(false);
  // The switch changes how other parameters are written, so their controls need a redraw as well.
  if (TellsTimeInNotes(param)) RedrawAll();
  for (const auto& [shown, caption] : kWheelCaptions) {
    if (param == shown) graphics.GetControlWithTag(caption)->SetDirty(false);
  }
  // What follows indexes by oscillator, which only holds within the blocks.
  if (param >= kOscillators * kBlockSlots) return;
  const size_t oscillator = size_t(param / kBlockSlots);
  const int slot = param % kBlockSlots;
  if (slot == kSlotSolo || slot == kSlotOscOn) RedrawAll();  // shades over the blocks
  const bool inDisplay = slot == kSlotPulseWidth || slot == kSlotPhase ||
                         (slot >= kSlotSampleLoop && slot <= kSlotZeroCrossSnap);
  if (inDisplay) oscillatorDisplays[oscillator]->SetDirty(false);
  if (slot >= kSlotLfo && slot < kSlotArpOn) {
    const auto& displays = envelopePreviews.lfoDisplays[oscillator];
    // The distance from the first LFO slot, divided by the fields per LFO, gives the LFO: with
    // kLfoFields slots behind it, a slot belongs to the second.
    displays[size_t(slot - kSlotLfo) / kLfoFields]->SetDirty(false);
  }
  // Start phases lie apart from the other LFO fields, one slot per LFO, so the distance is the LFO
  // itself.
  if (slot >= kSlotLfoStartPhase && slot < kSlotLfoStartPhase + kLfos) {
    envelopePreviews.lfoDisplays[oscillator][size_t(slot - kSlotLfoStartPhase)]->SetDirty(false);
  }
  if (slot >= kSlotArpSteps && slot < kSlotFxOn) arpGrids[oscillator]->SetDirty(false);
  if (slot >= kSlotSplitOn && slot <= kSlotSplitHigh) {
    keySplitOverlay->SetDirty(false);
    if (pianoRollOverlay) pianoRollOverlay->SetDirty(false);
  }
  // The waveform decides which of the oscillator's controls are there, so a redraw is not enough.
  if (slot == kSlotWaveform) UpdateOscillatorSectionVisibility(int(oscillator));
  constexpr int kShownByLinks[] = {kSlotWaveform, kSlotPulseWidth, kSlotPhase, kSlotDfm,
                                   kSlotAm,       kSlotSendTo,     kSlotBlend, kSlotAfm};
  const bool shown = std::find(std::begin(kShownByLinks), std::end(kShownByLinks), slot) !=
                         std::end(kShownByLinks) ||
                     (slot >= kSlotLfoStartPhase && slot < kSlotLfoStartPhase + kLfos);
  if (shown) macroLinkOverlay->SetDirty(false);
  // Switching an oscillator on or off concerns the routing overlay but not the macro links.
  if (shown || slot == kSlotOscOn) oscRoutingOverlay->SetDirty(false);
}

// Begin and end must come in pairs for a parameter, as the previews are told of both.
void Editor::OnGesture(int param, bool begins) {
  begins ? envelopePreviews.BeginGesture(param) : envelopePreviews.EndGesture(param);
}

}  // namespace zarvine
