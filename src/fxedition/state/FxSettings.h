#pragma once

#include <string>

namespace fxedition {

// How large the window was last, and how large the user wants it where the screen has room. Heights
// leave out the top bar.
struct WindowSettings {
  float width = 1740, height = 1024, scale = 0.5f;
  float wantedWidth = 0, wantedHeight = 0;  // 0: as it was
};

std::string GetFxDataFolder();  // of the user; UTF-8, "" when the system names none
std::string GetFxSettingsPath();

// settings.ini. Values that are missing or out of range stay as they are in `settings`. A line that
// can't be read ends it.
WindowSettings ReadSettingsFile(WindowSettings settings = {});
// Other sections of the file stay as they are. False: it can't be written.
bool WriteSettingsFile(const WindowSettings& settings);

// The maker's places, as the user's file tells them; a new one has none.
struct NewsSettings {
  std::string host, productPage;
  int port = 80;
};
NewsSettings ReadNewsSettings();

}  // namespace fxedition
