#include "ui/modulation/ModIntensityOverlay.h"

#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/shell/Editor.h"

namespace zarvine {

ModIntensityOverlay::ModIntensityOverlay(const IRECT& r) : IControl(r) {
  mIgnoreMouse = true;
  mPaintedOnly = true;
}

void ModIntensityOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

const std::vector<ModMultiplierKnob*>& ModIntensityOverlay::Companions() {
  return mShown.Among(EditorOf(*this).companions, *GetUI());
}

void ModIntensityOverlay::OnIdleTick() {
  bool changed = false;
  for (ModMultiplierKnob* companion : Companions()) changed |= companion->Step();
  if (changed) SetDirty(false);
}

// Open lists cover the rings of others.
void ModIntensityOverlay::Draw(IGraphics& g) {
  const Editor& editor = EditorOf(*this);
  if (editor.IsBlockingOverlayVisible()) return;
  const bool covered = editor.IsAnyOverlayOpen();
  std::vector<const ModMultiplierKnob*> open;
  for (const ModMultiplierKnob* companion : Companions()) {
    if (!companion->IsShown()) continue;
    const IRECT part = companion->VisiblePart();
    if ((covered && companion->IsInBlock()) || !part.Intersects(companion->mRECT)) continue;
    if (companion->IsOpen()) {
      open.push_back(companion);
      continue;
    }
    g.PathClipRegion(part);
    companion->DrawLinks(g);
  }
  for (const ModMultiplierKnob* companion : open) {
    g.PathClipRegion(companion->VisiblePart());
    companion->DrawCard(g);
    companion->DrawLinks(g);
  }
  g.PathClipRegion();
}

}  // namespace zarvine
