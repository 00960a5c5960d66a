/*
 * Carries out what the user asks of presets: saving, renaming, deleting, loading and stepping.
 * Each action first asks whatever question is due and hands over the real work as a callback, then
 * reports the outcome through one of the Tell helpers, which show a message on failure and redraw
 * the window. The callbacks hold the control by reference, so it has to live until the user has
 * answered. Names and paths are copied into them, because the caller's strings may be gone by
 * then.
 */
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
  // Only a failure is announced, but the redraw follows in both cases.
  if (!done) control.GetUI()->ShowMessageBox(problem, caption);
  EditorOf(control).RedrawAll();
}

// The name is part of what the host saves.
void TellNamed(IControl& control, bool done, const std::string& problem,
               const std::string& caption) {
  // Reported only on success, as a failed save or rename gives the host nothing new to store.
  if (done) PluginOf(control).Instance().host->StateChanged();
  Tell(control, done, problem, caption);
}

// The sound is another one: the host reads it, too.
void TellLoaded(IControl& control, bool done, const std::string& problem) {
  PluginOf(control).DirtyParametersFromUI();
  Tell(control, done, problem, "Load Preset");
}

void AskBeforeLoading(IControl& control, std::function<void()> load) {
  // Whether there are unsaved changes is looked up when the question is due, before the load runs.
  AskBeforeChangingPreset(*control.GetUI(), Library(control).IsModified(), std::move(load));
}

void AskBeforeReplacing(IControl& control, const std::string& folder, const std::string& name,
                        std::function<void()> action) {
  // With nothing to replace, the action runs at once, before this call returns.
  if (!Library(control).WouldReplace(folder, name)) return action();
  AskBeforeReplacingPreset(*control.GetUI(), name, std::move(action));
}

// False, and the user knows, when there is no file that could be renamed or deleted.
bool HasFile(IControl& control, const std::string& caption) {
  // RenamePreset doesn't ask this itself: CanRename has to be called before the name is typed.
  // DeletePreset does ask.
  if (Library(control).IsCurrentOnDisk()) return true;
  control.GetUI()->ShowMessageBox("Save the preset first: it has no file yet.", caption);
  return false;
}

}  // namespace

void SavePreset(IControl& control, const std::string& name) {
  // The check looks only in the user's folder, wherever the current preset came from.
  AskBeforeReplacing(control, GetFxUserPresetsFolder(), name, [&control, name] {
    TellNamed(control, Library(control).SavePresetAs(name, true), "Could not save the preset.",
              "Save Preset");
  });
}

bool CanRename(IControl& control) { return HasFile(control, "Rename Preset"); }

void RenamePreset(IControl& control, const std::string& name) {
  // Taken before the question, so the answer concerns the preset that was current when the user
  // typed the name.
  const std::string path = Library(control).CurrentPresetPath();
  // An unchanged name ends here, without a question about replacing and without a message to the
  // host.
  if (name == Library(control).CurrentName()) return;
  // A renamed preset stays in its folder, so that is where another file of the new name would be
  // in the way.
  const std::string folder = std::filesystem::path(path).parent_path();
  AskBeforeReplacing(control, folder, name, [&control, path, name] {
    TellNamed(control, Library(control).RenamePreset(path, name, true),
              "Could not rename the preset.", "Rename Preset");
  });
}

void DeletePreset(IControl& control) {
  if (!HasFile(control, "Delete Preset")) return;
  // Kept for the callback: the file deleted is the one named in the question.
  const std::string path = Library(control).CurrentPresetPath();
  std::string text = "You are about to delete preset '" + Library(control).CurrentName() + "'";
  if (Library(control).IsModified()) text += ". Unsaved changes will be lost.";
  control.GetUI()->ShowMessageBox(text, "Delete Preset", kOKCancel, [&control, path](int answer) {
    // Every answer but OK leaves the preset alone.
    if (answer != kResultOK) return;
    const bool deleted = Library(control).DeletePreset(path);
    if (deleted) PluginOf(control).DirtyParametersFromUI();  // its neighbour plays
    Tell(control, deleted, "Could not delete the preset.", "Delete Preset");
  });
}

void LoadPreset(IControl& control, const std::string& path) {
  AskBeforeLoading(control, [&control, path] {
    TellLoaded(control, Library(control).LoadPresetFile(path),
               "The preset '" + std::filesystem::path(path).stem().string() + "' can't be read.");
  });
}

void ImportPreset(IControl& control) {
  control.GetUI()->PromptForFile(
      "", "", FilePrompt::Open, "fxp", [&control](const std::string& path) {
        // An empty path means that no file was chosen. The question about unsaved changes comes
        // after this, so it doesn't bother a user who backs out.
        if (path.empty()) return;
        AskBeforeLoading(control, [&control, path] {
          TellLoaded(control, Library(control).ImportPresetFile(path),
                     "There is no preset that can be read in " + path + ".");
        });
      });
}

void LoadStartPreset(IControl& control) {
  // Has a question of its own instead of the one that the other loads share.
  AskBeforeInitPreset(*control.GetUI(), Library(control).IsModified(), [&control] {
    Library(control).LoadStartPreset();
    // Always reported as done, so the empty text isn't shown; the call is made for the host and
    // the redraw.
    TellLoaded(control, true, "");
  });
}

void StepPreset(IControl& control, bool next) {
  AskBeforeLoading(control, [&control, next] {
    // The neighbour is looked up only after the answer, starting from the preset that is current
    // then.
    next ? Library(control).LoadNextPreset() : Library(control).LoadPreviousPreset();
    TellLoaded(control, true, "");
  });
}

}  // namespace fxedition
