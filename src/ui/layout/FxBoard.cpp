// The pedal board: a card for each node of the pedals' routing.
#include "engine/ParamIndex.h"
#include "engine/fx/PedalNames.h"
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

void AddPedal(Editor& editor, FxNodeId node) {
  IGraphics& graphics = editor.graphics;
  FXOverlay::Card card;
  card.node = node;
  card.body = graphics.AttachControl(
      new FXPedalBody({}, node, PedalName(node), GetFxPedalStyle(node).colour));
  card.label = graphics.AttachControl(new FXClippedLabel({}, "Routing matrix:", Bold(12, kWhite)));
  for (int o = 0; o < kOscillators; ++o) {
    // Without tags: their numbers would be those of other controls.
    card.cells.push_back(graphics.AttachControl(new FXRoutingMatrixSlot(
        {}, ParamIndex::RoutingMatrixParam(node, o), o, IsVolumeNode(node))));
  }
  for (const PedalKnob& row : GetPedalKnobs(GetFxNodePedalType(node))) {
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
  for (int o = 0; o < kOscillators; ++o) AddPedal(*this, GetFxNodeId(kPedalVolume, o));
  for (int type = 0; type < kPedalTypes; ++type) {
    for (int chain = 0; chain < kFxChains; ++chain) AddPedal(*this, GetFxNodeId(type, chain));
  }
  fxOverlay->SetDrawer(graphics.AttachControl(new FXScrollbarsDrawer({})));
  fxOverlay->Hide(true);
}

}  // namespace zarvine
