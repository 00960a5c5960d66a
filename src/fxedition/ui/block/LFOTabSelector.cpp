/*
 * Turns presses on the LFO tabs of a block into copying or pasting, showing another LFO, or a link
 * gesture that starts at a handle. Tabs builds the layout anew for each use from the rectangle,
 * the block and its current page, so hits and drawing go by the same places. Moves, releases and
 * cancels go straight to the gesture.
 */
#include "fxedition/ui/block/LFOTabSelector.h"

#include "fxedition/ui/block/BlocksPanel.h"
#include "fxedition/ui/links/Links.h"

namespace fxedition {

LfoTabs LFOTabSelector::Tabs() const {
  return {mRECT, block, PluginOf(*this).lfoTabPage[size_t(block)]};
}

void LFOTabSelector::OnMouseDown(float x, float y, const IMouseMod&) {
  BlocksPanel& panel = *EditorOf(*this).blocks;
  const LfoTabs tabs = Tabs();
  const auto [lfo, part] = tabs.PlaceAt(x, y);
  if (part == LfoTabs::Part::kCopy) return panel.CopyOrPaste(tabs.Copied(lfo));
  if (part == LfoTabs::Part::kTab) return panel.ShowLfo(block, lfo);
  if (part == LfoTabs::Part::kHandle) {
    mGesture.Press(*this, tabs.Source(lfo), tabs.Handle(lfo), x, y);
  }
}

void LFOTabSelector::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mGesture.Drag(x, y);
}
void LFOTabSelector::OnMouseUp(float x, float y, const IMouseMod&) { mGesture.Release(x, y); }
void LFOTabSelector::OnTouchCancelled(float, float, const IMouseMod&) { mGesture.Cancel(); }

void LFOTabSelector::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockView::OnMouseOver(x, y, mod);
  const LfoTabs::Place place = Tabs().PlaceAt(x, y);
  // Stores the new place and compares the old one, so links are highlighted again only when the
  // place changes.
  if (std::exchange(mHovered, place) == place) return;
  SetDirty(false);
  EditorOf(*this).links->Highlight(place.lfo < 0 ? int(kNoSource) : Tabs().Source(place.lfo));
}

void LFOTabSelector::OnMouseOut() {
  BlockView::OnMouseOut();
  mHovered = {};
  EditorOf(*this).links->Highlight(kNoSource);
}

void LFOTabSelector::Draw(IGraphics& g) { Tabs().Draw(g, PluginOf(*this).copied, mHovered); }

}  // namespace fxedition
