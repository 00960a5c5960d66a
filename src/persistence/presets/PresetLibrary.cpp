// What presets there are, and what the loaded one is called.
#include "persistence/presets/PresetLibrary.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <utility>

#include "framework/os/Text.h"
#include "media/SampleFolders.h"
#include "persistence/Autosave.h"
#include "persistence/presets/NaturalOrder.h"
#include "persistence/presets/PresetArchiveNames.h"
#include "persistence/presets/PresetFolders.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;
using iplug::PresetEntry;

namespace {

// The user's own presets first, loose files last.
int PresetSortGroup(const PresetEntry& entry) {
  // The lower group comes first: user presets, imported ones, other folders, loose files.
  if (!entry.isFolder) return 3;
  const std::string name = iplug::ToLowerAscii(entry.FileName());
  return name == "user presets" ? 0 : name == "imported" ? 1 : 2;
}

bool ComparePresetEntries(const PresetEntry& a, const PresetEntry& b) {
  const int groupA = PresetSortGroup(a), groupB = PresetSortGroup(b);
  if (groupA != groupB) return groupA < groupB;
  // Folders are ordered by file name alone. Files go by preset name first, and the file name
  // decides between equal ones, which keeps their order fixed.
  const int order = a.isFolder ? 0 : CompareNatural(a.name, b.name);
  return (order != 0 ? order : CompareNatural(a.FileName(), b.FileName())) < 0;
}

}  // namespace

// Builds the list anew from both places. Call it after each change to the files, since
// CollectPresetPaths and with it the search for neighbours see only this list.
void PresetLibrary::Rescan() {
  std::vector<PresetEntry> factory =
      iplug::ScanPresets(GetFactoryPresetsFolder(), ComparePresetEntries);
  // Names in lower case, so that a loose copy is recognised whatever its case. It must be filled
  // before the user's entries are filtered.
  std::set<std::string> installed;
  for (const PresetEntry& entry : factory) {
    if (!entry.isFolder) installed.insert(iplug::ToLowerAscii(entry.name));
  }
  mEntries = iplug::ScanPresets(GetPresetsFolder(), ComparePresetEntries);
  std::erase_if(mEntries, [&](const PresetEntry& entry) {
    // Media lay here once; and what was installed since hides its loose copy.
    return entry.isFolder ? entry.FileName() == "imported samples"
                          : installed.contains(iplug::ToLowerAscii(entry.name));
  });
  // The factory presets come last; the two parts are each sorted, but not merged.
  std::move(factory.begin(), factory.end(), std::back_inserter(mEntries));
}

std::vector<std::string> PresetLibrary::CollectPresetPaths() const {
  return iplug::CollectPresetPaths(mEntries);
}

void PresetLibrary::SetCurrentPresetPath(const std::string& path) {
  // Readers on other threads hold the same mutex, so the path must not be changed in any other
  // way.
  std::lock_guard lock(mOwner.projectMutex);
  // After a crash the next start would save over the preset before.
  if (std::exchange(mCurrentPresetPath, path) != path) mOwner.autosave.hasChanged = true;
}

std::string PresetLibrary::CurrentCategory() const {
  // Without a path it is the start preset, and a bare file name has no folder to show. Otherwise
  // the folder's name is the category: "presets/imported/Bass.fxp" gives "imported",
  // "presets/Bass.fxp" gives "Factory".
  if (mCurrentPresetPath.empty()) return "Init";
  const fs::path folder = fs::path(mCurrentPresetPath).parent_path();
  if (folder.empty()) return "Default";
  const std::string name = folder.filename().string();
  return name == "presets" || name == "Factory Presets" ? "Factory" : name;
}

std::string PresetLibrary::CurrentName() const {
  return mCurrentPresetPath.empty() ? "Default" : fs::path(mCurrentPresetPath).stem().string();
}

std::string PresetLibrary::CurrentDisplayName() const {
  return mOwner.stateModified ? CurrentName() + "*" : CurrentName();
}

bool PresetLibrary::IsFactorySamplePath(const std::string& path) const {
  // Backslashes are turned first, since otherwise a path from Windows would be one single part on
  // other systems.
  const fs::path normal = fs::path(WithSlashes(path)).lexically_normal();
  if (normal.is_absolute() && IsWithin(mOwner.sampleFolders.samples, normal)) return true;
  // From another computer.
  std::string before;
  // Looks at the folder names only, as the place itself may not exist here.
  // "C:\Zarvine\Samples\Kick.wav" counts, because "samples" follows "zarvine" directly;
  // "/music/samples/Kick.wav" doesn't.
  for (const fs::path& part : normal) {
    const std::string name = iplug::ToLowerAscii(part.string());
    if (name == "factory samples" || (name == "samples" && before == "zarvine")) return true;
    before = name;
  }
  return false;
}

}  // namespace zarvine
