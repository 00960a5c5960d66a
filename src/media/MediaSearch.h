#pragma once

#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "media/SampleFolders.h"

namespace zarvine {

// Finds the files of stored paths. When one isn't there, as after a move to another computer, the
// sample folders are searched for it: first at the same place below them, then anywhere by its
// name. They are listed once for all that a load looks for. Any thread but the audio thread.
class MediaSearch {
 public:
  explicit MediaSearch(const SampleFolders& folders) : mFolders(folders) {}

  struct Found {
    std::string path;      // the normalised path when there is no such file anywhere
    bool isOther = false;  // only its name is the same: the true one may be on a disk that is away
  };
  Found Find(std::string_view storedPath);

  // What the user should know: sounds that others stand in for, and those that can't be loaded.
  void Refuse(const std::string& path, const std::string& reason);
  std::string Notice() const;  // "" when there is nothing to tell

 private:
  std::string FindFactorySample(std::string_view path) const;
  std::string FindBelow(std::string_view path, bool& isOther);
  const std::string& FindByName(const std::string& folder, const std::string& name);

  const SampleFolders& mFolders;
  // By folder that was listed: the first file of every name in it.
  std::map<std::string, std::unordered_map<std::string, std::string>> mListings;
  std::vector<std::string> mReplaced;  // normalised paths
  std::string mRefused;                // the first one, with its reason
};

std::string FindMediaFile(std::string_view storedPath, const SampleFolders& folders);

}  // namespace zarvine
