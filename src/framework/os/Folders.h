#pragma once

#include <string>

namespace iplug {

// Folders of the system as UTF-8 paths without a trailing slash; "" when unknown.
std::string HomeFolder();
std::string UserDataFolder();    // $XDG_DATA_HOME, else ~/.local/share
std::string CommonDataFolder();  // the first of $XDG_DATA_DIRS that holds "Quendry", else
                                 // /usr/local/share
std::string ModuleFolder();      // of the running program or plug-in file
std::string TempFolder();

}  // namespace iplug
