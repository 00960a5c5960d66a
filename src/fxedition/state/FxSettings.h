#pragma once

#include <string>

namespace fxedition {

// How large the window was last. The height leaves out the top bar.
struct WindowSettings {
  float width = 1740, height = 1024, scale = 0.5f;
};

std::string GetFxDataFolder();  // of the user; UTF-8, "" when the system names none
std::string GetFxSettingsPath();

// settings.ini. Values that are missing or out of range keep their defaults. A line that can't be
// read ends it.
WindowSettings ReadSettingsFile();
// Other sections of the file stay as they are. What can't be written isn't.
void WriteSettingsFile(const WindowSettings& settings);

// The maker's places, as the user's file tells them; a new one has none.
struct NewsSettings {
  std::string host, productPage;
  int port = 80;
};
NewsSettings ReadNewsSettings();

}  // namespace fxedition
