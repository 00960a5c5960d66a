#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "dsp/SampleSlot.h"
#include "media/ImageSampleSettings.h"
#include "media/SampleFolders.h"

namespace zarvine {

class MediaSearch;

// Where an oscillator's sample comes from; the sample itself is in its engine. Paths are UTF-8, ""
// for none.
struct OscillatorMedia {
  std::string samplePath = {};                  // also of a file that could not be read
  bool sampleMissing = false;                   // nothing plays
  bool sampleHasFile = false;                   // but it is there
  std::string videoPath = {}, imagePath = {};   // what the sample was made from
  double videoTrimStart = 0, videoTrimEnd = 1;  // the part of the video that is used, 0..1
  // How the picture became the sample, where that is known.
  std::optional<ImageSampleSettings> imageSettings = {};

  bool operator==(const OscillatorMedia&) const = default;
};

// A sample on its way into an oscillator, with the media that belong to it.
struct LoadedSample {
  OscillatorMedia media;
  std::shared_ptr<const SampleBuffer> sample;  // null: there is none, or it can't be read
};

// Takes as long as decoding takes. Any thread but the audio thread. `stop` ends it early, with
// nothing; `search` is that of a load of many.
LoadedSample ReadOscillatorSample(const std::string& path, const SampleFolders& folders,
                                  const std::atomic<bool>* stop = nullptr,
                                  MediaSearch* search = nullptr);

// The media of one oscillator, for all threads but the audio thread: the editor, a host that loads
// a state and a render work with it at the same time. Whoever reads takes the whole record once, so
// that a path never meets the trim range of another video.
class OscillatorMediaSlot {
 public:
  std::shared_ptr<const OscillatorMedia> Get() const {
    const std::lock_guard lock(mMutex);
    return mMedia;
  }
  void Set(OscillatorMedia media) {
    auto made = std::make_shared<const OscillatorMedia>(std::move(media));
    const std::lock_guard lock(mMutex);
    mMedia.swap(made);
  }
  // Changes a copy in one step: `change`(OscillatorMedia&).
  template <typename Change>
  void Update(Change&& change) {
    const std::lock_guard lock(mMutex);
    auto made = std::make_shared<OscillatorMedia>(*mMedia);
    change(*made);
    mMedia = std::move(made);
  }

 private:
  mutable std::mutex mMutex;  // held for an exchange only
  std::shared_ptr<const OscillatorMedia> mMedia = std::make_shared<const OscillatorMedia>();
};

}  // namespace zarvine
