#include "ui/oscillator/LFOTabSelector.h"

#include "persistence/CopyOrPaste.h"
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

LFOTabSelector::LFOTabSelector(const IRECT& r, int oscillator)
    : BlockWidget(r), mOscillator(oscillator) {
  mDblAsSingleClick = true;
}

LfoTabs LFOTabSelector::Tabs() const {
  return {mRECT, mOscillator, PluginOf(*this).panels.selectedLfoTab[size_t(mOscillator)]};
}

void LFOTabSelector::OnMouseDown(float x, float y, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  const LfoTabs tabs = Tabs();
  const LfoTabs::Place place = tabs.PlaceAt(x, y);
  switch (place.part) {
    case LfoTabs::Part::kCopy:
      return CopyOrPaste(editor.plugin, tabs.Copied(place.lfo));
    case LfoTabs::Part::kHandle:
      return mGesture.Press(*this, tabs.Source(place.lfo), tabs.Handle(place.lfo), x, y);
    case LfoTabs::Part::kTab:
      editor.plugin.panels.selectedLfoTab[size_t(mOscillator)] = place.lfo;
      editor.UpdateOscillatorSectionVisibility(mOscillator, true);
      return HighlightSource(*this, tabs.Source(place.lfo), GetHandle(place.lfo), true);
    default:
      return;
  }
}

void LFOTabSelector::OnMouseDrag(float x, float y, float, float, const IMouseMod&) {
  mGesture.Drag(x, y);
}

void LFOTabSelector::OnMouseUp(float x, float y, const IMouseMod&) { mGesture.Release(x, y); }
void LFOTabSelector::OnTouchCancelled(float, float, const IMouseMod&) { mGesture.Cancel(); }

void LFOTabSelector::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockWidget::OnMouseOver(x, y, mod);
  const LfoTabs::Place place = Tabs().PlaceAt(x, y);
  if (place == mHovered) return;
  mHovered = place;
  SetDirty(false);
  if (place.lfo >= 0) HighlightSource(*this, Tabs().Source(place.lfo), GetHandle(place.lfo), true);
}

void LFOTabSelector::OnMouseOut() {
  BlockWidget::OnMouseOut();
  if (mHovered.lfo >= 0) HighlightSource(*this, Tabs().Source(mHovered.lfo), {}, false);
  mHovered = {};
}

void LFOTabSelector::Draw(IGraphics& g) { Tabs().Draw(g, PluginOf(*this).panels.copied, mHovered); }

}  // namespace zarvine
