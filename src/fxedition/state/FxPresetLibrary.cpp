#include "fxedition/state/FxPresetLibrary.h"

#include <filesystem>

#include "framework/core/PresetFile.h"
#include "framework/os/Files.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/state/FxSettings.h"

namespace fxedition {

namespace fs = std::filesystem;

namespace {

std::string InData(const char* folder) {
  const std::string data = GetFxDataFolder();
  return data.empty() ? "" : data + folder;
}

// Folders first, then by the bytes of their names.
bool CompareFxPresetEntries(const iplug::PresetEntry& a, const iplug::PresetEntry& b) {
  return a.isFolder != b.isFolder ? a.isFolder : a.path < b.path;
}

std::string FileFor(const std::string& folder, const std::string& name) {
  return folder + "/" + iplug::SanitizePresetName(name) + ".fxp";
}

bool IsPreset(const std::string& path) {
  std::error_code error;
  return fs::path(path).extension() == ".fxp" && fs::is_regular_file(path, error);
}

bool IsSameFile(const std::string& a, const std::string& b) {
  std::error_code error;
  return fs::equivalent(a, b, error);
}

}  // namespace

std::string GetFxPresetsFolder() { return InData("/presets"); }
std::string GetFxUserPresetsFolder() { return InData("/presets/user presets"); }
std::string GetFxImportedPresetsFolder() { return InData("/presets/imported"); }

FxPresetLibrary::FxPresetLibrary(ZarvineFX& owner) : mOwner(owner) { CreateFoldersAndRescan(); }

void FxPresetLibrary::CreateFoldersAndRescan() {
  for (const std::string& folder : {GetFxUserPresetsFolder(), GetFxImportedPresetsFolder()}) {
    std::error_code error;
    if (!folder.empty()) fs::create_directories(folder, error);
  }
  Rescan();
}

void FxPresetLibrary::Rescan() {
  mEntries = iplug::ScanPresets(GetFxPresetsFolder(), CompareFxPresetEntries);
}

std::string FxPresetLibrary::CurrentCategory() const {
  if (mCurrent.empty()) return "Init";
  const fs::path folder = fs::path(mCurrent).parent_path();
  if (folder.empty()) return "Default";
  return folder.filename() == "presets" ? "Factory" : folder.filename().string();
}

std::string FxPresetLibrary::CurrentDisplayName() const {
  return mCurrent.empty() ? "Default" : fs::path(mCurrent).stem().string();
}

bool FxPresetLibrary::WouldReplace(const std::string& folder, const std::string& name) const {
  const std::string path = FileFor(folder, name);
  std::error_code error;
  return fs::exists(path, error) && !IsSameFile(path, mCurrent);
}

bool FxPresetLibrary::SavePresetAs(const std::string& name, bool replace) {
  const std::string folder = GetFxUserPresetsFolder(), path = FileFor(folder, name);
  if (folder.empty() || (!replace && WouldReplace(folder, name))) return false;
  iplug::ByteChunk state;
  std::error_code error;
  fs::create_directories(folder, error);
  if (!mOwner.SerializeState(state) || !iplug::WriteFxpFile(path, CurrentDisplayName(), state)) {
    return false;
  }
  mCurrent = path;
  Rescan();
  return true;
}

bool FxPresetLibrary::LoadPresetFile(const std::string& path) {
  iplug::ByteChunk state;
  if (!iplug::ReadPresetFile(path, state) || mOwner.UnserializeState(state, 0) < 0) return false;
  mCurrent = path;
  return true;
}

// Another preset of that name stays, and nothing stays of one that can't be read.
bool FxPresetLibrary::ImportPresetFile(const std::string& path) {
  const std::string folder = GetFxImportedPresetsFolder();
  std::string preset;
  std::error_code error;
  if (folder.empty() || !IsPreset(path) || fs::file_size(path, error) > iplug::kLargestPresetFile ||
      error || !iplug::ReadWholeFile(path, preset)) {
    return false;
  }
  fs::create_directories(folder, error);
  const std::string copy =
      iplug::FreeImportPath(folder + "/" + fs::path(path).filename().string(), preset);
  const bool isNew = !fs::exists(copy, error);
  if (isNew && !iplug::WriteWholeFile(copy, preset)) return false;
  const bool loaded = LoadPresetFile(copy);
  if (isNew && !loaded) fs::remove(copy, error);
  Rescan();
  return loaded;
}

bool FxPresetLibrary::RenamePreset(const std::string& path, const std::string& newName,
                                   bool replace) {
  if (newName.empty() || !IsPreset(path)) return false;
  const std::string target = FileFor(fs::path(path).parent_path(), newName);
  std::error_code error;
  if (!replace && fs::exists(target, error) && !IsSameFile(path, target)) return false;
  if (target != path && !iplug::MoveReplacing(path, target)) return false;
  if (mCurrent == path) mCurrent = target;
  Rescan();
  return true;
}

bool FxPresetLibrary::DeletePreset(const std::string& path) {
  std::error_code error;
  if (!IsPreset(path)) return false;
  const std::string next = iplug::FindPresetNeighbour(iplug::CollectPresetPaths(mEntries), path);
  if (!fs::remove(path, error)) return false;
  Rescan();
  if (mCurrent == path) {
    mCurrent.clear();
    if (!next.empty()) LoadPresetFile(next);
  }
  return true;
}

void FxPresetLibrary::LoadNeighbour(int step) {
  Rescan();  // other instances save, too
  iplug::LoadPresetNeighbour(iplug::CollectPresetPaths(mEntries), mCurrent, step,
                             [this](const std::string& path) { return LoadPresetFile(path); });
}

void FxPresetLibrary::LoadNextPreset() { LoadNeighbour(1); }
void FxPresetLibrary::LoadPreviousPreset() { LoadNeighbour(-1); }

}  // namespace fxedition
