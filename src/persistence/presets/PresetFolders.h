#pragma once

#include <string>
#include <string_view>

#include "framework/os/Files.h"

namespace zarvine {

// Where presets and what came with them lie. All paths are UTF-8.
std::string GetPresetsFolder();
std::string GetUserPresetsFolder();
std::string GetImportedPresetsFolder();
std::string GetImportedSamplesFolder();
std::string GetFactoryPresetsFolder();  // installed for all users

// Whether a preset came with the instrument: it is installed, or lies loose in the presets folder.
bool IsInFactoryPresets(const std::string& path);

using iplug::IsWithin;
bool IsInPresets(const std::string& path);  // with what the user linked there

// Behind the name of what an import can't keep.
constexpr char kNotWritten[] =
    "it could not be kept. Check available disk space and folder permissions.";

// Equal for two ways to write the path of one file.
std::string MakePresetPathKey(const std::string& path);

}  // namespace zarvine
