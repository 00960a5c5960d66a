#include "ui/oscillator/BlockWidget.h"

#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/LinkTables.h"
#include "plugin/Zarvine.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool IsVisibleInScrollArea(const IControl& control, float y) {
  if (!control.GetUI()) return true;
  const PanelMetrics metrics = EditorOf(control).Metrics();
  return y >= metrics.GetTopInset() && y <= metrics.height - metrics.GetBottomInset();
}

bool IsReachable(const IControl& control, float y) {
  return GetParamSectionId(control.GetParamIdx()) < 0 || IsVisibleInScrollArea(control, y);
}

void ForwardMouseWheelToScroll(const IControl& control, float x, float y, const IMouseMod& mod,
                               float notches) {
  EditorOf(control).scrollControl->OnMouseWheel(x, y, mod, notches);
}

void SetParamOnAllOscillators(const IControl& control, double normalised) {
  const LinkPlace own = FindLinkPlace(control.GetParamIdx());
  if (own.oscillator < 0) return;
  Zarvine& plugin = PluginOf(control);
  plugin.history.RecordFollowers(control.GetParamIdx(), [&] {
    for (int o = 0; o < kOscillators; ++o) {
      if (o != own.oscillator) {
        plugin.SendParameterValueFromUI(ParamOfSlot(o, own.slot), normalised);
      }
    }
  });
}

bool IsForAllOscillators(const IControl& control, const IMouseMod& mod) {
  return mod.A || EditorOf(control).altLatched;
}

void ToggleSwitch(IControl& control, const IMouseMod& mod) {
  control.SetValueFromUserInput(control.GetValue() < 0.5 ? 1 : 0);
  if (IsForAllOscillators(control, mod)) SetParamOnAllOscillators(control, control.GetValue());
}

IColor GetOscillatorDimAlpha(const Zarvine& plugin, int oscillator) {
  if (oscillator < 0 || oscillator >= kOscillators) return {0, 0, 0, 0};
  const auto isOn = [&](int o, int slot) {
    return plugin.ParamValue(ParamIndex::Block(o, slot)) >= 0.5;
  };
  const PanelState& panels = plugin.panels;
  const bool outOfFocus = panels.focusedOscillator >= 0 && !(panels.focusMask >> oscillator & 1);
  if (!isOn(oscillator, kSlotOscOn) || outOfFocus) return {120, 0, 0, 0};
  if (isOn(oscillator, kSlotSolo)) return {0, 0, 0, 0};
  for (int o = 0; o < kOscillators; ++o) {
    if (isOn(o, kSlotSolo)) return {100, 0, 0, 0};
  }
  return {0, 0, 0, 0};
}

int GetParamSectionId(int param) {
  const auto section = [](int oscillator, BlockSection part) {
    return oscillator * kBlockSections + part;
  };
  const int trigger = param - ParamIndex::PerOscStepTrigger(0);
  if (IsOscillator(trigger)) return section(trigger, kSectionArp);
  const LinkPlace place = FindLinkPlace(param);
  const int o = place.oscillator, slot = place.slot;
  if (o < 0) return -1;
  if (slot >= kSlotArpRandomSpeed) return section(o, kSectionArp);
  if (slot > kSlotAfm || slot < kSlotFilterType) return section(o, kSectionOsc);
  if (slot < kSlotLfo) return section(o, kSectionVcf);
  return section(o, slot < kSlotArpOn ? kSectionLfo : kSectionArp);
}

}  // namespace zarvine
