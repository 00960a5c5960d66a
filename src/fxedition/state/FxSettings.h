#pragma once

#include <string>

#include "framework/core/WindowSettings.h"

namespace fxedition {

using iplug::WindowSettings;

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
