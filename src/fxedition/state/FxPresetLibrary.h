#pragma once

#include <optional>
#include <string>
#include <vector>

#include "framework/core/ByteChunk.h"
#include "framework/core/PresetTree.h"

namespace fxedition {

class ZarvineFX;

std::string GetFxPresetsFolder();  // "" when the system names none
std::string GetFxUserPresetsFolder();
std::string GetFxImportedPresetsFolder();

// The presets on disk and the one that is loaded. UI thread, unless said otherwise. Paths are
// UTF-8. Nothing here asks or tells the user: false means that it didn't work.
class FxPresetLibrary {
 public:
  explicit FxPresetLibrary(ZarvineFX& owner);

  void CreateFoldersAndRescan();
  void Rescan();
  const std::vector<iplug::PresetEntry>& Entries() const { return mEntries; }

  // ---- The preset that is shown. A saved state may have named it, and then it may lie anywhere.
  std::string CurrentPresetPath() const;         // "": the start preset. Any thread
  void TakeStoredPath(const std::string& path);  // of the state that plays from now on. Any thread
  bool IsCurrentOnDisk() const;                  // where it can be renamed and deleted
  std::string CurrentCategory() const;
  std::string CurrentName() const;
  std::string CurrentDisplayName() const;  // ends in "*" while the sound differs from the preset
  bool IsModified() const;                 // what plays would be lost with another preset

  // Saving or renaming under this name would replace another preset than the current one. Both
  // refuse that without `replace`.
  bool WouldReplace(const std::string& folder, const std::string& name) const;
  bool SavePresetAs(const std::string& name, bool replace = false);
  bool RenamePreset(const std::string& path, const std::string& newName, bool replace = false);
  bool LoadPresetFile(const std::string& path);
  void LoadStartPreset();
  bool ImportPresetFile(const std::string& path);
  bool DeletePreset(const std::string& path);  // its neighbour takes its place
  void LoadNextPreset();
  void LoadPreviousPreset();

 private:
  std::string FileFor(const std::string& folder, const std::string& name) const;
  void ShowAsLoaded(const std::string& path);  // it sounds as what plays now
  iplug::ByteChunk ReadCurrentSound() const;
  void LoadNeighbour(int step);

  ZarvineFX& mOwner;
  std::vector<iplug::PresetEntry> mEntries;
  // Under the owner's state lock.
  std::string mCurrent;
  mutable std::optional<iplug::ByteChunk> mSavedSound;  // of that preset; none: not read yet
};

}  // namespace fxedition
