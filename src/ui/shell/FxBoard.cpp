// The pedal board: a card for each node of the pedals' routing.
#include <string>

#include "engine/ParamIndex.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/FXClippedLabel.h"
#include "ui/kit/FxPedalStyle.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/routing/FXRoutingMatrixSlot.h"
#include "ui/routing/FXScrollbarsDrawer.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

struct PedalKnob {
  int param;  // in chain 1
  const char* label;
  bool bipolar = false;
};
struct PedalCard {
  const char* name;
  std::vector<PedalKnob> knobs;
};

const std::vector<PedalCard>& PedalCards() {
  static const std::vector<PedalCard> types = {
      {"EQ",
       {{2214, "Slope"},
        {2215, "Low", true},
        {2216, "Mid", true},
        {2217, "High", true},
        {2218, "Mix"}}},
      {"Distortion",
       {{2219, "Drive"},
        {2220, "Bias", true},
        {2221, "Type"},
        {2222, "Tone"},
        {2223, "Volume"},
        {2224, "Mix"}}},
      {"Bitcrusher",
       {{2225, "Bits"}, {2226, "Samples"}, {2227, "Jitter"}, {2228, "Mod"}, {2229, "Mix"}}},
      {"Compressor",
       {{2230, "Thresh"}, {2231, "Ratio"}, {2232, "Atk"}, {2233, "Rel"}, {2234, "Mix"}}},
      {"Phaser", {{2235, "Rate"}, {2236, "Depth"}, {2237, "Fdbk"}, {2238, "Mix"}}},
      {"Flanger", {{2239, "Rate"}, {2240, "Depth"}, {2241, "Fdbk"}, {2242, "Mix"}}},
      {"Chorus", {{2243, "Rate"}, {2244, "Depth"}, {2245, "Dly"}, {2246, "Voices"}, {2247, "Mix"}}},
      {"Filter",
       {{2248, "Cutoff"}, {2249, "Reso"}, {2250, "Type"}, {2251, "Style"}, {2252, "Mix"}}},
      {"Delay",
       {{2253, "Time 1"},
        {2254, "Time 2"},
        {2255, "Fdbk"},
        {2257, "Sync"},
        {2258, "Mode"},
        {2256, "Mix"}}},
      {"Reverb",
       {{2259, "Decay"},
        {2260, "Size"},
        {2261, "Mix"},
        {2262, "Damp"},
        {2263, "Type"},
        {2264, "PreDly"},
        {2265, "Diff"},
        {2266, "ModSpeed"},
        {2267, "ModDepth"},
        {2268, "Width"},
        {2269, "Tab"}}}};
  return types;
}

IVStyle PedalKnobStyle() {
  IVStyle style;
  style.labelText = {.size = 13, .colour = IColor::Opaque(200, 200, 200), .font = "Roboto-Bold"};
  style.valueText = {.size = 18, .colour = IColor::Opaque(220, 220, 220)};
  return style;
}

void AddPedal(Editor& editor, FxNodeId node, const std::string& name,
              const std::vector<PedalKnob>& knobs) {
  IGraphics& graphics = editor.graphics;
  FXOverlay::Card card;
  card.node = node;
  card.body = graphics.AttachControl(new FXPedalBody({}, node, name, GetFxPedalStyle(node).colour));
  card.label = graphics.AttachControl(new FXClippedLabel(
      {}, "Routing matrix:",
      {.size = 12, .colour = IColor::Opaque(255, 255, 255), .font = "Roboto-Bold"}));
  for (int o = 0; o < kOscillators; ++o) {
    // Without tags: their numbers would be those of other controls.
    card.cells.push_back(graphics.AttachControl(new FXRoutingMatrixSlot(
        {}, ParamIndex::RoutingMatrixParam(node, o), o, IsVolumeNode(node))));
  }
  for (const PedalKnob& row : knobs) {
    const int param = ParamIndex::FxParamForRow(node, row.param);
    auto* knob =
        new ModulatableKnob({}, param, row.label, PedalKnobStyle(), ModulatableKnob::kPedal);
    if (row.bipolar) knob->mAnchorAngle = 0;
    card.knobs.push_back(graphics.AttachControl(knob));
    card.companions.push_back(graphics.AttachControl(new ModMultiplierKnob({}, param)));
  }
  editor.fxBoard->AddPedal(std::move(card));
}

}  // namespace

void Editor::BuildFxBoard() {
  fxBoard = AttachOverlay(new FXOverlay({}));
  for (int o = 0; o < kOscillators; ++o) {
    AddPedal(*this, GetFxNodeId(kPedalVolume, o), "Volume " + std::to_string(o + 1), {});
  }
  int type = 0;
  for (const PedalCard& pedal : PedalCards()) {
    for (int chain = 0; chain < kFxChains; ++chain) {
      const std::string number = chain == 0 ? "" : " " + std::to_string(chain + 1);
      AddPedal(*this, GetFxNodeId(type, chain), pedal.name + number, pedal.knobs);
    }
    ++type;
  }
  fxBoard->SetDrawer(graphics.AttachControl(new FXScrollbarsDrawer({})));
  fxBoard->Hide(true);
}

}  // namespace zarvine
