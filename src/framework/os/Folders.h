#pragma once

#include <string>

namespace iplug {

// Folders of the system as UTF-8 paths without a trailing slash; "" when unknown.
std::string HomeFolder();
std::string UserDataFolder();  // $XDG_DATA_HOME, else ~/.local/share
std::string ModuleFolder();    // of the running program or plug-in file
// The first that holds "Quendry" of $XDG_DATA_DIRS, "share" in the module's folder and in those
// above it, and the user's data folder; else /usr/local/share.
std::string CommonDataFolder(const std::string& moduleFolder = ModuleFolder());
std::string TempFolder();

}  // namespace iplug
