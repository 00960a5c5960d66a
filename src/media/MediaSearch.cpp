#include "media/MediaSearch.h"

#include <algorithm>
#include <array>
#include <filesystem>

#include "framework/os/Files.h"
#include "framework/os/Text.h"
#include "media/MediaPaths.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kSlashes = "/\\";

// Folders of samples, in lower case. What follows them in a path holds on every computer.
constexpr std::string_view kFactorySamples = "factory samples";
constexpr std::array<std::string_view, 6> kKnownFolders = {
    "user samples", "recorded", "samples", kFactorySamples, "render", "imported samples"};

bool Exists(const std::string& path) {
  std::error_code error;
  return fs::exists(path, error);
}

std::vector<std::string_view> Elements(std::string_view path) {
  std::vector<std::string_view> elements;
  while (!path.empty()) {
    const size_t end = std::min(path.find_first_of(kSlashes), path.size());
    if (end > 0) elements.push_back(path.substr(0, end));
    path.remove_prefix(std::min(end + 1, path.size()));
  }
  return elements;
}

void AddNew(std::vector<std::string>& list, const std::string& path) {
  if (!path.empty() && std::find(list.begin(), list.end(), path) == list.end()) {
    list.push_back(path);
  }
}

// Where the file may lie below a sample folder.
std::vector<std::string> RelativePlaces(const std::vector<std::string_view>& elements) {
  std::vector<std::string> places;
  for (const std::string_view known : kKnownFolders) {
    const auto folder = std::find_if(elements.begin(), elements.end(), [&](std::string_view name) {
      return iplug::ToLowerAscii(name) == known;
    });
    if (folder == elements.end()) continue;
    std::string below;
    for (auto element = folder + 1; element != elements.end(); ++element) {
      below += (below.empty() ? "" : "/") + std::string(*element);
    }
    if (below.empty()) continue;
    AddNew(places, below);
    AddNew(places, std::string(*folder) + "/" + below);
  }
  return places;
}

std::vector<std::string> SearchedFolders(const SampleFolders& folders) {
  std::vector<std::string> list;
  for (const auto& folder :
       {folders.userSamples, folders.recorded, folders.samples, folders.importedSamples}) {
    AddNew(list, folder);
  }
  if (folders.recorded.empty()) return list;
  const std::string data = fs::path(folders.recorded).parent_path();
  if (data.empty()) return list;
  AddNew(list, data);
  AddNew(list, data + "/Render");
  return list;
}

}  // namespace

// Reading a tree takes a while, so it is read once.
const std::string& MediaSearch::FindByName(const std::string& folder, const std::string& name) {
  const auto [listing, isNew] = mListings.try_emplace(folder);
  std::error_code error;
  fs::recursive_directory_iterator entry;
  if (isNew) entry = {folder, fs::directory_options::skip_permission_denied, error};
  for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
    std::error_code unknown;
    if (!entry->is_regular_file(unknown)) continue;
    listing->second.try_emplace(entry->path().filename(), entry->path());
  }
  static const std::string kNone;
  const auto found = listing->second.find(name);
  return found == listing->second.end() ? kNone : found->second;
}

std::string MediaSearch::FindBelow(std::string_view path, bool& isOther) {
  const auto elements = Elements(path);
  if (elements.empty() || kSlashes.find(path.back()) != std::string_view::npos) return "";
  const std::string name(elements.back());
  const auto places = RelativePlaces(elements);
  for (const std::string& folder : SearchedFolders(mFolders)) {
    isOther = false;
    for (const std::string& place : places) {
      if (iplug::IsFile(folder + "/" + place)) return folder + "/" + place;
    }
    isOther = true;
    if (iplug::IsFile(folder + "/" + name)) return folder + "/" + name;
    const std::string& found = FindByName(folder, name);
    if (!found.empty()) return found;
  }
  return "";
}

// Presets name what came with the instrument without its place. Another file of such a name, like a
// "Kick.wav" of the user's own, is never meant.
std::string MediaSearch::FindFactorySample(std::string_view path) const {
  const auto elements = Elements(path);
  const auto folder = std::find_if(elements.begin(), elements.end(), [](std::string_view name) {
    return iplug::ToLowerAscii(name) == kFactorySamples;
  });
  if (folder == elements.end() || folder + 1 == elements.end()) return "";
  std::string file = mFolders.samples;
  for (auto element = folder + 1; element != elements.end(); ++element) {
    file += "/" + std::string(*element);
  }
  return iplug::IsFile(file) ? file : "";
}

MediaSearch::Found MediaSearch::Find(std::string_view storedPath) {
  const std::string path = NormalizeDroppedPath(storedPath);
  const bool isHere = Exists(path);
  if (path.empty() || (isHere && path[0] == '/')) return {path};
  if (const std::string file = FindFactorySample(path); !file.empty()) return {file};
  if (isHere) return {path};
  bool isOther = false;
  std::string found = FindBelow(storedPath, isOther);
  if (found.empty() && path != storedPath) found = FindBelow(path, isOther);
  if (found.empty()) return {path};
  if (isOther) AddNew(mReplaced, path);
  return {found, isOther};
}

void MediaSearch::Refuse(const std::string& path, const std::string& reason) {
  if (mRefused.empty()) mRefused = path + " can't be played. " + reason;
}

std::string MediaSearch::Notice() const {
  std::string text = mRefused;
  if (mReplaced.empty()) return text;
  if (!text.empty()) text += "\n\n";
  const size_t others = mReplaced.size() - 1;
  text += mReplaced.front();
  if (others > 0) text += " and " + std::to_string(others) + " more";
  return text + (others > 0 ? " are not there. Other sounds of the same names play meanwhile."
                            : " is not there. Another sound of the same name plays meanwhile.");
}

std::string FindMediaFile(std::string_view storedPath, const SampleFolders& folders) {
  return MediaSearch(folders).Find(storedPath).path;
}

}  // namespace zarvine
