#pragma once

#include <functional>
#include <string>
#include <vector>

#include "persistence/presets/PresetLibrary.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// What several controls do with presets. They ask where something would be lost, and tell what
// didn't work.

// Ends a take that is still recorded, since the song has it only then. True: something isn't saved.
bool GatherUnsavedWork(Zarvine& plugin);
// Runs `action`, which brings another sound, at once, or after the user has agreed that the song
// which renders is lost with its own one.
void AskBeforeEndingRender(IControl& control, std::function<void()> action);
// Runs `load` at once, or after the user has agreed to lose that and what was changed.
void AskBeforeLoading(IControl& control, std::function<void()> load);
void SavePreset(IControl& control, const std::string& name);
void RenamePreset(IControl& control, const std::string& name);
// `deleted`: the preset or folder.
void ConfirmDeletion(IControl& control, std::string text, const std::string& caption,
                     const std::string& deleted, std::function<bool()> action);

std::string PresetNameWithoutMark(std::string shown);  // of a change; never empty

// The menu of all presets and what can be done with them, for the control that owns it.
class PresetMenu {
 public:
  explicit PresetMenu(IControl& owner) : mOwner(owner) {}

  void Open();
  void Take(const IPopupMenu::Item* chosen);  // what the owner was told

 private:
  void AddEntries(IPopupMenu& menu, const std::vector<iplug::PresetEntry>& entries);
  void AddUserPreset(IPopupMenu& menu, const std::string& name, int index, int flags);
  void ExportAll();

  IControl& mOwner;
  IPopupMenu mMenu;
  std::vector<std::string> mPaths;  // of the presets in the menu
};

}  // namespace zarvine
