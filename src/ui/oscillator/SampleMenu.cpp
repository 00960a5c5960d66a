#include "ui/oscillator/SampleMenu.h"

#include <algorithm>
#include <filesystem>
#include <memory>

#include "framework/os/Text.h"
#include "media/LinkFiles.h"
#include "media/MediaPaths.h"
#include "media/SampleFolders.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

bool IsSampleName(const fs::path& path) {
  constexpr const char* kExtensions[] = {".wav", ".aif", ".aiff", ".mp3"};
  const std::string extension = iplug::ToLowerAscii(path.extension().string());
  return std::find(std::begin(kExtensions), std::end(kExtensions), extension) !=
             std::end(kExtensions) ||
         IsVideoFileName(path.string());
}

// What can't be read is left out.
template <typename Accept>
std::vector<std::string> ListSorted(const std::string& folder, Accept&& accept) {
  std::vector<std::string> paths;
  std::error_code error;
  fs::directory_iterator entry(folder, error);
  for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
    if (accept(*entry)) paths.push_back(entry->path());
  }
  std::sort(paths.begin(), paths.end());
  return paths;
}

std::vector<std::string> ListFolders(const std::string& folder) {
  return ListSorted(folder, [](const fs::directory_entry& entry) {
    std::error_code error;
    return entry.is_directory(error);
  });
}

void SortNewestFirst(std::vector<std::string>& paths) {
  std::vector<std::pair<fs::file_time_type, std::string>> dated;
  for (std::string& path : paths) {
    std::error_code error;
    const auto time = fs::last_write_time(path, error);
    dated.emplace_back(time, std::move(path));
  }
  std::stable_sort(dated.begin(), dated.end(),
                   [](const auto& a, const auto& b) { return a.first > b.first; });
  paths.clear();
  for (auto& [time, path] : dated) paths.push_back(std::move(path));
}

std::string NameOf(const std::string& path) { return fs::path(path).filename(); }

}  // namespace

std::vector<std::string> SampleMenu::ListSamples(const std::string& folder) {
  return ListSorted(folder, [](const fs::directory_entry& entry) {
    std::error_code error;
    return IsSampleName(entry.path()) && entry.is_regular_file(error);
  });
}

const std::vector<std::string>& SampleMenu::SourcesIn(const std::string& folder) {
  const auto [known, isNew] = mSources.try_emplace(folder);
  if (!isNew) return known->second;
  const auto sources = ListSorted(folder, [](const fs::directory_entry& entry) {
    const std::string path = entry.path();
    return IsVideoFileName(path) || path.ends_with(".bmp") ||
           (!IsSampleName(path) && IsImageFile(path));
  });
  for (const std::string& path : sources) known->second.push_back(fs::path(path).stem());
  return known->second;
}

bool SampleMenu::MayHaveSource(const std::string& path) {
  std::error_code error;
  if (IsVideoFileName(path) || fs::exists(path + ".vlink", error) ||
      fs::exists(path + ".ilink", error)) {
    return true;
  }
  // The sample's name holds that of what it was made from.
  const std::string stem = fs::path(path).stem(), &imported = mFolders.importedSamples;
  const std::string folders[] = {
      fs::path(path).parent_path(), mFolders.userSamples, imported,           imported + "/Videos",
      imported + "/Video",          imported + "/Images", imported + "/Image"};
  return std::any_of(std::begin(folders), std::end(folders), [&](const std::string& folder) {
    const auto& sources = SourcesIn(folder);
    return std::any_of(sources.begin(), sources.end(), [&](const std::string& source) {
      return stem.find(source) != std::string::npos;
    });
  });
}

IPopupMenu::Item& SampleMenu::AddFile(IPopupMenu& menu, const std::string& path,
                                      bool canBeChanged) {
  const int number = int(mPaths.size());
  mPaths.push_back(path);
  std::string label = NameOf(path);
  const bool search = MayHaveSource(path);
  if (search && !ResolveVideoSource(path, mFolders).path.empty()) {
    label = "[V] " + label;
  } else if (search && !ResolveImageSource(path, mFolders).path.empty()) {
    label = "[I] " + label;
  }
  const int flags = IPopupMenu::CheckedIf(path == mPlaying);
  if (!canBeChanged) return menu.AddItem(label, Tag(kLoad, number), flags);
  auto actions = std::make_unique<IPopupMenu>();
  actions->AddItem("Load", Tag(kLoad, number), flags);
  actions->AddItem("Export", Tag(kExport, number));
  actions->AddItem("Delete", Tag(kDelete, number));
  actions->AddItem("Delete All", Tag(kDeleteAll, number));
  return menu.AddSubMenu(label, std::move(actions), Tag(kLoad, number), flags);
}

void SampleMenu::AddFolder(IPopupMenu& menu, const std::string& name,
                           const std::vector<std::string>& files) {
  if (files.empty()) return;
  auto entries = std::make_unique<IPopupMenu>();
  for (const std::string& path : files) AddFile(*entries, path, true);
  menu.AddSubMenu(name, std::move(entries));
}

void SampleMenu::AddTo(IPopupMenu& menu, const SampleFolders& folders, const std::string& renders,
                       const std::string& playing) {
  mPaths.clear();
  mSources.clear();
  mFolders = folders;
  mPlaying = playing;
  const auto addGroup = [&](const std::string& name, std::vector<std::string> files) {
    if (files.empty()) return;
    menu.AddSeparator();
    AddFolder(menu, name, files);
  };
  addGroup("User Samples", ListSamples(folders.userSamples));
  std::vector<std::string> recorded = ListSamples(folders.recorded);
  SortNewestFirst(recorded);
  addGroup("Recorded Samples", std::move(recorded));

  const std::vector<std::string> factory = ListSamples(folders.samples);
  if (!factory.empty()) {
    menu.AddSeparator();
    auto entries = std::make_unique<IPopupMenu>();
    for (const std::string& path : factory) AddFile(*entries, path, false);
    menu.AddSubMenu("Samples", std::move(entries));
  }

  auto imported = std::make_unique<IPopupMenu>();
  for (const std::string& folder : ListFolders(folders.importedSamples)) {
    const std::string name = iplug::ToLowerAscii(NameOf(folder));
    const bool holdsSources = name == "videos" || name == "images" || name == ".ds_store";
    if (!holdsSources) AddFolder(*imported, NameOf(folder), ListSamples(folder));
  }
  for (const std::string& path : ListSamples(folders.importedSamples)) {
    AddFile(*imported, path, true);
  }
  if (imported->Count() > 0) {
    menu.AddSeparator();
    menu.AddSubMenu("Imported Samples", std::move(imported));
  }

  menu.AddSeparator();
  menu.AddItem("Import Sample...", Tag(kImport));
  menu.AddItem("Export Samples (ZIP)...", Tag(kExportAll));

  auto rendered = std::make_unique<IPopupMenu>();
  for (const std::string& folder : ListFolders(renders)) {
    AddFolder(*rendered, NameOf(folder), ListSamples(folder));
  }
  if (rendered->Count() == 0) rendered->AddItem("(Empty)", -1, IPopupMenu::kDisabled);
  menu.AddSeparator();
  menu.AddSubMenu("Render", std::move(rendered));
}

}  // namespace zarvine
