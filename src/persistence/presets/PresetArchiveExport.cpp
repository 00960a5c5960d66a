// Presets leave in a ZIP archive, with the samples, videos and pictures that they use.
#include <algorithm>
#include <filesystem>
#include <map>
#include <set>

#include "framework/os/Files.h"
#include "persistence/presets/PresetArchiveNames.h"
#include "persistence/presets/PresetFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "persistence/presets/PresetMedia.h"
#include "persistence/presets/ZipArchive.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

// A preset may come from anywhere and name a private file, and its archive goes to others. `path`
// is the one that will be opened: that ends at a NUL.
bool MayTravel(const std::string& path) {
  const std::string lower = iplug::ToLowerAscii(path);
  const bool media = IsMediaFileName(path) || lower.ends_with(".caf") || lower.ends_with(".jpe") ||
                     lower.ends_with(".jfif");
  return media && path.find('\0') == std::string::npos;
}

// What the media of presets with one name are called in the archive.
class PresetArchivePathMap {
 public:
  void Add(const std::string& path) {
    if (mNames.contains(path)) return;
    const fs::path file = FileName(path);
    std::string name = file;
    for (int number = 2; !mTaken.insert(iplug::ToLowerAscii(name)).second; ++number) {
      name = file.stem().string() + "_" + std::to_string(number) + file.extension().string();
    }
    mNames[path] = name;
  }
  // The path itself when it isn't in the archive.
  std::string Lookup(const std::string& path) const {
    const auto found = mNames.find(path);
    return found == mNames.end() ? path : found->second;
  }

 private:
  std::map<std::string, std::string> mNames;  // by path
  std::set<std::string> mTaken;               // in lower case, for systems that ignore it
};

class ArchiveExport {
 public:
  ArchiveExport(const std::string& archive, const PresetLibrary& library, const Zarvine& plugin)
      : mZip(archive, kZipUtf8Names), mLibrary(library), mPlugin(plugin) {}

  bool AddPreset(const std::string& file, const std::string& name) {
    std::string preset;
    if (!iplug::ReadWholeFile(file, preset)) return false;
    std::vector<std::string> media = CollectPresetMedia(preset);
    std::erase_if(media, [&](const auto& path) { return mLibrary.IsFactorySamplePath(path); });
    const std::string folder = FolderNameFor(name);
    PresetArchivePathMap& names = mNames[iplug::ToLowerAscii(folder)];
    for (const std::string& path : media) names.Add(path);

    const auto lookup = [&](const std::string& path) { return names.Lookup(path); };
    if (!mZip.AddEntry(name, RelocateFxpMedia(preset, lookup))) return false;
    for (const std::string& path : media) {
      const std::string source = mPlugin.ResolveMediaPath(path);
      const std::string entry = std::string(kArchivedMedia) + folder + "/" + names.Lookup(path);
      const bool added = MayTravel(source) && AddFile(source, entry, names, false) &&
                         AddFile(source + ".ilink", entry + ".ilink", names, true) &&
                         AddFile(source + ".vlink", entry + ".vlink", names, true);
      if (added) continue;
      mRefused = source;
      return false;
    }
    return true;
  }
  bool Finish() { return mZip.Finish(); }

  // For the user, once something was false.
  std::string Problem() const {
    if (mZip.IsFull()) return kZipFull;
    const std::string problem =
        "The preset archive could not be exported. Check that its samples are available and the "
        "destination is writable.";
    return mRefused.empty() ? problem : problem + "\n\nIt can't take " + mRefused + ".";
  }

 private:
  bool AddFile(const std::string& source, const std::string& name,
               const PresetArchivePathMap& names, bool optional) {
    if (mWritten.contains(name)) return true;
    std::error_code error;
    const fs::file_status status = fs::status(source, error);
    if (status.type() == fs::file_type::not_found) return optional;
    std::string bytes;
    if (status.type() != fs::file_type::regular || !iplug::ReadWholeFile(source, bytes)) {
      return false;
    }
    if (IsLinkName(source)) {
      bytes = RewriteLink(bytes, [&](const std::string& path) { return names.Lookup(path); });
    }
    mWritten.insert(name);
    return mZip.AddEntry(name, bytes);
  }

  ZipArchiveWriter mZip;
  const PresetLibrary& mLibrary;
  const Zarvine& mPlugin;
  std::map<std::string, PresetArchivePathMap> mNames;  // by folder, in lower case
  std::set<std::string> mWritten;
  std::string mRefused;  // a file that it can't take
};

struct ExportedPreset {
  std::string path, name;  // on the disk, in the archive
  auto operator<=>(const ExportedPreset&) const = default;
};

// Lists all presets of the user. False when they can't be listed.
bool ListUserPresets(std::vector<ExportedPreset>& presets) {
  const std::string folder = GetUserPresetsFolder();
  std::error_code error;
  fs::recursive_directory_iterator entry(folder, error);
  for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
    const fs::path& path = entry->path();
    std::error_code unknown;
    if (path.extension() != ".fxp" || !entry->is_regular_file(unknown)) continue;
    presets.push_back({path, WithSlashes(path.lexically_relative(folder))});
  }
  std::sort(presets.begin(), presets.end());
  return !error;
}

}  // namespace

bool PresetLibrary::ExportPresetArchive(const std::string& archive, const std::string& preset,
                                        std::string* error) {
  std::vector<ExportedPreset> presets;
  const bool isListed = !preset.empty() || ListUserPresets(presets);
  if (!preset.empty()) presets.push_back({preset, FileName(preset)});

  ArchiveExport writer(archive, *this, mOwner);
  const auto add = [&](const ExportedPreset& next) {
    std::error_code unknown;
    return fs::is_regular_file(next.path, unknown) &&
           !fs::equivalent(next.path, archive, unknown) && writer.AddPreset(next.path, next.name);
  };
  const bool isWritten =
      isListed && std::all_of(presets.begin(), presets.end(), add) && writer.Finish();
  if (!isWritten && error) *error = writer.Problem();
  return isWritten;
}

}  // namespace zarvine
