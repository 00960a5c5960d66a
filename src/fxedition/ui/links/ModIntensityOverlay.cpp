#include "fxedition/ui/links/ModIntensityOverlay.h"

#include "fxedition/ui/Editor.h"
#include "fxedition/ui/links/Links.h"
#include "fxedition/ui/links/ModMultiplierKnob.h"

namespace fxedition {

ModIntensityOverlay::ModIntensityOverlay() : IControl({}) { mPaintedOnly = true; }

const std::vector<ModMultiplierKnob*>& ModIntensityOverlay::Companions() const {
  return mShown.Among(EditorOf(*this).links->companions, *GetUI());
}

// A source on its way looks for its target beneath the lists, see Links::TargetAt.
ModMultiplierKnob* ModIntensityOverlay::OpenListAt(float x, float y) const {
  if (EditorOf(*this).links->mode.IsLinking()) return nullptr;
  ModMultiplierKnob* found = nullptr;
  for (ModMultiplierKnob* companion : Companions()) {
    if (companion->IsOpen() && companion->IsHit(x, y)) found = companion;  // the last lies on top
  }
  return found;
}

IControl* ModIntensityOverlay::TakerAt(float x, float y) { return OpenListAt(x, y); }

void ModIntensityOverlay::UpdateOnIdle() {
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
