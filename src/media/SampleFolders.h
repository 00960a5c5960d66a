#pragma once

#include <string>

namespace zarvine {

// Where samples are found and kept; set by the constructor.
struct SampleFolders {
  std::string recorded, samples, userSamples, importedSamples;
};

}  // namespace zarvine
