// The pedal board: a card for each node of the pedals' routing.
#include <string>

#include "engine/ParamIndex.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/FXClippedLabel.h"
#include "ui/kit/FxPedalStyle.h"
#include "ui/kit/PedalCard.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/routing/FXRoutingMatrixSlot.h"
#include "ui/routing/FXScrollbarsDrawer.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

void AddPedal(Editor& editor, FxNodeId node, const std::string& name,
              const std::vector<PedalKnob>& knobs) {
  IGraphics& graphics = editor.graphics;
  FXOverlay::Card card;
  card.node = node;
  card.body = graphics.AttachControl(new FXPedalBody({}, node, name, GetFxPedalStyle(node).colour));
  card.label = graphics.AttachControl(new FXClippedLabel({}, "Routing matrix:", Bold(12, kWhite)));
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
  editor.fxOverlay->AddPedal(std::move(card));
}

}  // namespace

void Editor::BuildFxOverlay() {
  fxOverlay = AttachOverlay(new FXOverlay({}));
  for (int o = 0; o < kOscillators; ++o) {
    AddPedal(*this, GetFxNodeId(kPedalVolume, o), "Volume " + std::to_string(o + 1), {});
  }
  int type = 0;
  for (const PedalPanel& pedal : GetPedalPanels()) {
    for (int chain = 0; chain < kFxChains; ++chain) {
      const std::string number = chain == 0 ? "" : " " + std::to_string(chain + 1);
      AddPedal(*this, GetFxNodeId(type, chain), pedal.name + number, pedal.knobs);
    }
    ++type;
  }
  fxOverlay->SetDrawer(graphics.AttachControl(new FXScrollbarsDrawer({})));
  fxOverlay->Hide(true);
}

}  // namespace zarvine
