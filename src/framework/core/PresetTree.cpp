#include "framework/core/PresetTree.h"

#include <algorithm>
#include <filesystem>

namespace iplug {

namespace fs = std::filesystem;

namespace {

std::vector<PresetEntry> ListFolder(const fs::path& folder, PresetOrder order) {
  std::vector<PresetEntry> found;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error); !error && entry != fs::directory_iterator();
       entry.increment(error)) {
    std::error_code unknown;
    const fs::path& path = entry->path();
    const bool isFolder = entry->is_directory(unknown);
    if (path.filename().string()[0] == '.' || (!isFolder && path.extension() != ".fxp")) continue;
    found.push_back({path.stem(), path, isFolder, {}});
  }
  if (error) return {};
  std::sort(found.begin(), found.end(), order);
  return found;
}

// `parents`: the folders that this one lies in, as they really are. A link back to one of them
// would go on for ever.
std::vector<PresetEntry> ScanFolder(const fs::path& folder, PresetOrder order,
                                    std::vector<fs::path> parents) {
  std::error_code error;
  const fs::path real = fs::canonical(folder, error);
  if (error || std::find(parents.begin(), parents.end(), real) != parents.end()) return {};
  parents.push_back(real);
  std::vector<PresetEntry> entries = ListFolder(folder, order);
  for (PresetEntry& entry : entries) {
    if (entry.isFolder) entry.children = ScanFolder(entry.path, order, parents);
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

std::vector<PresetEntry> ScanPresets(const std::string& folder, PresetOrder order) {
  return ScanFolder(folder, order, {});
}

std::vector<std::string> CollectPresetPaths(const std::vector<PresetEntry>& tree) {
  std::vector<std::string> paths;
  CollectFiles(tree, paths);
  return paths;
}

std::string FindPresetNeighbour(const std::vector<std::string>& paths, const std::string& path) {
  const auto found = std::find(paths.begin(), paths.end(), path);
  if (found == paths.end()) return "";
  if (found + 1 != paths.end()) return found[1];
  return found != paths.begin() ? found[-1] : "";
}

void LoadPresetNeighbour(const std::vector<std::string>& paths, const std::string& current,
                         int step, const std::function<bool(const std::string&)>& load) {
  const auto found = std::find(paths.begin(), paths.end(), current);
  if (found == paths.end() && step < 0) return;
  int next = found == paths.end() ? 0 : int(found - paths.begin()) + step;
  while (next >= 0 && next < int(paths.size()) && !load(paths[size_t(next)])) next += step;
}

}  // namespace iplug
