#include "ui/modulation/LinkTarget.h"

#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool TakeLinkPress(const IControl& target, int param, float x, float y) {
  Editor& editor = EditorOf(target);
  LinkModeState& mode = editor.linkMode;
  if (!mode.IsPicking()) return false;
  if (mode.Source() == kSourceOscillators) {
    editor.ShowOscillatorLinkMenu(param, x, y);
  } else if (ToggleLink(editor.plugin, mode.Source(), param)) {
    mode.hoveredTarget = param;
  }
  return true;
}

void HoverLinkTarget(const IControl& target, int param, bool over) {
  Editor& editor = EditorOf(target);
  int& hovered = editor.linkMode.hoveredTarget;
  if ((hovered == param) == over) return;
  hovered = over ? param : -1;
  editor.macroLinks->SetDirty(false);
}

}  // namespace zarvine
