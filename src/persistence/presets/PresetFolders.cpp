#include "persistence/presets/PresetFolders.h"

#include <algorithm>
#include <filesystem>

#include "framework/os/Text.h"
#include "persistence/DataFolders.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

// "" for a user without a home.
std::string InUserData(const char* name) {
  const std::string data = GetUserDataFolder();
  return data.empty() ? "" : data + name;
}

}  // namespace

std::string GetPresetsFolder() { return InUserData("/presets"); }
std::string GetUserPresetsFolder() { return InUserData("/presets/user presets"); }
std::string GetImportedPresetsFolder() { return InUserData("/presets/imported"); }
std::string GetImportedSamplesFolder() { return InUserData("/Imported Samples"); }
std::string GetFactoryPresetsFolder() { return GetFactoryContentFolder() + "/Factory Presets"; }

std::string MakePresetPathKey(const std::string& path) {
  return iplug::ToLowerAscii(fs::path(path).lexically_normal().string());
}

bool IsInFactoryPresets(const std::string& path) {
  if (path.empty()) return false;
  const std::string folder = MakePresetPathKey(fs::path(path).parent_path());
  const std::string factory = MakePresetPathKey(GetFactoryPresetsFolder());
  return folder == factory || folder.starts_with(factory + "/") ||
         folder == MakePresetPathKey(GetPresetsFolder());
}

bool IsWithin(const std::string& folder, const std::string& path) {
  if (folder.empty() || path.empty()) return false;
  std::error_code error;
  const fs::path outer = fs::weakly_canonical(folder, error);
  if (error) return false;
  const fs::path inner = fs::weakly_canonical(path, error);
  if (error) return false;
  const fs::path between = inner.lexically_relative(outer);
  return !between.empty() && *between.begin() != "..";
}

bool IsInPresets(const std::string& path) {
  const std::string presets = GetPresetsFolder();
  const fs::path below = fs::path(path).lexically_relative(presets);
  const bool named = !below.empty() && std::find(below.begin(), below.end(), "..") == below.end();
  return (named && !presets.empty()) || IsWithin(presets, path);
}

}  // namespace zarvine
