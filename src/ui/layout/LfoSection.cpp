// The section of the four LFOs, a page each.
#include "engine/ModSources.h"
#include "ui/kit/SourceColours.h"
#include "ui/layout/BlockBuilder.h"
#include "ui/oscillator/CopyButton.h"
#include "ui/oscillator/LFOContainer.h"
#include "ui/oscillator/LFONoiseSeedButton.h"
#include "ui/oscillator/LFORetrigToggleButton.h"
#include "ui/oscillator/LFOTabSelector.h"
#include "ui/oscillator/LfoDisplayControl.h"
#include "ui/oscillator/WaveformMarkerControl.h"
#include "ui/oscillator/WaveformMenu.h"
#include "ui/oscillator/WaveformMirrorButton.h"
#include "ui/oscillator/WaveformPencilButton.h"
#include "ui/oscillator/WaveformPreviewControl.h"

namespace zarvine {

namespace {

// Fills one oscillator's LFO section through the BlockBuilder it is given. BuildLfoSection sets
// the section and the always-shown page, adds header, container and tabs, then calls BuildPage for
// each LFO, which moves block.page to that LFO's own page before adding its knobs, switches and
// waveform display. The page is state that applies to the controls added next, so it has to be set
// before them. Vertical places count from kTop, so the section moves with its entry in
// kSectionTops.
constexpr float kTop = kSectionTops[kSectionLfo];

struct LfoKnob {
  LfoField field;
  const char* caption;
  int column;
  IColor colour;
};
// Stops at column 1, because in this row column 2 holds the switches and columns 3 and 4 the
// display.
const LfoKnob kMotion[] = {{kLfoGain, "Gain", 0, kPinkColour}, {kLfoRate, "Rate", 1, kPinkColour}};
const LfoKnob kEnvelope[] = {{kLfoEnvAmount, "Env", 0, kBlueColour},
                             {kLfoAttack, "A", 1, kPinkColour},
                             {kLfoDecay, "D", 2, kPinkColour},
                             {kLfoSustain, "S", 3, kPinkColour},
                             {kLfoRelease, "R", 4, kPinkColour}};

void BuildPage(BlockBuilder& block, int lfo) {
  const int o = block.oscillator, wave = block.Param(LfoSlot(lfo, kLfoWave));
  block.page = LfoPage(lfo);
  for (const LfoKnob& row : kMotion) {
    block.AddKnob({LfoSlot(lfo, row.field), row.caption, row.column, row.colour}, kTop + 40);
  }
  for (const LfoKnob& row : kEnvelope) {
    block.AddKnob({LfoSlot(lfo, row.field), row.caption, row.column, row.colour}, kTop + 153);
  }

  float y = kTop + 40;
  // Each call hands out a place and moves y on by 33, so the 28 high switches start at kTop + 40,
  // + 73 and + 106 with gaps of 5. The order of the calls is the order on screen.
  const auto nextSwitch = [&] {
    const float x = block.Column(2) - 2, top = y;
    y += 33;
    return IRECT{x, top, x + 62, top + 28};
  };
  const auto* sync = block.AddSwitch(nextSwitch(), LfoSlot(lfo, kLfoSync), "Hz", "Sync");
  // The -1 stands where the other lamps pass a parameter, so this one follows none and carries a
  // tag instead.
  block.AddLamp(*sync, -1, 12, LfoTag(kTagLfoSyncLed, o, lfo));  // blinks with the LFO
  const int retrigger = block.Param(LfoSlot(lfo, kLfoRetrigger));
  const IControl* retrig =
      block.Add(new LFORetrigToggleButton(nextSwitch(), retrigger, ToggleStyle()));
  block.AddLamp(*retrig, retrigger);
  const auto* hold = block.AddSwitch(nextSwitch(), kSlotLfoHold + lfo, "Hold", "Hold");
  block.AddLamp(*hold, block.Param(kSlotLfoHold + lfo));

  const IRECT r{block.Column(3) - 10, kTop + 40, block.Column(4) + 68, kTop + 144};
  Editor& editor = block.editor;
  // Filed by oscillator and LFO, so both numbers count from 0 and must stay within the arrays.
  editor.envelopePreviews.lfoDisplays[size_t(o)][size_t(lfo)] =
      block.Add(new LfoDisplayControl(r, o, lfo));
  block.Add(new WaveformMenu(r, wave));
  const auto button = [&r](int place) { return BlockBuilder::DisplayButton(r, place); };
  constexpr auto kButtons = BlockBuilder::kButtons;
  block.Add(new CopyButton(button(0), o, CopyButton::kShape, lfo), LfoTag(kTagCopyLfoWave, o, lfo),
            kButtons);
  block.Add(new WaveformMirrorButton(button(1), o, lfo), LfoTag(kTagLfoMirror, o, lfo), kButtons);
  block.Add(new LFONoiseSeedButton(button(2), o, lfo), LfoTag(kTagLfoNoiseSeed, o, lfo), kButtons);
  block.Add(new WaveformPencilButton(button(3), o, lfo, WaveformPencilButton::kDrawLfo),
            LfoTag(kTagLfoPencil, o, lfo), kButtons);
  // Start phase, like hold, takes consecutive slots, one per LFO, instead of going through
  // LfoSlot.
  const int phase = block.Param(kSlotLfoStartPhase + lfo);
  auto* marker = block.Add(new WaveformMarkerControl(r, phase, ModSourceColour(kSourceLfo + lfo)),
                           kNoTag, BlockBuilder::kMarkers);
  block.AddCompanion(*marker, phase);
  block.Add(new WaveformPreviewControl(r, o, lfo), kNoTag, BlockBuilder::kPreviews);
}

}  // namespace

void BuildLfoSection(BlockBuilder& block) {
  block.section = kSectionLfo;
  block.page = PanelPage::kAlways;
  const float left = block.left, right = block.right;
  const int o = block.oscillator;
  block.AddPanel({left, kTop, right, kTop + 30}, kLfoColour, true);
  const IRECT title{left + 5, kTop + 5, left + 47, kTop + 25};
  block.AddTitle(title, "LFO" + std::to_string(o + 1), InkOn(kLfoColour));
  block.Add(new CopyButton({left + 49, kTop + 6, left + 67, kTop + 24}, o, CopyButton::kLfos),
            kTagCopyLfos + o);
  block.Add(new LFOContainer({left, kTop + 30, right, kSectionTops[kSectionMidi]}, o));
  block.Add(new LFOTabSelector({left + 90, kTop, right, kTop + 30}, o), kTagLfoTabs + o);
  for (int lfo = 0; lfo < kLfos; ++lfo) BuildPage(block, lfo);
  block.EndSection(title, {left, kTop, right, kSectionTops[kSectionMidi]});
}

}  // namespace zarvine
