#pragma once

#include <string>

namespace zarvine {

// Folders as UTF-8 paths; "" when the system names none.
std::string GetUserDataFolder();        // settings, presets, samples and recordings of one user
std::string GetFactoryContentFolder();  // what was installed for all users; only read

// A file that came with the program, such as a sound of the metronome; "" when there is none.
std::string FindResourceFile(const std::string& name);

}  // namespace zarvine
