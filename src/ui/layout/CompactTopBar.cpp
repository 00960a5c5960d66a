// The top bar in one or two rows of small buttons. Its sizes don't follow the scale of the window.
#include <algorithm>

#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/main/CompactPresetMenuButton.h"
#include "ui/main/ParamHistoryButton.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/main/TopBarButtons.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void Editor::BuildCompactTopBar() {
  const auto add = [this](IControl* control, int tag) { graphics.AttachControl(control, tag); };
  add(new ShowTopPanelButton(IRECT()), kTagShowTopPanel);
  add(new CompactSettingsButton(IRECT()), kTagCompactSettings);
  add(new CompactHideKeyButton(IRECT()), kTagCompactHideKeys);
  if (plugin.IsStandalone()) add(new CompactBigKeysButton(IRECT()), kTagCompactBigKeys);
  add(new ParamHistoryButton({}, false), kTagCompactUndo);
  add(new ParamHistoryButton({}, true), kTagCompactRedo);
  add(new CompactMacroButton(IRECT()), kTagCompactMacros);
  add(new CompactSpectralButton(IRECT()), kTagCompactSpectrum);
  add(new CompactPanicButton(IRECT()), kTagCompactPanic);
  add(new CompactFXButton(IRECT()), kTagCompactFx);
  add(new CompactPresetMenuButton(IRECT()), kTagCompactPresetMenu);
  add(new CompactAltButton(IRECT()), kTagCompactAlt);
}

void Editor::LayoutCompactTopBar() {
  for (int tag = kTagShowTopPanel; tag <= kTagCompactAlt; ++tag) HideControl(tag);
  const int mode = plugin.settings.hideTopPanel;
  if (mode == 0) {
    PlaceControl(kTagShowTopPanel, {16, 7, 42, 29});
    return;
  }
  for (const PlacedControl& entry : topBar) entry.control->Hide(true);
  const float edge = float(graphics.Width()), height = Metrics().GetTopPanelHeight();
  PlaceControl(topBar[0].control, {0, 0, edge, height});
  PlaceControl(topBar[1].control, {0, height - 1, edge, height});
  if (!settingsOverlay->IsHidden()) return;  // it has all of this too

  const float s = 1 / std::max(graphics.DrawScale(), 0.01f);
  const float left = 20 * s, right = edge - 20 * s, width = std::max(right - left, 100 * s);
  const bool narrow = width < 700 * s;
  const float small = (narrow ? 32 : 40) * s, wide = (narrow ? 34 : 44) * s;
  const float gap = (narrow ? 3 : 5) * s;
  float x = left;
  const auto place = [&](int tag, float w) {
    PlaceControl(tag, {x, 3 * s, x + w, 25 * s});
    x += w + gap;
  };
  const int middle[] = {kTagCompactHideKeys, kTagCompactBigKeys,  kTagCompactUndo, kTagCompactRedo,
                        kTagCompactMacros,   kTagCompactSpectrum, kTagCompactPanic};
  int count = 0;
  for (const int tag : middle) count += graphics.GetControlWithTag(tag) != nullptr;
  const float each =
      std::max(width - 2 * small - 2 * wide - float(count + 3) * gap, 50 * s) / float(count);
  place(kTagShowTopPanel, small);
  place(kTagCompactSettings, small);
  for (const int tag : middle) {
    if (graphics.GetControlWithTag(tag)) place(tag, each);
  }
  place(kTagCompactFx, wide);
  PlaceControl(kTagCompactAlt, {x, 3 * s, right, 25 * s});
  if (mode == 2) return;

  const float top = 29 * s, bottom = 51 * s, between = (width < 700 * s ? 4 : 6) * s;
  const float name = std::clamp(0.35f * width, 150 * s, 390 * s);
  const bool hasTempo = graphics.GetControlWithTag(kTagTempo) != nullptr;
  const float share = hasTempo ? 1 : 0.65f;  // without a tempo the buttons take its room
  const float rest = std::max(width - name - (hasTempo ? 5 : 4) * between, 60 * s);
  const struct {
    int tag;
    float width;
  } buttons[] = {{kTagPresetDisplay, name},
                 {kTagPresetSave, 0.13f * rest / share},
                 {kTagPresetSaveAs, 0.15f * rest / share},
                 {kTagPresetDelete, 0.14f * rest / share},
                 {kTagPresetReset, 0.14f * rest / share}};
  x = left;
  for (const auto& row : buttons) {
    const bool isLast = row.tag == kTagPresetReset && !hasTempo;
    PlaceControl(row.tag, {x, top, isLast ? right : x + row.width, bottom});
    x += row.width + between;
  }
  PlaceControl(kTagTempo, {x, top, right, bottom});
}

}  // namespace zarvine
