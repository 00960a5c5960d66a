#include "ui/main/NoteHighlightButton.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/BlockButtons.h"
#include "ui/shell/Editor.h"

namespace zarvine {

NoteHighlightButton::NoteHighlightButton(const IRECT& r, int oscillator)
    : BlockWidget(r), mOscillator(oscillator), mHeight(r.Height()) {
  mDblAsSingleClick = true;
}

void NoteHighlightButton::OnMouseDown(float, float, const IMouseMod& mod) {
  Zarvine& plugin = PluginOf(*this);
  auto& shown = plugin.panels.noteHighlight;
  const bool on = !shown[size_t(mOscillator)];
  plugin.RecordCompoundEdit([&] {
    shown[size_t(mOscillator)] = on;
    if (IsForAllOscillators(*this, mod)) shown.fill(on);
  });
  plugin.requests.Ask(kRedrawNoteMasks | kRedrawPresetName);
}

void NoteHighlightButton::Draw(IGraphics& g) {
  const bool on = PluginOf(*this).panels.noteHighlight[size_t(mOscillator)];
  DrawLampSwitch(g, mRECT, {"Notes", on, mMouseIsOver, mRECT.Height() / mHeight});
}

}  // namespace zarvine
