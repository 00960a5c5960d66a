#include "ui/modulation/LinkTarget.h"

#include <utility>

#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

IRECT LinkAreaOf(const IControl& control) {
  const auto* target = dynamic_cast<const LinkTarget*>(&control);
  const IRECT area = target ? target->LinkArea() : IRECT{};
  return area.IsEmpty() ? control.mTargetRECT : area;
}

bool TakeLinkPress(const IControl& target, int param, float x, float y) {
  Editor& editor = EditorOf(target);
  if (!editor.linkMode.IsLinking()) return false;
  editor.ToggleLinkAt(param, x, y);
  return true;
}

void HoverLinkTarget(IControl& target, int param, bool over) {
  Editor& editor = EditorOf(target);
  int& hovered = editor.linkMode.hoveredTarget;
  if ((hovered == param) == over) return;
  const int before = std::exchange(hovered, over ? param : -1);
  target.SetDirty(false);
  if (over && before >= 0) editor.RedrawAll();  // a finger took it from where the pointer rests
  editor.macroLinkOverlay->SetDirty(false);
}

}  // namespace zarvine
