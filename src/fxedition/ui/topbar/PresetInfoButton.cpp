/*
 * Draws a compact button and turns a press into the preset action that its kind selects. Save as
 * and rename take two steps: the press asks for a name, with the current one passed along, and the
 * typed text comes back through OnTextEntryCompletion.
 */
#include "fxedition/ui/topbar/PresetInfoButton.h"

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/state/FxPresetLibrary.h"
#include "fxedition/ui/Editor.h"
#include "fxedition/ui/topbar/PresetActions.h"
#include "ui/kit/PresetField.h"

namespace fxedition {

PresetInfoButton::PresetInfoButton(const IRECT& r, Kind kind, const std::string& label)
    : CompactButton(r), mKind(kind), mLabel(label) {
  mTextEntryLength = 30;
}

void PresetInfoButton::Draw(IGraphics& g) {
  DrawCompactButton(g, mRECT, mLabel, CompactButtonPalette(false, mMouseIsOver));
}

void PresetInfoButton::OnMouseDown(float, float, const IMouseMod&) {
  const std::string name = PluginOf(*this).presetLibrary->CurrentName();
  switch (mKind) {
    case kLoad:
      return ImportPreset(*this);
    case kSave:
      return SavePreset(*this, name);
    case kRename:
      // A refused rename ends before any question; an allowed one asks just as save as does.
      if (!CanRename(*this)) return;
      [[fallthrough]];
    case kSaveAs:
      return AskForPresetName(*this, name);
    case kDelete:
      return DeletePreset(*this);
    case kDefault:
      return LoadStartPreset(*this);
  }
}

void PresetInfoButton::OnTextEntryCompletion(const std::string& text) {
  mKind == kRename ? RenamePreset(*this, text) : SavePreset(*this, text);
}

}  // namespace fxedition
