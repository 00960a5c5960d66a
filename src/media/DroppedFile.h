#pragma once

#include <string>
#include <vector>

namespace zarvine {

// A file from outside, by what the instrument does with it.
struct DroppedFile {
  enum Kind { kNothing, kMidi, kPreset, kPicture, kSound } kind = kNothing;  // videos are sounds
  std::string path;                                                          // normalised
};

DroppedFile RecognizeFile(const std::string& dropped);
DroppedFile FindUsableFile(const std::vector<std::string>& dropped);  // the first one

}  // namespace zarvine
