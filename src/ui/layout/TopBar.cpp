// The full top bar: master knobs, macros, presets and the buttons beside them.
#include <algorithm>

#include "engine/ModSources.h"
#include "persistence/DataFolders.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/AboutOverlayControl.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/NewsButton.h"
#include "ui/kit/SourceColours.h"
#include "ui/kit/SynthLogoControl.h"
#include "ui/kit/UpdateButton.h"
#include "ui/main/ParamHistoryButton.h"
#include "ui/main/PresetDisplayControl.h"
#include "ui/main/PresetInfoButton.h"
#include "ui/main/TempoCombinedControl.h"
#include "ui/main/TopBarButtons.h"
#include "ui/modulation/MacroLabelControl.h"
#include "ui/modulation/MacroLinkButton.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/ForwardingCaptionControl.h"
#include "ui/oscillator/ForwardingPanelControl.h"
#include "ui/oscillator/ForwardingTextControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kHeight = 130, kKnob = 58;
constexpr float kMacros0 = 351.5f, kMacroPitch = 83;
constexpr float kPresetsLeft = 1033;  // left edge of their field and its buttons
constexpr IColor kLineColour{100, 255, 255, 255};

}  // namespace

// From left to right: masters, macros, presets with their buttons, logo.
void Editor::BuildTopBar() {
  const auto add = [this](IControl* control, int tag = kNoTag) {
    graphics.AttachControl(control, tag);
    topBar.push_back({control, control->mRECT});
    return control;
  };
  // The first two follow the width of the window.
  add(new ForwardingPanelControl({0, 0, kStripWidth, kHeight}, kPanelColour))->SetIgnoreMouse(true);
  const auto line = [&](const IRECT& r, int tag = kNoTag) {
    add(new ForwardingPanelControl(r, kLineColour), tag)->SetIgnoreMouse(true);
  };
  line({0, kHeight - 1, kStripWidth, kHeight});
  line({10, 10, 11.5f, 120});

  const struct {
    int param;
    const char* label;
  } masters[] = {{kParamMasterVolume, "M.Vol"},
                 {kParamMasterCutoff, "M.Cut"},
                 {kParamMasterResonance, "M.Res"}};
  const IText label = Bold(18, IColor::Opaque(200, 200, 200));
  float x = 43;
  for (const auto& row : masters) {
    add(new ModulatableKnob({x, 20, x + kKnob, 116}, row.param, "", KnobStyle()));
    add(new ForwardingTextControl({x, 5, x + kKnob, 52}, row.label, label))->SetIgnoreMouse(true);
    add(new ForwardingCaptionControl({x - 18, 103, x + kKnob + 18, 125}, row.param,
                                     KnobValueText()));
    add(new ModMultiplierKnob({x + 50, 25, x + 240, 65}, row.param));
    x += 104;
  }
  line({339, 10, 340.5f, 120});

  for (int macro = 0; macro < kMacros; ++macro) {
    const float at = kMacros0 + kMacroPitch * float(macro);
    const int param = kParamMacro + macro;
    IVStyle style = KnobStyle(ModSourceColour(kSourceMacro + macro));
    style.showLabel = false;
    add(new ModulatableKnob({at, 20, at + kKnob, 116}, param, "", style), kTagMacroKnob + macro);
    add(new MacroLabelControl({at - 10, 5, at + kKnob + 10, 52}, macro), kTagMacroLabel + macro);
    add(new MacroLinkButton({at + 19, 103, at + 39, 121}, macro), kTagMacroLink + macro);
    add(new ModMultiplierKnob({at + 50, 25, at + 240, 65}, param), kTagMacroCompanion + macro);
  }
  line({1003, 10, 1004.5f, 120}, kTagTopBarLine);

  const float left = kPresetsLeft, right = left + 400;
  presetDisplay = new PresetDisplayControl({left, 13, right, 53});
  add(presetDisplay, kTagPresetDisplay);
  const struct {
    int tag;
    PresetInfoButton::Kind kind;
    const char* text;
  } presetButtons[] = {{kTagPresetSave, PresetInfoButton::kSave, "SAVE"},
                       {kTagPresetSaveAs, PresetInfoButton::kSaveAs, "SAVE AS"},
                       {kTagPresetRename, PresetInfoButton::kRename, "RENAME"},
                       {kTagPresetLoad, PresetInfoButton::kLoad, "LOAD"},
                       {kTagPresetDelete, PresetInfoButton::kDelete, "DELETE"},
                       {kTagPresetReset, PresetInfoButton::kReset, "RESET"}};
  constexpr float kButton = 62.5f, kButtonPitch = 67.5f;
  x = left;
  for (const auto& row : presetButtons) {
    add(new PresetInfoButton({x, 58, x + kButton, 88}, row.kind, row.text), row.tag);
    x += kButtonPitch;
  }
  const auto second = [left](int place) {
    const float at = left + kButtonPitch * float(place);
    return IRECT{at, 93, at + kButton, 123};
  };
  if (plugin.IsStandalone()) {
    add(new TempoCombinedControl(second(0)), kTagTempo);
    add(new HideBottomPanelButton(second(1)), kTagHideBottomPanel);
    add(new MobileModeToggleButton(second(2)), kTagBigKeys);
    const float middle = left + 337.5f;
    add(new ParamHistoryButton({middle, 93, middle + 28.75f, 123}, false), kTagUndo);
    add(new ParamHistoryButton({middle + 33.75f, 93, right, 123}, true), kTagRedo);
  }
  const Settings& s = plugin.settings;
  add(new NewsButton(second(3), [this] { ToggleNewsPanel(); }), kTagNews);
  const Release release{kVersion, "latest_version",
                        GetUserDataFolder() + "/Zarvine/last_update_check.dat"};
  add(new UpdateButton(second(4), {s.newsServerHost, s.newsServerPort}, release,
                       plugin.IsStandalone() ? "" : s.productPageUrl),
      kTagUpdate);
  const std::string version = std::string(plugin.IsStandalone() ? "App v " : "v ") + kVersion;
  add(new SynthLogoControl({left + 415, 5, left + 665, 125}, version, "Zivarururudar Ezovezoded",
                           [this] { ShowOverlay(aboutOverlay, true); }),
      kTagSynthLogo);
}

void Editor::PlaceTopBar() {
  const float right = float(graphics.Width());
  topBar[0].place = {0, 0, right, kHeight};
  topBar[1].place = {0, kHeight - 1, right, kHeight};
  for (const PlacedControl& entry : topBar) PlaceControl(entry.control, entry.place);
  // In a low window the logo would stand in the keyboard.
  const float room = float(graphics.Height()) - Metrics().GetBottomInset() - 5;
  IControl* logo = graphics.GetControlWithTag(kTagSynthLogo);
  if (room < 25) return logo->Hide(true);
  const IRECT& r = logo->mRECT;
  PlaceControl(logo, {r.L, r.T, r.R, std::min(125.0f, room)});
}

}  // namespace zarvine
