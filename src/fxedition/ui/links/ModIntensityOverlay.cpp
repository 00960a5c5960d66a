#include "fxedition/ui/links/ModIntensityOverlay.h"

#include "fxedition/ui/Editor.h"
#include "fxedition/ui/links/Links.h"
#include "fxedition/ui/links/ModMultiplierKnob.h"

namespace fxedition {

ModIntensityOverlay::ModIntensityOverlay() : IControl({}) {
  mIgnoreMouse = true;
  mPaintedOnly = true;
}

const std::vector<ModMultiplierKnob*>& ModIntensityOverlay::Companions() {
  return mShown.Among(EditorOf(*this).links->companions, *GetUI());
}

void ModIntensityOverlay::Step() {
  bool changed = false;
  for (ModMultiplierKnob* companion : Companions()) changed |= companion->Step();
  if (changed) SetDirty(false);
}

// Open lists cover the dials of others.
void ModIntensityOverlay::Draw(IGraphics& g) {
  for (const bool open : {false, true}) {
    for (const ModMultiplierKnob* companion : Companions()) {
      if (companion->IsOpen() != open || !companion->IsShown()) continue;
      g.PathClipRegion(companion->VisiblePart());
      if (open) companion->DrawCard(g);
      companion->DrawLinks(g);
    }
  }
  g.PathClipRegion();
}

}  // namespace fxedition
