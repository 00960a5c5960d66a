#include "ui/routing/FXOverlay.h"

#include "ui/kit/PlainLook.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/routing/FXClippedLabel.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/routing/FXRoutingMatrixSlot.h"

namespace zarvine {

FXOverlay::FXOverlay(const IRECT& r) : IControl(r) {}

void FXOverlay::Hide(bool hide) {
  IControl::Hide(hide);
  for (Card& card : mCards) {
    card.body->Hide(hide);
    card.label->Hide(hide);
    for (IControl* knob : card.knobs) knob->Hide(hide);
    for (IControl* companion : card.companions) companion->Hide(true);
    for (IControl* cell : card.cells) cell->Hide(hide);
  }
}

void FXOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "FX"); }

}  // namespace zarvine
