// The filter's section.
#include "ui/layout/BlockBuilder.h"
#include "ui/oscillator/CopyButton.h"
#include "ui/oscillator/VCFStyleButton.h"

namespace zarvine {

namespace {

using Row = BlockBuilder::KnobRow;
const Row kFilter[] = {{kSlotFilterType, "Type", 0, kBlueColour},
                       {kSlotCutoff, "Cut", 1, kBlueColour},
                       {kSlotResonance, "Reso", 2, kBlueColour},
                       {kSlotFilterVelocity, "Vel", 3, kVioletColour},
                       {kSlotFilterKeyTrack, "Keyt", 4, kVioletColour}};
const Row kEnvelope[] = {{kSlotFilterEnvAmount, "Env", 0, kBlueColour},
                         {kSlotFilterAttack, "A", 1, kBlueColour},
                         {kSlotFilterDecay, "D", 2, kBlueColour},
                         {kSlotFilterSustain, "S", 3, kBlueColour},
                         {kSlotFilterRelease, "R", 4, kBlueColour}};

}  // namespace

void BuildVcfSection(BlockBuilder& block) {
  block.section = kSectionVcf;
  block.page = PanelPage::kAlways;
  const float left = block.left, right = block.right, top = kSectionTops[kSectionVcf];
  const int o = block.oscillator;
  block.AddPanel({left, top, right, top + 30}, kBlueColour);
  const std::string title = "VCF" + std::to_string(o + 1);
  block.AddTitle({left + 5, top + 5, left + 47, top + 25}, title, InkOn(kBlueColour));
  block.Add(new CopyButton({left + 55, top + 6, left + 73, top + 24}, o, CopyButton::kFilter),
            kTagCopyFilter + o);

  const char* const styles[] = {"LDDR", "DIODE", "SVAR", "90DEG"};
  constexpr int kStyles = 4;
  constexpr float kPitch = 75, kWidth = 70;
  for (int style = 0; style < kStyles; ++style) {
    const float x = right - kWidth - kPitch * float(kStyles - 1 - style);
    block.Add(new VCFStyleButton({x, top + 4, x + kWidth, top + 28}, block.Param(kSlotFilterStyle),
                                 style, styles[style]),
              kTagFilterStyle + kStyles * o + style);
  }
  block.AddKnobs(kFilter, top + 40);
  block.AddKnobs(kEnvelope, top + 40 + BlockBuilder::kRowPitch);
  block.EndSection({left + 5, top + 5, left + 47, top + 25},
                   {left, top, right, kSectionTops[kSectionLfo]});
}

}  // namespace zarvine
