// Sources on their way to a parameter, as far as the window follows them.
#include <cmath>

#include "plugin/GlobalLinks.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/modulation/LinkGesture.h"
#include "ui/modulation/LinkTarget.h"
#include "ui/modulation/MacroLinkOverlay.h"
#include "ui/modulation/ModIntensityOverlay.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/modulation/ModulationOverlayControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

void Editor::UpdateLinkDragPointer(float x, float y) {
  linkMode.scrollPointer = {x, y};
  scrollControl->AutoScrollNearEdges(x, y, linkMode.linkAnchor.x, linkMode.linkAnchor.y);
}

void Editor::UpdateLinkDragHover(float x, float y, const IControl* except) {
  for (ModulatorGainFader* fader : gainFaders) fader->FollowLinkDrag(x, y);
  const IControl* control = LinkTargetAt(x, y);
  const auto* target = dynamic_cast<const LinkTarget*>(control);
  const int hovered = target && control != except ? target->LinkedParam() : -1;
  if (std::exchange(linkMode.hoveredTarget, hovered) != hovered) return RedrawAll();
  macroLinkOverlay->SetDirty(false);
  modulationOverlay->SetDirty(false);
}

IControl* Editor::LinkTargetAt(float x, float y) const {
  // Markers and zoomed knobs are large: a source of one oscillator lands near a middle.
  constexpr float kReach = 120;
  const bool isOwn = FindModSource(linkMode.source).IsOwn();
  IControl *nearest = nullptr, *companion = nullptr;
  float least = kReach;
  for (int i = graphics.ControlCount(); i-- > 0;) {
    IControl* control = graphics.GetControl(i);
    if (control->IsHidden() || control->mIgnoreMouse || !control->IsHit(x, y)) continue;
    if (dynamic_cast<const Overlay*>(control) && !control->IgnoresMouseAt(x, y)) break;
    if (!dynamic_cast<const LinkTarget*>(control)) continue;
    if (dynamic_cast<const ModMultiplierKnob*>(control)) {
      // An open list may lie over other targets; those come first.
      if (!companion) companion = control;
      continue;
    }
    if (!isOwn) return control;
    const IRECT area = LinkAreaOf(*control);
    const float away =
        control->IsArpGrid() ? 0 : std::hypot(x - area.CentreX(), y - area.CentreY());
    if (away >= least) continue;
    nearest = control;
    least = away;
  }
  return nearest ? nearest : companion;
}

bool Editor::PassesLinkClick(float x, float y) const {
  for (int i = graphics.ControlCount(); i-- > 0;) {
    const IControl* control = graphics.GetControl(i);
    if (control->IsHidden() || control == macroLinkOverlay || control == modulationOverlay)
      continue;
    if (!control->IsHit(x, y) || control->IgnoresMouseAt(x, y)) continue;
    const auto* handles = dynamic_cast<const LinkHandles*>(control);
    return control->IsKeyAt(x, y) || (handles && handles->IsHandleAt(x, y));
  }
  return false;
}

bool Editor::DropLinkAt(float x, float y) {
  const IControl* control = LinkTargetAt(x, y);
  const auto* target = dynamic_cast<const LinkTarget*>(control);
  if (!target || !ToggleLinkAt(target->LinkedParam(), x, y)) return false;
  if (control->IsMarkerControl()) {
    for (ModMultiplierKnob* companion : multiplierKnobs) {
      if (companion->target == control) companion->PinOpen();
    }
  }
  return true;
}

bool Editor::ToggleLinkAt(int param, float x, float y) {
  if (linkMode.source == kSourceOscillators) {
    ShowOscillatorLinkMenu(param, x, y);
    return true;
  }
  if (!ToggleLink(plugin, linkMode.source, param)) return false;
  linkMode.hoveredTarget = param;
  return true;
}

void Editor::ShowOscillatorLinkMenu(int param, float x, float y) {
  IPopupMenu& menu = oscLinkMenu;
  menu.Clear();
  for (int o = 0; o < kOscillators; ++o) {
    const bool linked = IsLink(GetLinkDepth(plugin, kSourceOscillator + o, param));
    menu.AddItem("OSC " + std::to_string(o + 1), o, IPopupMenu::CheckedIf(linked));
  }
  menu.SetFunction([this, param](IPopupMenu& closed) {
    const IPopupMenu::Item* chosen = closed.ChosenItem();
    if (chosen) ToggleLink(plugin, kSourceOscillator + chosen->tag, param);
  });
  CancelLinkMode();
  // The target itself would take the choice for a value.
  ShowPopupMenuForControl(*macroLinkOverlay, menu, {x, y, x, y});
}

void Editor::CancelLinkMode() {
  linkMode = {};
  scrollControl->ResetAutoScroll();
  for (ModulatorGainFader* fader : gainFaders) fader->EndLinkDrag();
  macroLinkOverlay->SetDirty(false);
  modIntensityOverlay->SetDirty(false);
  RedrawAll();
}

// In one pass over the tables: while a depth is dragged, it runs with every tick.
void Editor::UpdateLinks() {
  std::vector<uint32_t> masks(kParameters);
  for (const ModLink& link : GetAllLinks(plugin)) {
    if (std::abs(link.depth) > kShownDepth) masks[size_t(link.param)] |= LinkBitOf(link.source);
  }
  for (ModulatableKnob* knob : modulatableKnobs)
    knob->linkMask = masks[size_t(knob->GetParamIdx())];
  for (ModMultiplierKnob* companion : multiplierKnobs) {
    companion->isLinked = masks[size_t(companion->LinkedParam())] != 0;
  }
}

void Editor::ClearLinkTargetHover() {
  if (linkMode.IsLinking() || linkMode.hoveredTarget == -1) return;
  linkMode.hoveredTarget = -1;
  RedrawAll();  // its control too
}

void Editor::CloseGainFaderPopups(const IControl* except) {
  for (ModulatorGainFader* fader : gainFaders) {
    if (fader != except && fader->anchor != except) fader->ClosePopup();
  }
}

void Editor::CloseTransients() {
  CloseGainFaderPopups();
  for (ModMultiplierKnob* companion : multiplierKnobs) companion->Close();
  ClearLinkTargetHover();
}

}  // namespace zarvine
