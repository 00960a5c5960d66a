#include "fxedition/ui/topbar/PresetActions.h"

#include <filesystem>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/state/FxPresetLibrary.h"
#include "fxedition/ui/Editor.h"
#include "ui/kit/PresetField.h"

namespace fxedition {

namespace {

FxPresetLibrary& Library(IControl& control) { return *PluginOf(control).presetLibrary; }

void Tell(IControl& control, bool done, const std::string& problem, const std::string& caption) {
  if (!done) control.GetUI()->ShowMessageBox(problem, caption);
  EditorOf(control).RedrawAll();
}

// The sound is another one: the host reads it, too.
void TellLoaded(IControl& control, bool done, const std::string& problem) {
  PluginOf(control).DirtyParametersFromUI();
  Tell(control, done, problem, "Load Preset");
}

void AskBeforeReplacing(IControl& control, const std::string& folder, const std::string& name,
                        std::function<void()> action) {
  if (!Library(control).WouldReplace(folder, name)) return action();
  AskBeforeReplacingPreset(*control.GetUI(), std::move(action));
}

}  // namespace

void SavePreset(IControl& control, const std::string& name) {
  AskBeforeReplacing(control, GetFxUserPresetsFolder(), name, [&control, name] {
    Tell(control, Library(control).SavePresetAs(name, true), "Could not save the preset.",
         "Save Preset");
  });
}

void RenamePreset(IControl& control, const std::string& name) {
  const std::string path = Library(control).CurrentPresetPath();
  if (name == Library(control).CurrentDisplayName()) return;
  const std::string folder = std::filesystem::path(path).parent_path();
  AskBeforeReplacing(control, folder, name, [&control, path, name] {
    Tell(control, Library(control).RenamePreset(path, name, true),
         path.empty() ? "Save the preset first: it has no file yet."
                      : "Could not rename the preset.",
         "Rename Preset");
  });
}

void DeletePreset(IControl& control) {
  const std::string path = Library(control).CurrentPresetPath();
  const std::string text =
      "You are about to delete preset '" + Library(control).CurrentDisplayName() + "'";
  control.GetUI()->ShowMessageBox(text, "Delete Preset", kOKCancel, [&control, path](int answer) {
    if (answer != kResultOK) return;
    const bool deleted = Library(control).DeletePreset(path);
    if (deleted) PluginOf(control).DirtyParametersFromUI();  // its neighbour plays
    Tell(control, deleted, "There was nothing to delete.", "Delete Preset");
  });
}

void LoadPreset(IControl& control, const std::string& path) {
  TellLoaded(control, Library(control).LoadPresetFile(path),
             "The preset '" + std::filesystem::path(path).stem().string() + "' can't be read.");
}

void ImportPreset(IControl& control) {
  control.GetUI()->PromptForFile(
      "", "", FilePrompt::Open, "fxp", [&control](const std::string& path) {
        if (path.empty()) return;
        TellLoaded(control, Library(control).ImportPresetFile(path),
                   "There is no preset that can be read in " + path + ".");
      });
}

void LoadStartPreset(IControl& control) {
  PluginOf(control).ResetToInitPreset();
  Library(control).ForgetCurrentPreset();
  TellLoaded(control, true, "");
}

void StepPreset(IControl& control, bool next) {
  next ? Library(control).LoadNextPreset() : Library(control).LoadPreviousPreset();
  TellLoaded(control, true, "");
}

}  // namespace fxedition
