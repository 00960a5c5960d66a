// Deletes presets, and finds the one that plays next.
#include <algorithm>
#include <filesystem>
#include <set>

#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "persistence/presets/PresetFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

// What is loaded in place of the preset: its neighbour, if possible one of the user's own.
std::string FindSuccessor(const std::vector<std::string>& paths, const std::string& deleted) {
  // The neighbour serves when both it and the deleted preset are the user's own.
  const std::string neighbour = iplug::FindPresetNeighbour(paths, deleted);
  // Otherwise the first own preset in the list is preferred. Deleting an own preset whose
  // neighbour is a factory one jumps to the first own preset; if that is the very one being
  // deleted, the factory neighbour is taken after all.
  if (!IsInFactoryPresets(deleted) && !IsInFactoryPresets(neighbour)) return neighbour;
  const auto own = std::find_if_not(paths.begin(), paths.end(), IsInFactoryPresets);
  return own != paths.end() && *own != deleted ? *own : neighbour;
}

// The iterator type sets the depth: a directory_iterator stays in the folder itself, a recursive
// one goes down into all below it. An error ends the walk, and what was found until then is kept.
template <typename Iterator>
void CollectUserPresets(const std::string& folder, std::vector<std::string>& presets) {
  std::error_code error;
  for (Iterator entry(folder, fs::directory_options::skip_permission_denied, error);
       !error && entry != Iterator(); entry.increment(error)) {
    // Has its own error code, so that one entry whose type can't be told doesn't end the loop,
    // which stops on `error`.
    std::error_code unknown;
    if (entry->is_regular_file(unknown) &&
        iplug::ToLowerAscii(entry->path().extension().string()) == ".fxp" &&
        !IsInFactoryPresets(entry->path())) {
      presets.push_back(entry->path());
    }
  }
}

void DeleteEverythingIn(const std::string& folder) {
  // Listed before anything is removed, because it is unspecified whether a directory iterator
  // still sees entries that change during its walk. The folder itself stays.
  std::vector<fs::path> entries;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator();
       entry.increment(error)) {
    entries.push_back(*entry);
  }
  for (const fs::path& entry : entries) fs::remove_all(entry, error);
}

}  // namespace

std::string PresetLibrary::GetPresetFolder(const std::string& preset) {
  return fs::path(preset).parent_path().lexically_normal();
}

// Only in the library: the path of the loaded preset may come from a saved state.
bool PresetLibrary::DeletePreset(const std::string& path) {
  std::error_code error;
  // The extension must be ".fxp" in lower case, and the file must lie with the presets or in the
  // installed factory folder.
  if (fs::path(path).extension() != ".fxp" || !iplug::IsFile(path) ||
      !(IsInPresets(path) || IsWithin(GetFactoryPresetsFolder(), path))) {
    return false;
  }
  // Must be found before the file goes: after Rescan the list no longer holds the path whose
  // neighbour is sought.
  const std::string successor = FindSuccessor(CollectPresetPaths(), path);
  if (!fs::remove(path, error)) return false;
  Rescan();
  if (mCurrentPresetPath == path) {
    // Cleared first, so that no path of a deleted file stays behind if the successor can't be
    // loaded. The result tells only of the deletion.
    SetCurrentPresetPath("");
    if (!successor.empty()) LoadPresetFile(successor);
  }
  return true;
}

int PresetLibrary::DeletePresetFolder(const std::string& folder) {
  if (!IsInPresets(folder)) return 0;  // as above
  const std::string imported = GetImportedPresetsFolder();
  // Only folders of the imported presets go with everything in them, at any depth. Elsewhere just
  // the user's presets that lie directly in the folder are removed, and other files stay.
  const bool wholeFolder = IsWithin(imported, folder);
  std::vector<std::string> presets;
  if (wholeFolder) {
    CollectUserPresets<fs::recursive_directory_iterator>(folder, presets);
  } else {
    CollectUserPresets<fs::directory_iterator>(folder, presets);
  }
  // Without a preset of the user nothing is touched, not even other files in an imported folder.
  if (presets.empty()) return 0;

  std::set<std::string> doomed;
  for (const std::string& preset : presets) doomed.insert(MakePresetPathKey(preset));
  std::vector<std::string> paths = CollectPresetPaths();
  const auto current = std::find_if(paths.begin(), paths.end(), [&](const std::string& path) {
    return MakePresetPathKey(path) == MakePresetPathKey(mCurrentPresetPath);
  });
  // With A, B, C, D and C loaded the list becomes C, D, A, B, so D is tried as successor before A.
  // Afterwards `current` points at some other preset and is good only for comparing with the end,
  // which means that the loaded one wasn't listed.
  std::rotate(paths.begin(), current, paths.end());  // the one after it comes first, round the end

  std::error_code error;
  if (!wholeFolder) {
    for (const std::string& preset : presets) fs::remove(preset, error);
  } else if (fs::equivalent(folder, imported, error)) {
    DeleteEverythingIn(folder);
  } else {
    fs::remove_all(folder, error);
  }
  Rescan();
  // Both must hold: if the loaded file was doomed but couldn't be removed, it stays loaded.
  const bool gone = doomed.contains(MakePresetPathKey(mCurrentPresetPath)) &&
                    !fs::exists(mCurrentPresetPath, error);
  if (gone) {
    SetCurrentPresetPath("");
    const auto successor = std::find_if(paths.begin(), paths.end(), [&](const std::string& path) {
      return !doomed.contains(MakePresetPathKey(path));
    });
    // The list is from before the deletion, so the doomed ones had to be passed over. Without a
    // successor that loads, the start preset takes over.
    if (current == paths.end() || successor == paths.end() || !LoadPresetFile(*successor)) {
      mOwner.ResetToInitPreset();
    }
  }
  // Counts what is really gone: of five presets with one that couldn't be removed, four are
  // reported.
  return int(std::count_if(presets.begin(), presets.end(),
                           [&](const std::string& preset) { return !fs::exists(preset, error); }));
}

}  // namespace zarvine
