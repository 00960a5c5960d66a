#pragma once

#include <string>
#include <string_view>

namespace zarvine {

// Where presets and what came with them lie. All paths are UTF-8.
std::string GetPresetsFolder();
std::string GetUserPresetsFolder();
std::string GetImportedPresetsFolder();
std::string GetImportedSamplesFolder();
std::string GetFactoryPresetsFolder();  // installed for all users

// Whether a preset came with the instrument: it is installed, or lies loose in the presets folder.
bool IsInFactoryPresets(const std::string& path);

// Whether a path leads into the folder, or is the folder, links followed. Neither needs to exist.
bool IsWithin(const std::string& folder, const std::string& path);

// Whether a path leads into the presets folder. What the user linked there belongs to it: only ".."
// could lead out.
bool IsInPresets(const std::string& path);

// Behind the name of what an import can't keep.
constexpr char kNotWritten[] =
    "it could not be kept. Check available disk space and folder permissions.";

// Equal for two ways to write the path of one file.
std::string MakePresetPathKey(const std::string& path);

}  // namespace zarvine
