#pragma once

#include <string>
#include <vector>

namespace zarvine {

// The mean of a WAV file's channels: PCM of 16, 24 or 32 bits and floats of 32, at whatever rate.
// Other sizes give silence of the right length. False when there is no sample.
bool ReadWavFileMono(const std::string& path, std::vector<float>& samples);

}  // namespace zarvine
