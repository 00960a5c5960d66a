// One archive of all that the user recorded or brought in.
#include <algorithm>
#include <filesystem>

#include "framework/os/Files.h"
#include "persistence/presets/PresetArchiveNames.h"
#include "persistence/presets/PresetLibrary.h"
#include "persistence/presets/PresetMedia.h"
#include "persistence/presets/ZipArchive.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

// False when the folder can't be read to its end.
bool CollectMediaFiles(const std::string& folder, std::vector<fs::path>& files) {
  // A folder that isn't there has nothing to collect and is no failure.
  std::error_code error;
  if (folder.empty() || !fs::is_directory(folder, error)) return true;
  // With an error code the iterator doesn't throw: when a step fails it becomes the end and the
  // loop stops. The error then tells a broken walk from a finished one.
  fs::recursive_directory_iterator entry(folder, error);
  for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
    // An error of its own, so that one file of unknown type is passed over without ending the
    // walk.
    std::error_code unknown;
    if (entry->is_regular_file(unknown) && IsMediaFileName(entry->path())) files.push_back(*entry);
  }
  // Directories come in no fixed order; sorted, the entries do.
  std::sort(files.begin(), files.end());
  return !error;
}

}  // namespace

bool PresetLibrary::ExportSamplesZip(const std::string& archive, const std::string& userSamples,
                                     const std::string& recorded,
                                     const std::string& importedSamples, std::string* error) {
  const auto fail = [&](const char* text) {
    if (error) *error = text;
    return false;
  };
  constexpr char kFailed[] =
      "The samples could not be exported. Check that they can be read and "
      "that there is room at the destination.";
  ZipArchiveWriter zip(archive, 0);
  const std::pair<const char*, const std::string&> folders[] = {
      {"User Samples", userSamples}, {"Recorded", recorded}, {"Imported Samples", importedSamples}};
  for (const auto& [prefix, folder] : folders) {
    std::vector<fs::path> files;
    if (!CollectMediaFiles(folder, files)) return fail(kFailed);
    for (const fs::path& file : files) {
      // Keeps the subfolders: Drums/Kick.wav among the recorded ones becomes
      // "Recorded/Drums/Kick.wav", apart from a file of that name in another folder.
      const std::string name = WithSlashes(fs::path(prefix) / file.lexically_relative(folder));
      std::string bytes;
      // An unreadable file is left out and the rest goes on, whereas an unreadable folder ends the
      // export.
      if (!iplug::ReadWholeFile(file, bytes)) continue;
      if (!zip.AddEntry(name, bytes)) return fail(zip.IsFull() ? kZipFull : kFailed);
    }
  }
  if (zip.Entries() == 0) return fail("No user, recorded, or imported samples found to export.");
  // fail returns false, so the result is true just when Finish succeeds.
  return zip.Finish() || fail(kFailed);
}

}  // namespace zarvine
