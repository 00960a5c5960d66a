#pragma once

#include <string>
#include <string_view>

#include "framework/core/ByteChunk.h"

namespace iplug {

// Preset files, ".fxp": a header of 60 bytes, big-endian, and the state of the plug-in.

constexpr int kLargestPresetState = 10'485'760;  // bytes; what is longer is refused by both sides
constexpr uint32_t kPresetHeaderSize = 60;
constexpr uint32_t kLargestPresetFile = kLargestPresetState + kPresetHeaderSize;

// A file name without extension out of what somebody typed; never empty.
std::string SanitizePresetName(std::string_view name);

// The header has room for 27 bytes of the program's name.
bool WriteFxpFile(const std::string& path, std::string_view programName, const ByteChunk& state);
bool ReadPresetFile(const std::string& path, ByteChunk& state);
bool IsPresetFile(const std::string& path);            // by its first bytes
std::string ReadProgramName(const std::string& path);  // "" when unknown

// The same for a preset file in memory.
bool BeginsPreset(std::string_view start, uint64_t fileSize);  // by its header
// The state, "" when the bytes are not exactly one preset file.
std::string_view StateOfPreset(std::string_view file);
// The file with another state behind its header.
std::string ReplaceStateOfPreset(std::string_view file, std::string_view state);

// Where an import can write this content: `path`, or the same with a number behind its name while
// another file stands there. Who imports thousands of one name keeps the last `number`: the search
// goes on from there.
std::string FreeImportPath(const std::string& path, std::string_view content,
                           int* number = nullptr);

}  // namespace iplug
