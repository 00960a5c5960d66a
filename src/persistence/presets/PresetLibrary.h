#pragma once

#include <string>
#include <vector>

#include "framework/core/PresetTree.h"

namespace zarvine {

class Zarvine;

// The presets on disk and the one that is loaded. UI thread, unless said otherwise. Paths are
// UTF-8. Nothing here asks or tells the user: false and 0 mean that it didn't work.
class PresetLibrary {
 public:
  explicit PresetLibrary(Zarvine& owner) : mOwner(owner) {}

  // ---- What there is: PresetLibrary.cpp
  void Rescan();
  const std::vector<iplug::PresetEntry>& Entries() const { return mEntries; }
  std::vector<std::string> CollectPresetPaths() const;  // of the files, in the order of the tree
  int CountPresets() const { return int(CollectPresetPaths().size()); }

  // ---- The loaded preset. Its path may come from a saved state and lead anywhere.
  // "" for the start preset. Other threads read it under `projectMutex`.
  const std::string& CurrentPresetPath() const { return mCurrentPresetPath; }
  void SetCurrentPresetPath(const std::string& path);
  std::string CurrentCategory() const;
  std::string CurrentName() const;
  std::string CurrentDisplayName() const;  // ends in "*" while the sound differs from the preset

  // ---- Presets as files: PresetOperations.cpp
  // Under its own name one of the user's is saved to its very file, whatever that is called.
  bool SavesInPlace(const std::string& name) const;
  bool PresetNameExists(const std::string& name) const;  // saving would replace a file
  bool SavePresetAs(const std::string& name);
  bool LoadPresetFile(const std::string& path);  // an archive is imported
  void LoadNextPreset();
  void LoadPreviousPreset();
  // Into the library, and the last one is loaded. Another preset of the same name stays: the new
  // one gets a number. `error` gets a text for the user, here and below, also when only some of it
  // didn't work.
  bool ImportPresetFile(const std::string& path, std::string* error = nullptr);
  int ImportPresetFolder(const std::string& folder, std::string* error = nullptr);  // all below it
  bool RenamePreset(const std::string& path, const std::string& newName);

  // ---- PresetDeletion.cpp
  bool DeletePreset(const std::string& path);
  int DeletePresetFolder(const std::string& folder);  // the user's presets in it
  static std::string GetPresetFolder(const std::string& preset);

  // ---- Presets with the samples, videos and pictures that they use: PresetArchiveExport.cpp,
  // PresetArchiveImport.cpp
  // Without a preset all of the user's are written.
  bool ExportPresetArchive(const std::string& archive, const std::string& preset,
                           std::string* error = nullptr);
  bool ImportZipArchive(const std::string& archive, std::string* error = nullptr);

  // ---- All that the user recorded or brought in: SampleArchive.cpp
  bool ExportSamplesZip(const std::string& archive, const std::string& userSamples,
                        const std::string& recorded, const std::string& importedSamples,
                        std::string* error = nullptr);

  bool IsFactorySamplePath(const std::string& path) const;

 private:
  std::string CurrentFolder() const;
  bool LoadState(const std::string& path);  // of a preset file
  void LoadNeighbour(int step);

  Zarvine& mOwner;
  std::vector<iplug::PresetEntry> mEntries;
  std::string mCurrentPresetPath;
};

}  // namespace zarvine
