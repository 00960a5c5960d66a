/*
 * Builds the paths of the preset and sample folders and tells which of them a preset belongs to.
 * The user's folders hang below the user data folder and are empty without one, while factory
 * presets lie below the factory content. Paths are compared by a key, so that case and detours in
 * the spelling don't matter.
 */
#include "persistence/presets/PresetFolders.h"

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

// Works on the text alone and follows no links: "a/./Bass.fxp" and "a/x/../bass.fxp" both give
// "a/bass.fxp".
std::string MakePresetPathKey(const std::string& path) {
  return iplug::ToLowerAscii(fs::path(path).lexically_normal().string());
}

bool IsInFactoryPresets(const std::string& path) {
  if (path.empty()) return false;
  const std::string folder = MakePresetPathKey(fs::path(path).parent_path());
  const std::string factory = MakePresetPathKey(GetFactoryPresetsFolder());
  // The slash keeps a folder such as "Factory Presets 2" from counting as one below "Factory
  // Presets". For the presets folder only equality counts, so presets in its subfolders are not
  // factory ones.
  return folder == factory || folder.starts_with(factory + "/") ||
         folder == MakePresetPathKey(GetPresetsFolder());
}

bool IsInPresets(const std::string& path) { return iplug::BelongsTo(GetPresetsFolder(), path); }

}  // namespace zarvine
