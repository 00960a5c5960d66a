// Presets come in a ZIP archive, with the samples, videos and pictures that they use.
#include <zlib.h>

#include <algorithm>
#include <filesystem>
#include <map>

#include "framework/core/PresetFile.h"
#include "framework/os/Files.h"
#include "framework/os/Memory.h"
#include "persistence/presets/PresetArchiveNames.h"
#include "persistence/presets/PresetFolders.h"
#include "persistence/presets/PresetLibrary.h"
#include "persistence/presets/PresetMedia.h"
#include "persistence/presets/ZipArchive.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

bool IsPresetName(const std::string& name) { return iplug::ToLowerAscii(name).ends_with(".fxp"); }

// Mac systems add files of their own.
bool IsMacMetadataPath(const std::string& name) {
  const std::string file = FileName(name);
  return name.find("__MACOSX/") != std::string::npos || file.starts_with("._") ||
         file == ".DS_Store";
}

// A relative path of proper names that leads nowhere else.
bool IsPlainPath(const std::string& path) {
  // The cast keeps bytes above 127, as in UTF-8 names, from counting as negative and thus as
  // control characters.
  if (std::any_of(path.begin(), path.end(), [](char c) { return uint8_t(c) < ' ' || c == 127; })) {
    return false;
  }
  // The loop also runs when start equals the size. So "a/" ends in an empty part and is refused,
  // as are "", "/a" and "a//b".
  for (size_t start = 0; start <= path.size();) {
    const size_t end = std::min(path.find('/', start), path.size());
    const std::string part = path.substr(start, end - start);
    if (part.empty() || part == "." || part == "..") return false;
    start = end + 1;
  }
  return true;
}

// Whether another file stands where the entry would go. The import changes links, so that they
// can't be compared; they stand beside what can.
bool IsOtherFile(const std::string& path, const ZipEntry& entry) {
  std::error_code error;
  // The status of a link itself is asked for, so one that leads to nothing still counts as
  // standing there.
  if (IsLinkName(path) || !fs::exists(fs::symlink_status(path, error))) return false;
  std::string bytes;
  // The size is compared first and spares reading most files that differ. A file that can't be
  // read counts as another one.
  return fs::file_size(path, error) != entry.size || error || !iplug::ReadWholeFile(path, bytes) ||
         crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()) != entry.crc;
}

// The constructor sorts the entries into presets and media, and Unpack writes them. Where each
// media folder went is kept in mMediaFolders, from which UnpackPreset makes the new paths in a
// preset. A failed entry doesn't stop the others; of several problems, the last one is told.
class ArchiveImport {
 public:
  ArchiveImport(const std::string& archive, const PresetLibrary& library, const Zarvine& plugin)
      : mZip(archive), mLibrary(library), mPlugin(plugin) {
    for (const ZipEntry& entry : mZip.Entries()) {
      const std::string name = WithSlashes(entry.name);
      // Entries for folders end in a slash, so they are passed over here too. Write makes the
      // folders that files need.
      if (!IsPlainPath(name) || IsMacMetadataPath(name)) continue;
      if (IsPresetName(name)) {
        mPresets.push_back({entry, name});
      } else if (iplug::ToLowerAscii(name).starts_with(kArchivedMedia)) {
        const std::string place = name.substr(kArchivedMedia.size());
        // Grouped by the first part: "Bass/kick.wav" goes to "Bass" and keeps its whole place as
        // its name.
        mMedia[place.substr(0, place.find('/'))].push_back({entry, place});
      }
    }
    mPresetFolder = GetImportedPresetsFolder();
    // Several presets go into a folder named after the archive, with their own folders inside. A
    // single one, or an archive that itself ends in ".fxp", puts its presets straight into the
    // folder for imports.
    mKeepsFolders = mPresets.size() > 1 &&
                    iplug::ToLowerAscii(fs::path(archive).extension().string()) != ".fxp";
    if (mKeepsFolders) mPresetFolder += "/" + FolderNameFor(archive);
  }

  // Media first: no preset appears without what it plays. What doesn't work is left out.
  void Unpack() {
    // Asked before any entry is written, so a refused archive leaves no files.
    if (!HasRoom()) return;
    for (const auto& [folder, items] : mMedia) {
      const std::string target = mMediaFolders[folder] = FreeFolder(folder, items);
      // The first part of the name gives way to the chosen folder: "Bass/kick.wav" with the target
      // "Bass_2" becomes "Bass_2/kick.wav".
      for (const Item& item : items) UnpackMedia(item, target + item.name.substr(folder.size()));
    }
    for (const Item& item : mPresets) UnpackPreset(item);
    // Write leaves flushing for later, so that it is done here once for the whole import.
    if (!iplug::FlushFiles(mWritten)) mProblem = "The import: " + std::string(kNotWritten);
  }
  const std::string& LastPreset() const { return mLastPreset; }
  const std::string& Problem() const { return mProblem; }  // a text for the user, "" for none

 private:
  struct Item {
    // A reference into the list of mZip, which must stay as it is while there are items.
    const ZipEntry& entry;
    std::string name;
  };

  // Another preset of the same name may have brought other samples.
  static std::string FreeFolder(const std::string& folder, const std::vector<Item>& items) {
    std::string target = GetImportedSamplesFolder() + "/" + folder;
    const auto isTaken = [&](const Item& item) {
      return IsOtherFile(target + item.name.substr(folder.size()), item.entry);
    };
    // One differing file moves the whole group on to "_2", "_3" and so on, so that its files stay
    // together. Files with the same content are no obstacle, so importing an archive again can use
    // the same folder.
    for (int number = 2; std::any_of(items.begin(), items.end(), isTaken); ++number) {
      target = GetImportedSamplesFolder() + "/" + folder + "_" + std::to_string(number);
    }
    return target;
  }

  uint64_t SizeOfPresets() {
    uint64_t size = 0;
    for (const Item& item : mPresets) {
      if (mZip.IsPreset(item.entry)) size += item.entry.size;
    }
    return size;
  }

  // Whether memory and disk can take it all.
  bool HasRoom() {
    uint64_t total = 0, packed = 0, largest = 0;
    for (const ZipEntry& entry : mZip.Entries()) {
      // Read unpacks no more than this of one entry, whatever size the archive states.
      const uint64_t size = std::min(entry.size, kMostInflated);
      total += size;
      packed += entry.compressedSize;
      largest = std::max(largest, size);
    }
    // Should the presets only look like some, half of the free disk stays free.
    const bool grows = GrowsTooMuch(packed, total);
    std::error_code error;
    fs::create_directories(GetImportedSamplesFolder(), error);
    const fs::space_info disk = fs::space(GetImportedSamplesFolder(), error);
    // Presets may shrink far more than media do, so an archive that grows too much is refused only
    // if it does so without them as well. They are looked at just in that case.
    if (grows && GrowsTooMuch(packed, total - SizeOfPresets())) {
      // The checks go from the archive itself to memory and then disk, and the first that fails
      // gives the message.
      mProblem = "This is no archive of presets: it would fill the disk.";
    } else if (largest > iplug::FreeMemory() / 2) {
      mProblem = "There is not enough memory to unpack it.";
    } else if (!error && total > disk.available / (grows ? 2 : 1)) {
      mProblem = "There is not enough space on the disk to unpack it.";
    }
    return mProblem.empty();
  }

  bool Read(const Item& item, std::string& bytes, uint64_t mostBytes = kMostInflated) {
    if (mZip.Read(item.entry, bytes, mostBytes)) return true;
    mProblem = FileName(item.name) + " is damaged and was left out.";
    return false;
  }

  void UnpackMedia(const Item& item, const std::string& path) {
    std::string bytes;
    if (!Read(item, bytes)) return;
    if (IsLinkName(path)) {
      bytes = RewriteLink(bytes, [&](const std::string& linked) {
        // A link is pointed at the file of that name beside it; the folders in its old path mean
        // nothing here.
        return (fs::path(path).parent_path() / FileName(linked)).string();
      });
    }
    Write(GetImportedSamplesFolder(), path, bytes);
  }

  void UnpackPreset(const Item& item) {
    std::string bytes;
    if (!Read(item, bytes, iplug::kLargestPresetFile)) return;
    const std::string folder = FolderNameFor(item.name);
    // The folder's name is made from the preset's name just as the export makes it. That is how a
    // preset finds its own media, even if FreeFolder gave them a number.
    const auto chosen = mMediaFolders.find(folder);
    // The archive may hold no media for this preset. Its paths then lead to the folder that they
    // would have had.
    const std::string media =
        chosen != mMediaFolders.end() ? chosen->second : GetImportedSamplesFolder() + "/" + folder;
    bytes = RelocateFxpMedia(bytes, [&](const std::string& path) {
      // Factory samples are looked up in this installation. For the rest just the file name is
      // kept, below the folder where Unpack put the media.
      return mLibrary.IsFactorySamplePath(path) ? mPlugin.ResolveMediaPath(path)
                                                : media + "/" + FileName(path);
    });
    const std::string wanted =
        mPresetFolder + "/" + (mKeepsFolders ? item.name : FileName(item.name));
    // Kept by the wanted path, starting at 1, so that a further preset of the same name in this
    // archive goes on from the number reached.
    int& number = mNumbers.try_emplace(wanted, 1).first->second;
    const std::string path = iplug::FreeImportPath(wanted, bytes, &number);
    // Set only after a successful write, since ImportZipArchive loads this preset and takes an
    // empty path for failure.
    if (Write(GetImportedPresetsFolder(), path, bytes)) mLastPreset = path;
  }

  // Links on the way must not lead out of the folder.
  bool Write(const std::string& folder, const std::string& path, const std::string& bytes) {
    const std::string parent = fs::path(path).parent_path();
    std::error_code error;
    // Checked before folders are made, so that none appear outside, and again below, when the
    // parent exists and any links on the way can be seen.
    if (IsWithin(folder, parent)) fs::create_directories(parent, error);
    const bool written =
        IsWithin(folder, parent) && !error &&
        iplug::WriteWholeFile(path, bytes, iplug::Links::kReplaced, iplug::Flush::kLater);
    if (written) {
      // Unpack flushes exactly these files at its end.
      mWritten.push_back(path);
    } else {
      mProblem = FileName(path) + ": " + kNotWritten;
    }
    return written;
  }

  ZipArchiveReader mZip;
  const PresetLibrary& mLibrary;
  const Zarvine& mPlugin;
  std::vector<Item> mPresets;
  std::map<std::string, std::vector<Item>> mMedia;   // by the folder that holds them
  std::map<std::string, std::string> mMediaFolders;  // where they went
  std::map<std::string, int> mNumbers;               // behind the last preset of each name
  std::vector<std::string> mWritten;
  std::string mPresetFolder, mLastPreset, mProblem;
  bool mKeepsFolders = false;
};

}  // namespace

// One written preset is enough for true. `error` may then still tell what was left out, so it is
// worth showing in both cases; it is empty when there was no problem.
bool PresetLibrary::ImportZipArchive(const std::string& archive, std::string* error) {
  ArchiveImport reader(archive, *this, mOwner);
  reader.Unpack();
  const bool found = !reader.LastPreset().empty();
  if (error) *error = reader.Problem();
  // A problem found while unpacking explains more than this text, so it goes first.
  if (error && !found && error->empty()) *error = "There is no preset in " + archive + ".";
  if (!found) return false;
  // The library takes in the new files before the last of the presets is loaded.
  Rescan();
  LoadState(reader.LastPreset());
  return true;
}

}  // namespace zarvine
