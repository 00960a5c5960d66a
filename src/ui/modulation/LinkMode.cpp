// Sources on their way to a parameter, as far as the window follows them.
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/modulation/LinkTarget.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/modulation/ModIntensityOverlay.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/modulation/ModulationOverlayControl.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

void Editor::UpdateLinkDragPointer(float x, float y) {
  linkMode.scrollPointer = {x, y};
  const LinkModeState::Point from =
      linkMode.dragOrigin.IsSet() ? linkMode.dragOrigin : linkMode.linkAnchor;
  scroll->AutoScrollNearEdges(x, y, from.x, from.y);
}

void Editor::UpdateLinkDragHover(float x, float y, const IControl* except) {
  linkMode.hoveredTarget = -1;
  for (ModulatorGainFader* fader : gainFaders) fader->FollowLinkDrag(x, y);
  for (int i = graphics.ControlCount(); i-- > 0;) {
    IControl* control = graphics.GetControl(i);
    if (control == except || control->IsHidden() || !control->IsHit(x, y)) continue;
    const auto* target = dynamic_cast<const LinkTarget*>(control);
    if (!target) continue;
    linkMode.hoveredTarget = target->LinkedParam();
    control->SetDirty(false);
    break;
  }
  macroLinks->SetDirty(false);
}

void Editor::ShowOscillatorLinkMenu(int param, float x, float y) {
  IPopupMenu& menu = oscillatorLinkMenu;
  menu.Clear();
  for (int o = 0; o < kOscillators; ++o) {
    const bool linked = IsLink(GetLinkDepth(plugin, kSourceOscillator + o, param));
    menu.AddItem("OSC " + std::to_string(o + 1), o, linked ? IPopupMenu::kChecked : 0);
  }
  menu.SetFunction([this, param](IPopupMenu& closed) {
    const IPopupMenu::Item* chosen = closed.ChosenItem();
    if (chosen) ToggleLink(plugin, kSourceOscillator + chosen->tag, param);
  });
  CancelLinkMode();
  // The target itself would take the choice for a value.
  ShowPopupMenuForControl(*macroLinks, menu, {x, y, x, y});
}

void Editor::CancelLinkMode() {
  linkMode = {};
  modulationLayer->EndLinkDrag();
  for (ModulatorGainFader* fader : gainFaders) fader->EndLinkDrag();
  macroLinks->SetDirty(false);
  modIntensity->SetDirty(false);
  RedrawAll();
}

void Zarvine::ClearLinkTargetHover() {
  if (!editor) return;
  LinkModeState& linkMode = editor->linkMode;
  if (linkMode.IsLinking() || linkMode.hoveredTarget == -1) return;
  linkMode.hoveredTarget = -1;
  editor->macroLinks->SetDirty(false);
  editor->modIntensity->SetDirty(false);
}

void Editor::CloseGainFaderPopups(const IControl* except) {
  for (ModulatorGainFader* fader : gainFaders) {
    if (fader != except && fader->anchor != except) fader->ClosePopup();
  }
}

void Editor::CloseTransients() {
  CloseGainFaderPopups();
  for (ModMultiplierKnob* companion : companions) companion->Close();
  plugin.ClearLinkTargetHover();
}

}  // namespace zarvine
