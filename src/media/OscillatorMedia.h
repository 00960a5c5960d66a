#pragma once

#include <string>

namespace zarvine {

// Where an oscillator's sample comes from; the sample itself is in its engine. UI thread. Paths are
// UTF-8, "" for none.
struct OscillatorMedia {
  std::string samplePath;  // also of a file that could not be read
  bool sampleMissing = false;
  std::string videoPath, imagePath;             // what the sample was made from
  double videoTrimStart = 0, videoTrimEnd = 1;  // the part of the video that is used
};

}  // namespace zarvine
