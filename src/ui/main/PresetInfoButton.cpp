#include "ui/main/PresetInfoButton.h"

#include "persistence/presets/PresetFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"
#include "ui/kit/PresetField.h"
#include "ui/main/PresetDisplayControl.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

enum ImportKind { kFile, kFolder, kArchive };

}  // namespace

PresetInfoButton::PresetInfoButton(const IRECT& r, Kind kind, const std::string& label)
    : CompactButton(r), mKind(kind), mLabel(label) {
  mTextEntryLength = 30;
}

void PresetInfoButton::Draw(IGraphics& g) {
  DrawCompactButton(g, mRECT, mLabel, CompactButtonPalette(false, mMouseIsOver));
}

void PresetInfoButton::OnMouseDown(float, float, const IMouseMod&) {
  switch (mKind) {
    case kLoad:
      return ShowImportMenu();
    case kSave:
      return Save();
    case kSaveAs:
    case kRename:
      return AskForPresetName(*this, PluginOf(*this).presetLibrary.CurrentName());
    case kDelete:
      return Delete();
    case kReset:
      return Reset();
  }
}

// ---- Save, save as, rename

void PresetInfoButton::Save() {
  const std::string name = PluginOf(*this).presetLibrary.CurrentName();
  GetUI()->ShowMessageBox("Are you sure you want to rewrite current preset '" + name + "'?",
                          "Save Preset", kYesNo, [this, name](int answer) {
                            if (answer == kResultYes) SavePreset(*this, name);
                          });
}

void PresetInfoButton::OnTextEntryCompletion(const std::string& text) {
  mKind == kRename ? RenamePreset(*this, text) : SavePreset(*this, PresetNameWithoutMark(text));
}

// ---- Delete, reset

void PresetInfoButton::Delete() {
  PresetLibrary& library = PluginOf(*this).presetLibrary;
  const std::string path = library.CurrentPresetPath();
  if (path.empty() || IsInFactoryPresets(path)) {  // nothing would bring it back
    GetUI()->ShowMessageBox("Only presets that you saved or imported can be deleted.",
                            "Delete Preset");
    return;
  }
  ConfirmDeletion(*this, "You are about to delete preset '" + library.CurrentName() + "'",
                  "Delete Preset", path, [&library, path] { return library.DeletePreset(path); });
}

void PresetInfoButton::Reset() {
  Zarvine& plugin = PluginOf(*this);
  const auto reset = [&plugin] {
    plugin.ResetToInitPreset();
    plugin.presetLibrary.SetCurrentPresetPath("");
    Editor& editor = *plugin.editor;
    if (!editor.fxOverlay->IsHidden()) editor.ShowOverlay(editor.fxOverlay, false);
    editor.RefreshAfterStateLoad();
    plugin.stateModified = false;
  };
  AskBeforeEndingRender(*this, [this, &plugin, reset] {
    AskBeforeInitPreset(*GetUI(), GatherUnsavedWork(plugin), reset);
  });
}

// ---- Load

void PresetInfoButton::ShowImportMenu() {
  mMenu.Clear();
  mMenu.AddItem("Import File (.fxp)", kFile);
  mMenu.AddItem("Import Zip (.zip)", kArchive);
  mMenu.AddItem("Import Folder", kFolder);
  ShowPopupMenuForControl(*this, mMenu, mRECT);
}

void PresetInfoButton::OnPopupMenuSelection(IPopupMenu* chosen) {
  const IPopupMenu::Item* item = chosen ? chosen->ChosenItem() : nullptr;
  if (!item) return;
  const int kind = item->tag;
  const auto import = [this, kind](const std::string& path) {
    if (path.empty()) return;
    PresetLibrary& library = PluginOf(*this).presetLibrary;
    EditorOf(*this).presetDisplay->Import([&library, kind, path](std::string* problem) {
      if (kind == kFolder) {
        library.ImportPresetFolder(path, problem);
      } else if (kind == kArchive) {
        library.ImportZipArchive(path, problem);
      } else {
        library.ImportPresetFile(path, problem);
      }
    });
  };
  if (kind == kFolder) return GetUI()->PromptForFolder("", import);
  GetUI()->PromptForFile("", "", FilePrompt::Open, kind == kFile ? "fxp" : "zip", import);
}

}  // namespace zarvine
