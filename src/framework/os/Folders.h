#pragma once

#include <string>

namespace iplug {

// Folders of the system as UTF-8 paths without a trailing slash; "" when unknown.
std::string HomeFolder();
std::string UserDataFolder();  // $XDG_DATA_HOME, else ~/.local/share
// The first that holds "Quendry" of $XDG_DATA_DIRS, "share" and "../share" beside the program or
// plug-in file, and the user's data folder; else /usr/local/share.
std::string CommonDataFolder();
std::string ModuleFolder();  // of the running program or plug-in file
std::string TempFolder();

}  // namespace iplug
