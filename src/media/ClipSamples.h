#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

#include "media/SampleFolders.h"
#include "plugin/arrangement/ClipSample.h"

namespace zarvine {

class MediaSearch;

// The decoded files of the arrangement's clips. Any thread but the audio thread.
class ClipSamples {
 public:
  explicit ClipSamples(const SampleFolders& folders) : mFolders(folders) {}  // for moved files

  // Decodes the file when it is new. Null when it can't be read: that is remembered too. `search`:
  // of a load that asks for many.
  std::shared_ptr<const ClipSample> Get(const std::string& path, MediaSearch* search = nullptr);
  bool Knows(const std::string& path);  // Get returns at once
  void Clear();                         // files are read anew; what plays keeps its samples

 private:
  const SampleFolders& mFolders;
  std::mutex mMutex;  // never held while a file is decoded
  using Samples = std::unordered_map<std::string, std::shared_ptr<const ClipSample>>;
  Samples mSamples;  // by path as the clips have it
  Samples mFiles;    // by file, which paths can name in many ways
};

// The first two channels. Null when the file can't be read; `error` then says why.
std::shared_ptr<const ClipSample> LoadClipSample(const std::string& path,
                                                 std::string* error = nullptr);

}  // namespace zarvine
