// The section of the arpeggiator and its steps.
#include "ui/layout/BlockBuilder.h"
#include "ui/oscillator/ArpGridControl.h"
#include "ui/oscillator/ArpLinkMatrixControl.h"
#include "ui/oscillator/ArpRetrigToggleButton.h"
#include "ui/oscillator/ArpSourceControl.h"
#include "ui/oscillator/CopyButton.h"

namespace zarvine {

namespace {

constexpr float kTop = kSectionTops[kSectionArp];

using Row = BlockBuilder::KnobRow;
const Row kPace[] = {{kSlotArpRate, "Rate", 0, kVioletColour},
                     {kSlotArpSteps, "Steps", 1, kVioletColour},
                     {kSlotArpSwing, "Swing", 2, kVioletColour},
                     {kSlotArpType, "Type", 3, kVioletColour}};

void BuildHeader(BlockBuilder& block, const IRECT& title) {
  const float left = block.left, right = block.right;
  const int o = block.oscillator;
  block.AddPanel({left, kTop, right, kTop + 30}, kArpColour, true);
  block.AddTitle(title, "ARP / SEQ " + std::to_string(o + 1), InkOn(kArpColour));
  const IRECT copy{left + 105, kTop + 6, left + 123, kTop + 24};
  block.Add(new CopyButton(copy, o, CopyButton::kArp), kTagCopyArp + o);

  const struct {
    const char* label;
    float width;
  } sources[] = {{"Length", 74}, {"Note", 60}, {"Velocity", 78}, {"Step", 62}};
  float x = copy.R + 8;
  int source = 0;
  for (const auto& row : sources) {
    block.Add(
        new ArpSourceControl({x, kTop + 5.5f, x + row.width, kTop + 24.5f}, o, source, row.label),
        LfoTag(kTagArpSource, o, source));
    x += row.width + 6;
    ++source;
  }
  const IControl* on =
      block.AddSwitch({right - 72, kTop + 4, right - 20, kTop + 32}, kSlotArpOn, "Off", "On");
  block.AddLamp(*on, block.Param(kSlotArpOn));
}

}  // namespace

void BuildArpSection(BlockBuilder& block) {
  block.section = kSectionArp;
  block.page = PanelPage::kAlways;
  const float left = block.left, right = block.right;
  const int o = block.oscillator;
  const IRECT title{left + 5, kTop + 5, left + 103, kTop + 25};
  BuildHeader(block, title);
  block.AddKnobs(kPace, kTop + 40);

  float y = kTop + 45;
  const auto nextSwitch = [&] {
    const float x = block.Column(4) - 2, top = y;
    y += 31;
    return IRECT{x, top, x + 62, top + 28};
  };
  const auto* sync = block.AddSwitch(nextSwitch(), kSlotArpSync, "Hz", "Sync");
  block.AddLamp(*sync, block.Param(kSlotArpSync), 10);
  const int retrigger = block.Param(kSlotArpRetrigger);
  const IControl* trigger =
      block.Add(new ArpRetrigToggleButton(nextSwitch(), retrigger, ToggleStyle()));
  block.AddLamp(*trigger, retrigger, 10);
  const auto* keyStep = block.AddSwitch(nextSwitch(), kSlotArpKeyStep, "KeySt", "KeySt");
  block.AddLamp(*keyStep, block.Param(kSlotArpKeyStep), 10);

  auto* grid = block.Add(new ArpGridControl({left + 5, kTop + 153, right - 5, kTop + 277}, o));
  block.editor.arpGrids[size_t(o)] = grid;
  block.AddCompanion(*grid, ParamIndex::PerOscStepTrigger(o));

  const char* const randoms[] = {"Rnd Spd", "Rnd Note", "Rnd Len", "Rnd Vel"};
  for (int amount = 0; amount < 4; ++amount) {
    block.AddKnob(ParamIndex::PerOscArpRandom(o, amount), randoms[amount], amount, kTop + 278,
                  kVioletColour);
  }
  block.Add(new ArpLinkMatrixControl(
                {block.Column(4) - 20, kTop + 278, block.Column(4) + 78, kTop + 383}, o),
            kTagArpLinks + o);
  block.EndSection(title, {left, kTop, right, kSectionTops[kBlockSections]});
}

}  // namespace zarvine
