#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace iplug {

// The presets below a folder, as menus show them and as one steps through them. Paths are UTF-8.
struct PresetEntry {
  std::string name;  // as it is shown
  std::string path;
  bool isFolder = false;
  std::vector<PresetEntry> children;  // of a folder, in their order

  std::string_view FileName() const { return std::string_view(path).substr(path.rfind('/') + 1); }
};

// True: `a` is listed above `b`.
using PresetOrder = bool (*)(const PresetEntry& a, const PresetEntry& b);

// Preset files and folders, also empty ones; nothing hidden.
std::vector<PresetEntry> ScanPresets(const std::string& folder, PresetOrder order);

std::vector<std::string> CollectPresetPaths(const std::vector<PresetEntry>& tree);  // of the files

// What plays in place of a preset that goes: the one after it, or else the one before; "" if none.
std::string FindPresetNeighbour(const std::vector<std::string>& paths, const std::string& path);

// Loads the next preset (`step` 1) or the previous one (-1). A damaged one must not end the way
// through the list: the one after it is tried.
void LoadPresetNeighbour(const std::vector<std::string>& paths, const std::string& current,
                         int step, const std::function<bool(const std::string&)>& load);

}  // namespace iplug
