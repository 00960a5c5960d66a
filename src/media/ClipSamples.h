#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "media/SampleFolders.h"
#include "plugin/arrangement/ClipSample.h"

namespace zarvine {

class MediaSearch;

// The decoded files of the arrangement's clips. Any thread but the audio thread.
class ClipSamples {
 public:
  explicit ClipSamples(const SampleFolders& folders) : mFolders(folders) {}  // for moved files

  // Decodes the file when it is new. Null when it can't be read: that is remembered too.
  std::shared_ptr<const ClipSample> Get(const std::string& path);
  // The file as it is now: it may have changed or come back since.
  std::shared_ptr<const ClipSample> ReadAgain(const std::string& path);
  bool Knows(const std::string& path);      // Get returns at once
  bool HasNoFile(const std::string& path);  // when it was looked for
  // The files of another arrangement, several at a time. Those that have not changed since are
  // kept, all others go; what plays keeps its samples.
  void Exchange(const std::vector<std::string>& paths, MediaSearch& search);

 private:
  const SampleFolders& mFolders;
  std::mutex mMutex;  // never held while a file is decoded
  using Samples = std::unordered_map<std::string, std::shared_ptr<const ClipSample>>;
  Samples mSamples;                          // by path as the clips have it
  Samples mFiles;                            // by file, which paths can name in many ways
  std::unordered_set<std::string> mMissing;  // paths that lead nowhere
};

}  // namespace zarvine
