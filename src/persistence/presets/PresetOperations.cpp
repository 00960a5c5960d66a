// Saves, loads, imports and renames presets.
#include <algorithm>
#include <filesystem>
#include <map>

#include "framework/core/PresetFile.h"
#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "persistence/Autosave.h"
#include "persistence/presets/PresetFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "persistence/presets/ZipArchive.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

constexpr size_t kIdentifierLength = 36;  // of the names that some downloads have

// Where a copy of the file goes in the folder of imported presets.
std::string ImportedName(const std::string& path) {
  const fs::path file = fs::path(path).filename();
  const std::string stem = file.stem();
  // A stem of this length with a dash is taken for an identifier that tells the user nothing, so
  // the name inside the file is used instead.
  if (stem.size() == kIdentifierLength && stem.find('-') != std::string::npos) {
    const std::string written = iplug::ReadProgramName(path);
    const std::string name = iplug::SanitizePresetName(written);
    // An empty name or one of these two says no more than the identifier, and then the file name
    // is kept.
    if (!written.empty() && name != "default" && name != "Init") return name + ".fxp";
  }
  // Only ".fxp" in lower case is left as it is, since deleting and renaming look for exactly that:
  // "Bass" becomes "Bass.fxp", and "Bass.FXP" becomes "Bass.FXP.fxp".
  return file.extension() == ".fxp" ? file.string() : file.string() + ".fxp";
}

// "" when it can't be read or written. Who copies thousands keeps the last `number` of each name,
// and flushes them in the end.
std::string CopyToImported(const std::string& path, const std::string& name,
                           int* number = nullptr) {
  const std::string folder = GetImportedPresetsFolder();
  std::error_code error;
  // A failure isn't tested here; it shows when the copy can't be written.
  fs::create_directories(folder, error);
  std::string preset;
  // The size is asked before reading, so that a huge file is never taken into memory.
  if (fs::file_size(path, error) > iplug::kLargestPresetFile || error) return "";
  if (!iplug::ReadWholeFile(path, preset)) return "";
  const std::string copy = iplug::FreeImportPath(folder + "/" + name, preset, number);
  const iplug::Flush flush = number ? iplug::Flush::kLater : iplug::Flush::kEach;
  return iplug::WriteWholeFile(copy, preset, iplug::Links::kReplaced, flush) ? copy : "";
}

void Tell(std::string* error, const std::string& text) {
  // A later text replaces an earlier one, so after several failures the caller sees the last.
  // Callers that want no text pass null.
  if (error) *error = text;
}

}  // namespace

// Where the loaded preset lies, "" outside the library: a saved state may name any folder.
std::string PresetLibrary::CurrentFolder() const {
  const fs::path current = mCurrentPresetPath, folder = current.parent_path();
  std::error_code error;
  // Needs a preset file in a folder that exists and lies within the library. SavePresetAs writes
  // beside the loaded preset only on this condition.
  const bool known =
      current.extension() == ".fxp" && fs::is_directory(folder, error) && IsInPresets(folder);
  return known ? folder.string() : "";
}

bool PresetLibrary::SavesInPlace(const std::string& name) const {
  // The name is compared as typed, before it is made fit for a file. Factory presets are never
  // saved in place; they lead to a new file.
  return name == CurrentName() && !CurrentFolder().empty() &&
         !IsInFactoryPresets(mCurrentPresetPath);
}

bool PresetLibrary::PresetNameExists(const std::string& name) const {
  const std::string file = "/" + iplug::SanitizePresetName(name) + ".fxp", beside = CurrentFolder();
  std::error_code error;
  // Looks in both folders that SavePresetAs may write to.
  return fs::exists(GetUserPresetsFolder() + file, error) ||
         (!beside.empty() && fs::exists(beside + file, error));
}

bool PresetLibrary::SavePresetAs(const std::string& name) {
  iplug::ByteChunk state;
  // The mark is taken off only while the state is written, and goes back on before anything can
  // fail. A save that doesn't work thus leaves the preset marked as changed.
  const bool wasModified = mOwner.stateModified.exchange(false);  // in its own file it is no longer
  const bool isWhole = mOwner.SerializeState(state);
  if (wasModified) mOwner.stateModified.Restore(true);
  if (!isWhole) return false;
  const std::string safeName = iplug::SanitizePresetName(name);
  if (SavesInPlace(name)) {
    // If this fails there is no second try elsewhere: the user meant this file, and a copy in
    // another folder would leave it outdated.
    if (!iplug::WriteFxpFile(mCurrentPresetPath, CurrentName(), state)) return false;
    mOwner.stateModified = false;
    mOwner.autosave.RescueAtOnce();
    Rescan();
    return true;
  }
  // A factory preset has no place beside it for the user's files, so its changed version goes
  // straight to the user presets.
  const std::string beside = IsInFactoryPresets(mCurrentPresetPath) ? "" : CurrentFolder();
  // The first folder that can be written wins. The folder beside the preset may be empty or
  // read-only, and then the user presets are tried.
  for (const std::string& folder : {beside, GetUserPresetsFolder()}) {
    std::error_code error;
    fs::create_directories(folder, error);
    const std::string path = folder + "/" + safeName + ".fxp";
    if (folder.empty() || error || !WriteFxpFile(path, safeName, state)) continue;
    // The path changes only once the file is written, and before RescueAtOnce and Rescan, so that
    // both already meet the new preset.
    SetCurrentPresetPath(path);
    mOwner.stateModified = false;
    mOwner.Instance().host->StateChanged();  // the name is part of what it saves
    mOwner.autosave.RescueAtOnce();
    Rescan();
    return true;
  }
  return false;
}

bool PresetLibrary::LoadPresetFile(const std::string& path) {
  return IsZipArchive(path) ? ImportZipArchive(path) : LoadState(path);
}

bool PresetLibrary::LoadState(const std::string& path) {
  iplug::ByteChunk state;
  // The path and the mark are touched only after both steps worked, so after a failure the name of
  // the preset before remains.
  if (!ReadPresetFile(path, state) || mOwner.UnserializeState(state, 0) < 0) return false;
  SetCurrentPresetPath(path);
  mOwner.stateModified = false;
  mOwner.DirtyParametersFromUI();  // or the host writes back the values that it remembers
  return true;
}

bool PresetLibrary::ImportPresetFile(const std::string& path, std::string* error) {
  if (IsZipArchive(path)) return ImportZipArchive(path, error);
  // A file with the extension in any case is accepted by its name, another one only if its content
  // is that of a preset.
  const bool named = iplug::ToLowerAscii(fs::path(path).extension().string()) == ".fxp";
  const bool isPreset = iplug::IsFile(path) && (named || iplug::IsPresetFile(path));
  const std::string copy = isPreset ? CopyToImported(path, ImportedName(path)) : "";
  if (!copy.empty()) Rescan();
  // Without a copy the preset is loaded from where it lies. That still counts as success, but the
  // text below tells that it wasn't kept.
  if (!isPreset || !LoadState(copy.empty() ? path : copy)) {
    Tell(error, "There is no preset that can be read in " + path + ".");
    return false;
  }
  if (copy.empty()) Tell(error, "The preset plays, but " + std::string(kNotWritten));
  return true;
}

int PresetLibrary::ImportPresetFolder(const std::string& folder, std::string* error) {
  // Found first: the folder may hold the one that the copies go to.
  std::vector<fs::path> found;
  std::error_code unreadable;
  fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied,
                                         unreadable);
  for (; !unreadable && entry != fs::recursive_directory_iterator(); entry.increment(unreadable)) {
    if (entry->path().extension() == ".fxp" && iplug::IsFile(entry->path())) {
      found.push_back(*entry);
    }
  }
  // Directories are listed in no certain order. Sorting settles which of several equal names gets
  // which number, and which preset is loaded in the end.
  std::sort(found.begin(), found.end());
  std::vector<std::string> imported;
  std::map<std::string, int> numbers;  // behind the last preset of each name
  for (const fs::path& path : found) {
    const std::string name = path.filename();
    // The counter starts at 1 for a new name and is then shared: three files called "Bass.fxp"
    // from different subfolders use the same one, so the search for a free name needn't begin anew
    // each time.
    const std::string copy =
        CopyToImported(path, name, &numbers.try_emplace(name, 1).first->second);
    // One failure doesn't stop the import; the others are still copied, and the result counts only
    // those.
    if (copy.empty()) {
      Tell(error, name + ": " + kNotWritten);
      continue;
    }
    imported.push_back(copy);
  }
  if (found.empty()) Tell(error, "There is no preset in " + folder + ".");
  if (imported.empty()) return 0;
  // The copies were written without flushing each, so they are flushed together here. If that
  // fails the user is told, but the presets are still listed and loaded.
  if (!iplug::FlushFiles(imported)) Tell(error, "The import: " + std::string(kNotWritten));
  Rescan();
  LoadPresetFile(imported.back());
  return int(imported.size());
}

bool PresetLibrary::RenamePreset(const std::string& path, const std::string& newName) {
  if (newName.empty() || fs::path(path).extension() != ".fxp" || !iplug::IsFile(path) ||
      !IsInPresets(path)) {
    return false;
  }
  // The preset stays in its folder; only the name changes, made fit for a file.
  const std::string target =
      fs::path(path).parent_path() / (iplug::SanitizePresetName(newName) + ".fxp");
  if (!iplug::MoveReplacing(path, target)) return false;
  // The loaded preset follows its file. Otherwise its path would name a file that is gone, and
  // SavesInPlace would go by the old name.
  if (mCurrentPresetPath == path) {
    SetCurrentPresetPath(target);
    mOwner.Instance().host->StateChanged();
  }
  mOwner.autosave.RescueAtOnce();
  Rescan();
  return true;
}

void PresetLibrary::LoadNeighbour(int step) {
  // What isn't one preset, such as an archive, must not end the way through the list.
  iplug::LoadPresetNeighbour(CollectPresetPaths(), mCurrentPresetPath, step,
                             [this](const std::string& path) { return LoadState(path); });
}

void PresetLibrary::LoadNextPreset() { LoadNeighbour(1); }
void PresetLibrary::LoadPreviousPreset() { LoadNeighbour(-1); }

}  // namespace zarvine
