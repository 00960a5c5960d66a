#include "ui/main/PresetMenu.h"

#include <filesystem>
#include <utility>

#include "persistence/presets/PresetFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/OpenProject.h"
#include "ui/kit/PresetField.h"
#include "ui/shell/Editor.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

// Tags of the items. Those of a preset are its index and one of the last four.
constexpr int kOpenFolder = -100, kExportPresets = -200, kExportSamples = -300;
constexpr int kLoad = 0, kExport = 100'000, kDelete = 200'000, kDeleteAll = 300'000;

void Tell(IGraphics& graphics, bool done, const std::string& text, const std::string& caption) {
  if (!done) graphics.ShowMessageBox(text, caption);
  graphics.SetAllControlsDirty();
}

// Runs `action` at once, unless it would replace another preset.
void AskBeforeReplacing(IControl& control, const std::string& name, std::function<void()> action) {
  const PresetLibrary& library = PluginOf(control).presetLibrary;
  if (library.SavesInPlace(name) || !library.PresetNameExists(name)) return action();
  AskBeforeReplacingPreset(*control.GetUI(), name, std::move(action));
}

}  // namespace

bool GatherUnsavedWork(Zarvine& plugin) {
  if (plugin.openProject) plugin.openProject->StopRecording();
  return plugin.stateModified;
}

void AskBeforeEndingRender(IControl& control, std::function<void()> action) {
  if (!PluginOf(control).offlineRender.active) return action();
  control.GetUI()->ShowMessageBox(
      "The song is being rendered. Change the preset and throw the file away?", "Preset Changed",
      kYesNo, [action = std::move(action)](int answer) {
        if (answer == kResultYes) action();
      });
}

void AskBeforeLoading(IControl& control, std::function<void()> load) {
  AskBeforeEndingRender(control, [&control, load = std::move(load)] {
    AskBeforeChangingPreset(*control.GetUI(), GatherUnsavedWork(PluginOf(control)), load);
  });
}

void SavePreset(IControl& control, const std::string& name) {
  AskBeforeReplacing(control, name, [&control, name] {
    const bool saved = PluginOf(control).presetLibrary.SavePresetAs(name);
    Tell(*control.GetUI(), saved, "Could not save the preset.", "Save Preset");
  });
}

void RenamePreset(IControl& control, const std::string& text) {
  const std::string name = PresetNameWithoutMark(text);
  PresetLibrary& library = PluginOf(control).presetLibrary;
  if (name == library.CurrentName()) return;
  AskBeforeReplacing(control, name, [&control, &library, name] {
    const bool renamed = library.RenamePreset(library.CurrentPresetPath(), name);
    Tell(*control.GetUI(), renamed, "Only presets that you saved or imported can be renamed.",
         "Rename Preset");
  });
}

void ConfirmDeletion(IControl& control, std::string text, const std::string& caption,
                     const std::string& deleted, std::function<bool()> action) {
  IGraphics& graphics = *control.GetUI();
  Zarvine& plugin = PluginOf(control);
  // Another preset takes the place of the loaded one.
  const bool isUnsaved = GatherUnsavedWork(plugin);
  if (IsWithin(deleted, plugin.presetLibrary.CurrentPresetPath())) {
    if (isUnsaved) text += ". Unsaved changes will be lost.";
    if (plugin.offlineRender.active) text += ". The song that is being rendered will be lost.";
  }
  graphics.ShowMessageBox(text, caption, kOKCancel,
                          [&graphics, caption, action = std::move(action)](int answer) {
                            if (answer != kResultOK) return;
                            Tell(graphics, action(), "There was nothing to delete.", caption);
                          });
}

std::string PresetNameWithoutMark(std::string shown) {
  while (shown.ends_with('*')) shown.pop_back();
  return shown.empty() ? "Default" : shown;
}

void PresetMenu::Open() {
  mPaths.clear();
  mMenu.Clear();
  mMenu.AddItem("Export Presets", kExportPresets);
  mMenu.AddItem("Export Samples (ZIP)", kExportSamples);
  mMenu.AddSeparator();
  mMenu.AddItem("Presets Folder", kOpenFolder);
  mMenu.AddSeparator();
  AddEntries(mMenu, PluginOf(mOwner).presetLibrary.Entries());
  ShowWidePopupMenu(mOwner, mMenu);
}

void PresetMenu::AddEntries(IPopupMenu& menu, const std::vector<iplug::PresetEntry>& entries) {
  const std::string current = PluginOf(mOwner).presetLibrary.CurrentPresetPath();
  const std::string currentName = fs::path(current).stem().string();
  const auto isCurrent = [&](const iplug::PresetEntry& entry) {
    return entry.path == current || (entry.name == currentName &&
                                     MakePresetPathKey(entry.path) == MakePresetPathKey(current));
  };
  std::string folder;  // asked about once: thousands of questions to the disk would take a while
  bool isFactory = false;
  for (const iplug::PresetEntry& entry : entries) {
    if (entry.isFolder) {
      auto subMenu = std::make_unique<IPopupMenu>();
      AddEntries(*subMenu, entry.children);
      menu.AddSubMenu(entry.name, std::move(subMenu));
      continue;
    }
    const std::string parent = fs::path(entry.path).parent_path();
    if (std::exchange(folder, parent) != parent) isFactory = IsInFactoryPresets(entry.path);
    const int index = int(mPaths.size());
    mPaths.push_back(entry.path);
    const int flags = IPopupMenu::CheckedIf(isCurrent(entry));
    if (isFactory) {
      menu.AddItem(entry.name, kLoad + index, flags);
    } else {
      AddUserPreset(menu, entry.name, index, flags);
    }
  }
}

void PresetMenu::AddUserPreset(IPopupMenu& menu, const std::string& name, int index, int flags) {
  auto actions = std::make_unique<IPopupMenu>();
  actions->AddItem("Load", kLoad + index, flags);
  actions->AddItem("Export", kExport + index);
  actions->AddItem("Delete", kDelete + index);
  actions->AddItem("Delete All", kDeleteAll + index);
  menu.AddSubMenu(name, std::move(actions), kLoad + index, flags);
}

void PresetMenu::Take(const IPopupMenu::Item* chosen) {
  if (!chosen) return;
  Zarvine& plugin = PluginOf(mOwner);
  PresetLibrary& library = plugin.presetLibrary;
  const int tag = chosen->tag;
  if (tag == kExportPresets) return ExportAll();
  if (tag == kExportSamples) {
    plugin.ExportSamplesDialog();
    return;
  }
  if (tag == kOpenFolder) {
    mOwner.GetUI()->OpenFolder(GetPresetsFolder());
    return;
  }
  const int index = tag % kExport, action = tag - index;
  if (tag < 0 || index >= int(mPaths.size())) return;
  const std::string path = mPaths[size_t(index)];
  if (action == kLoad) {
    AskBeforeLoading(mOwner, [this, &library, path] {
      Tell(*mOwner.GetUI(), library.LoadPresetFile(path),
           "The preset '" + fs::path(path).stem().string() + "' can't be read.", "Load Preset");
    });
  } else if (action == kExport) {
    plugin.ExportPresetDialog(path);
  } else if (action == kDelete) {
    ConfirmDeletion(mOwner,
                    "You are about to delete preset '" + fs::path(path).stem().string() + "'",
                    "Delete Preset", path, [&library, path] { return library.DeletePreset(path); });
  } else if (action == kDeleteAll) {
    const std::string folder = PresetLibrary::GetPresetFolder(path);
    const std::string shown = fs::path(folder).lexically_relative(GetPresetsFolder()).string();
    ConfirmDeletion(mOwner, "You are about to delete all presets in '" + shown + "'",
                    "Delete All Presets", folder,
                    [&library, folder] { return library.DeletePresetFolder(folder) > 0; });
  }
}

void PresetMenu::ExportAll() {
  IGraphics& graphics = *mOwner.GetUI();
  PresetLibrary& library = PluginOf(mOwner).presetLibrary;
  graphics.PromptForFile("UserPresets", GetPresetsFolder(), FilePrompt::Save, "zip",
                         [&graphics, &library](const std::string& archive) {
                           std::string reason;
                           if (archive.empty() || library.ExportPresetArchive(archive, "", &reason))
                             return;
                           graphics.ShowMessageBox(reason, "Export Presets");
                         });
}

}  // namespace zarvine
