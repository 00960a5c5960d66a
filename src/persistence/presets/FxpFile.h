#pragma once

#include <string>
#include <string_view>

#include "framework/core/ByteChunk.h"

namespace zarvine {

// Preset files, ".fxp": a header of 60 bytes, big-endian, and the state of the instrument.

constexpr int kLargestFxpState = 10'485'760;  // bytes; what is longer is refused by both sides

// A file name without extension out of what somebody typed; never empty.
std::string SanitizePresetName(std::string_view name);

bool WriteFxpFile(const std::string& path, const iplug::ByteChunk& state);
bool ReadFxpFile(const std::string& path, iplug::ByteChunk& state);
bool IsFxpFile(const std::string& path);           // by its first bytes
std::string ReadFxpName(const std::string& path);  // that it was written under; "" when unknown

// The same for a preset file in memory.
// The state, "" when the bytes are not exactly one preset file.
std::string_view StateOfFxp(std::string_view file);
// The file with another state behind its header.
std::string ReplaceStateOfFxp(std::string_view file, std::string_view state);

}  // namespace zarvine
