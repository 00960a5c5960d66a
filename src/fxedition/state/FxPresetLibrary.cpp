#include "fxedition/state/FxPresetLibrary.h"

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "framework/core/PresetFile.h"
#include "framework/os/Files.h"
#include "framework/os/Folders.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/state/FxSettings.h"
#include "fxedition/state/FxStateChunk.h"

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

// What is only shown is left out.
iplug::ByteChunk EncodeSound(SavedState& state) {
  state.presetPath.clear();
  state.params[kParamReverbPage] = 0;
  for (SavedState::Block& block : state.blocks) block.driveCrushView = block.vocoderView = false;
  iplug::ByteChunk sound;
  EncodeState(state, sound);
  return sound;
}

bool IsPreset(const std::string& path) {
  std::error_code error;
  return fs::path(path).extension() == ".fxp" && fs::is_regular_file(path, error);
}

bool IsSameFile(const std::string& a, const std::string& b) {
  std::error_code error;
  return fs::equivalent(a, b, error);
}

bool IsOurs(const std::string& path) {
  return IsPreset(path) && iplug::BelongsTo(GetFxPresetsFolder(), path);
}

// The folder begins with the chains that came with the plug-in. Afterwards they are the user's own:
// what is changed or deleted stays so.
void MakePresetsFolder() {
  const std::string presets = GetFxPresetsFolder();
  std::error_code error;
  if (presets.empty() || fs::exists(presets, error)) return;
  fs::create_directories(GetFxDataFolder(), error);
  // It appears whole or not at all: hosts try several plug-ins at once, and end some half way.
  std::string coming = presets + ".XXXXXX";
  if (!mkdtemp(coming.data())) return;
  fs::permissions(coming, fs::status(GetFxDataFolder(), error).permissions(), error);
  const std::string chains =
      iplug::CommonDataFolder() + "/Quendry/Zarvine/Factory Content/Effect Chains";
  for (fs::directory_iterator entry(chains, error); !error && entry != fs::directory_iterator();
       entry.increment(error)) {
    std::error_code unreadable;
    fs::copy_file(*entry, fs::path(coming) / entry->path().filename(), unreadable);
  }
  fs::rename(coming, presets, error);
  if (error) fs::remove_all(coming, error);
}

}  // namespace

std::string GetFxPresetsFolder() { return InData("/presets"); }
std::string GetFxUserPresetsFolder() { return InData("/presets/user presets"); }
std::string GetFxImportedPresetsFolder() { return InData("/presets/imported"); }

FxPresetLibrary::FxPresetLibrary(ZarvineFX& owner) : mOwner(owner) { CreateFoldersAndRescan(); }

void FxPresetLibrary::CreateFoldersAndRescan() {
  MakePresetsFolder();
  for (const std::string& folder : {GetFxUserPresetsFolder(), GetFxImportedPresetsFolder()}) {
    std::error_code error;
    if (!folder.empty()) fs::create_directories(folder, error);
  }
  Rescan();
}

void FxPresetLibrary::Rescan() {
  mEntries = iplug::ScanPresets(GetFxPresetsFolder(), CompareFxPresetEntries);
}

// ---- The preset that is shown

std::string FxPresetLibrary::CurrentPresetPath() const {
  std::lock_guard lock(mOwner.stateMutex);
  return mCurrent;
}

void FxPresetLibrary::TakeStoredPath(const std::string& path) {
  std::lock_guard lock(mOwner.stateMutex);
  mCurrent = path;
  mSavedSound.reset();
  ++mOwner.changes;
}

void FxPresetLibrary::ShowAsLoaded(const std::string& path) {
  std::lock_guard lock(mOwner.stateMutex);
  mCurrent = path;
  mSavedSound = EncodeSound(*mOwner.CopyState());
  ++mOwner.changes;
}

bool FxPresetLibrary::IsCurrentOnDisk() const { return IsOurs(CurrentPresetPath()); }

std::string FxPresetLibrary::CurrentCategory() const {
  const std::string current = CurrentPresetPath();
  if (current.empty()) return "Init";
  const fs::path folder = fs::path(current).parent_path();
  if (folder.empty()) return "Default";
  return folder.filename() == "presets" ? "Factory" : folder.filename().string();
}

std::string FxPresetLibrary::CurrentName() const {
  const std::string current = CurrentPresetPath();
  return current.empty() ? "Default" : fs::path(current).stem().string();
}

std::string FxPresetLibrary::CurrentDisplayName() const {
  return IsModified() ? CurrentName() + "*" : CurrentName();
}

// Empty when it can't be read: then no file has what plays.
iplug::ByteChunk FxPresetLibrary::ReadCurrentSound() const {
  if (mCurrent.empty()) return EncodeSound(*StartState());
  const auto state = mOwner.CopyState();  // what an older preset doesn't hold stays as it is
  iplug::ByteChunk preset;
  if (!IsOurs(mCurrent) || !iplug::ReadPresetFile(mCurrent, preset) ||
      DecodeState(preset, 0, *state) < 0) {
    return {};
  }
  for (int param = 0; param < kParameters; ++param) {
    double& value = state->params[size_t(param)];
    value = mOwner.GetParam(param)->Constrain(value);
  }
  return EncodeSound(*state);
}

bool FxPresetLibrary::IsModified() const {
  constexpr double kEcho = 1e-6;  // of the range: hosts give values back as floats
  std::lock_guard lock(mOwner.stateMutex);
  if (!mSavedSound) mSavedSound = ReadCurrentSound();
  const auto state = mOwner.CopyState();
  for (int param = 0, at = 0; param < kParameters; ++param) {
    double saved = 0, &now = state->params[size_t(param)];
    at = mSavedSound->Get(at, saved);
    const iplug::IParam& known = *mOwner.GetParam(param);
    if (now != saved && std::abs(known.Normalize(now) - known.Normalize(saved)) < kEcho)
      now = saved;
  }
  const iplug::ByteChunk sound = EncodeSound(*state);
  return sound.Size() != mSavedSound->Size() ||
         std::memcmp(sound.Data(), mSavedSound->Data(), size_t(sound.Size())) != 0;
}

// ---- Files

// A preset keeps its file's name under its own, also one that nobody could type.
std::string FxPresetLibrary::FileFor(const std::string& folder, const std::string& name) const {
  const bool keeps = name == CurrentName() && IsCurrentOnDisk();
  return folder + "/" + (keeps ? name : iplug::SanitizePresetName(name)) + ".fxp";
}

bool FxPresetLibrary::WouldReplace(const std::string& folder, const std::string& name) const {
  const std::string path = FileFor(folder, name);
  std::error_code error;
  return fs::exists(path, error) && !IsSameFile(path, CurrentPresetPath());
}

bool FxPresetLibrary::SavePresetAs(const std::string& name, bool replace) {
  const std::string folder = GetFxUserPresetsFolder(), path = FileFor(folder, name);
  if (folder.empty() || (!replace && WouldReplace(folder, name))) return false;
  std::error_code error;
  fs::create_directories(folder, error);
  const auto state = mOwner.CopyState();
  state->presetPath.clear();  // the file's place tells which one it is
  iplug::ByteChunk chunk;
  EncodeState(*state, chunk);
  if (!iplug::WriteFxpFile(path, CurrentName(), chunk)) return false;
  ShowAsLoaded(path);
  Rescan();
  return true;
}

bool FxPresetLibrary::LoadPresetFile(const std::string& path) {
  iplug::ByteChunk state;
  if (!iplug::ReadPresetFile(path, state) || mOwner.UnserializeState(state, 0) < 0) return false;
  ShowAsLoaded(path);
  return true;
}

void FxPresetLibrary::LoadStartPreset() {
  mOwner.ResetToInitPreset();
  ShowAsLoaded("");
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
  if (newName.empty() || !IsOurs(path)) return false;
  const std::string target = FileFor(fs::path(path).parent_path(), newName);
  std::error_code error;
  if (!replace && fs::exists(target, error) && !IsSameFile(path, target)) return false;
  if (target != path && !iplug::MoveReplacing(path, target)) return false;
  {
    std::lock_guard lock(mOwner.stateMutex);
    if (mCurrent == path) mCurrent = target;
    ++mOwner.changes;
  }
  Rescan();
  return true;
}

bool FxPresetLibrary::DeletePreset(const std::string& path) {
  std::error_code error;
  if (!IsOurs(path)) return false;
  const std::string next = iplug::FindPresetNeighbour(iplug::CollectPresetPaths(mEntries), path);
  if (!fs::remove(path, error)) return false;
  Rescan();
  // Without one it plays on, but nobody wants it kept.
  if (CurrentPresetPath() == path && (next.empty() || !LoadPresetFile(next))) ShowAsLoaded("");
  return true;
}

void FxPresetLibrary::LoadNeighbour(int step) {
  Rescan();  // other instances save, too
  iplug::LoadPresetNeighbour(iplug::CollectPresetPaths(mEntries), CurrentPresetPath(), step,
                             [this](const std::string& path) { return LoadPresetFile(path); });
}

void FxPresetLibrary::LoadNextPreset() { LoadNeighbour(1); }
void FxPresetLibrary::LoadPreviousPreset() { LoadNeighbour(-1); }

}  // namespace fxedition
