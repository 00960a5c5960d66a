#pragma once

#include <string>
#include <vector>

#include "framework/core/PresetTree.h"

namespace fxedition {

class ZarvineFX;

std::string GetFxPresetsFolder();  // "" when the system names none
std::string GetFxUserPresetsFolder();
std::string GetFxImportedPresetsFolder();

// The presets on disk and the one that is loaded. UI thread. Paths are UTF-8. Nothing here asks or
// tells the user: false means that it didn't work.
class FxPresetLibrary {
 public:
  explicit FxPresetLibrary(ZarvineFX& owner);

  void CreateFoldersAndRescan();
  void Rescan();
  const std::vector<iplug::PresetEntry>& Entries() const { return mEntries; }

  const std::string& CurrentPresetPath() const { return mCurrent; }  // "": the start preset
  void ForgetCurrentPreset() { mCurrent.clear(); }                   // after "Init"
  std::string CurrentCategory() const;
  std::string CurrentDisplayName() const;

  // Saving or renaming under this name would replace another preset than the current one. Both
  // refuse that without `replace`.
  bool WouldReplace(const std::string& folder, const std::string& name) const;
  bool SavePresetAs(const std::string& name, bool replace = false);
  bool RenamePreset(const std::string& path, const std::string& newName, bool replace = false);
  bool LoadPresetFile(const std::string& path);
  bool ImportPresetFile(const std::string& path);
  bool DeletePreset(const std::string& path);  // its neighbour takes its place
  void LoadNextPreset();
  void LoadPreviousPreset();

 private:
  void LoadNeighbour(int step);

  ZarvineFX& mOwner;
  std::vector<iplug::PresetEntry> mEntries;
  std::string mCurrent;
};

}  // namespace fxedition
