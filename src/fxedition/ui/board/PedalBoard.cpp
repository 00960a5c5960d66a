#include "fxedition/ui/board/PedalBoard.h"

#include "engine/ParamIndex.h"
#include "engine/fx/PedalNames.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/board/FXOverlay.h"
#include "fxedition/ui/board/FXPedalBody.h"
#include "fxedition/ui/board/FXScrollbarsDrawer.h"
#include "fxedition/ui/links/ModMultiplierKnob.h"
#include "fxedition/ui/links/ModulatableKnob.h"

namespace fxedition {

void PedalBoard::Build() {
  IGraphics& graphics = mEditor.graphics;
  mBoard = graphics.AttachControl(new FXOverlay);
  IVStyle style = PedalKnobStyle();
  style.labelText.size = 16;
  for (int pedal = 0; pedal < kPedalTypes; ++pedal) {
    FXOverlay::Card card;
    card.pedal = pedal;
    card.body = graphics.AttachControl(new FXPedalBody(*mBoard, pedal, zarvine::PedalName(pedal)));
    for (const PedalKnob& knob : GetPedalKnobs(pedal)) {
      card.knobs.push_back(graphics.AttachControl(new ModulatableKnob(
          {}, knob.param, knob.label, style, ModulatableKnob::kPedal, knob.bipolar)));
      card.companions.push_back(graphics.AttachControl(new ModMultiplierKnob({}, knob.param)));
    }
    mBoard->AddPedal(std::move(card));
  }
  mBoard->SetDrawer(graphics.AttachControl(new FXScrollbarsDrawer(*mBoard)));
  mBoard->ShowOrder();
}

void PedalBoard::Layout() {
  mBoard->SetTargetAndDrawRECTs(mEditor.Content());
  if (mBoard->IsHidden() == mEditor.IsBoardShown()) mBoard->Hide(!mEditor.IsBoardShown());
}

void PedalBoard::OnParamChange(int param, int /*source*/) {
  if (param == zarvine::kParamDelaySync) mEditor.RedrawAll();  // it turns times into notes
}

void PedalBoard::OnStateLoaded() { mBoard->ShowOrder(); }

void PedalBoard::OnWheel(float x, float y, const IMouseMod& mod, float notches) {
  mBoard->OnMouseWheel(x, y, mod, notches);
}

}  // namespace fxedition
