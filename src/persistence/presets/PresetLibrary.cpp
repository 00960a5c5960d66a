// What presets there are, and what the loaded one is called.
#include "persistence/presets/PresetLibrary.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "framework/os/Text.h"
#include "persistence/presets/NaturalOrder.h"
#include "persistence/presets/PresetFolders.h"
#include "plugin/AllThemes.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

struct FoundEntry {
  std::string fileName, path;
  bool isFolder;

  std::string Name() const { return fs::path(fileName).stem().string(); }
};

// The user's own presets first, loose files last.
int PresetSortGroup(const FoundEntry& entry) {
  if (!entry.isFolder) return 3;
  const std::string name = iplug::ToLowerAscii(entry.fileName);
  return name == "user presets" ? 0 : name == "imported" ? 1 : 2;
}

bool ComparePresetEntries(const FoundEntry& a, const FoundEntry& b) {
  const int groupA = PresetSortGroup(a), groupB = PresetSortGroup(b);
  if (groupA != groupB) return groupA < groupB;
  const int order = a.isFolder ? 0 : CompareNatural(a.Name(), b.Name());
  return (order != 0 ? order : CompareNatural(a.fileName, b.fileName)) < 0;
}

std::vector<FoundEntry> ListFolder(const fs::path& folder) {
  std::vector<FoundEntry> found;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator();
       entry.increment(error)) {
    std::error_code unknown;
    const fs::path& path = entry->path();
    const bool isFolder = entry->is_directory(unknown);
    if (path.filename().string()[0] == '.' || (!isFolder && path.extension() != ".fxp")) continue;
    found.push_back({path.filename(), path, isFolder});
  }
  if (error) return {};
  std::sort(found.begin(), found.end(), ComparePresetEntries);
  return found;
}

// `parents`: the folders that this one lies in, as they really are. A link back to one of them
// would go on for ever.
std::vector<PresetEntry> ScanFolder(const fs::path& folder, std::vector<fs::path> parents = {}) {
  std::error_code error;
  const fs::path real = fs::canonical(folder, error);
  if (error || std::find(parents.begin(), parents.end(), real) != parents.end()) return {};
  parents.push_back(real);
  std::vector<PresetEntry> entries;
  for (const FoundEntry& found : ListFolder(folder)) {
    entries.push_back({found.Name(), found.path, found.isFolder, {}});
    if (found.isFolder) entries.back().children = ScanFolder(found.path, parents);
  }
  return entries;
}

void CollectFiles(const std::vector<PresetEntry>& entries, std::vector<std::string>& paths) {
  for (const PresetEntry& entry : entries) {
    if (!entry.isFolder) paths.push_back(entry.path);
    CollectFiles(entry.children, paths);
  }
}

}  // namespace

void PresetLibrary::Rescan() {
  std::vector<PresetEntry> factory = ScanFolder(GetFactoryPresetsFolder());
  std::set<std::string> installed;
  for (const PresetEntry& entry : factory) {
    if (!entry.isFolder) installed.insert(iplug::ToLowerAscii(entry.name));
  }
  mEntries = ScanFolder(GetPresetsFolder());
  std::erase_if(mEntries, [&](const PresetEntry& entry) {
    // Media lay here once; and what was installed since hides its loose copy.
    return entry.isFolder ? fs::path(entry.path).filename() == "imported samples"
                          : installed.contains(iplug::ToLowerAscii(entry.name));
  });
  std::move(factory.begin(), factory.end(), std::back_inserter(mEntries));
}

std::vector<std::string> PresetLibrary::CollectPresetPaths() const {
  std::vector<std::string> paths;
  CollectFiles(mEntries, paths);
  return paths;
}

void PresetLibrary::SetCurrentPresetPath(const std::string& path) {
  std::lock_guard lock(mOwner.engineMutex);
  mCurrentPresetPath = path;
}

std::string PresetLibrary::CurrentCategory() const {
  if (mCurrentPresetPath.empty()) return "Init";
  const fs::path folder = fs::path(mCurrentPresetPath).parent_path();
  if (folder.empty()) return "Default";
  const std::string name = folder.filename().string();
  return name == "presets" || name == "Factory Presets" ? "Factory" : name;
}

std::string PresetLibrary::CurrentDisplayName() const {
  const std::string name =
      mCurrentPresetPath.empty() ? "Default" : fs::path(mCurrentPresetPath).stem().string();
  return mOwner.stateModified ? name + "*" : name;
}

bool PresetLibrary::IsFactorySamplePath(const std::string& path) const {
  std::string slashed = path;
  std::replace(slashed.begin(), slashed.end(), '\\', '/');
  const fs::path normal = fs::path(slashed).lexically_normal();
  if (normal.is_absolute() && IsWithin(mOwner.sampleFolders.samples, normal)) return true;
  // From another computer.
  std::string before;
  for (const fs::path& part : normal) {
    const std::string name = iplug::ToLowerAscii(part.string());
    if (name == "factory samples" || (name == "samples" && before == "zarvine")) return true;
    before = name;
  }
  return false;
}

}  // namespace zarvine
