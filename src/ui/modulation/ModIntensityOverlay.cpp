#include "ui/modulation/ModIntensityOverlay.h"

#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/shell/Editor.h"

namespace zarvine {

ModIntensityOverlay::ModIntensityOverlay(const IRECT& r) : IControl(r) { mPaintedOnly = true; }

void ModIntensityOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

const std::vector<ModMultiplierKnob*>& ModIntensityOverlay::Companions() const {
  return mShown.Among(EditorOf(*this).multiplierKnobs, *GetUI());
}

// A source on its way looks for its target beneath the lists, see Editor::LinkTargetAt.
ModMultiplierKnob* ModIntensityOverlay::OpenListAt(float x, float y) const {
  if (EditorOf(*this).linkMode.IsLinking()) return nullptr;
  ModMultiplierKnob* found = nullptr;
  for (ModMultiplierKnob* companion : Companions()) {
    if (companion->IsOpen() && companion->IsHit(x, y)) found = companion;  // the last lies on top
  }
  return found;
}

IControl* ModIntensityOverlay::TakerAt(float x, float y) { return OpenListAt(x, y); }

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
