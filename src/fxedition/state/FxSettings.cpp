#include "fxedition/state/FxSettings.h"

#include <filesystem>
#include <string_view>

#include "framework/os/Files.h"
#include "framework/os/Folders.h"
#include "framework/os/Text.h"

namespace fxedition {

namespace {

constexpr std::string_view kWindow = "[Window]";

struct Field {
  std::string_view key;
  float WindowSettings::*value;
  double min, max;
};
constexpr Field kFields[] = {{"width=", &WindowSettings::width, 400, 5100},
                             {"height=", &WindowSettings::height, 170, 2700},
                             {"scale=", &WindowSettings::scale, 0.25, 2},
                             {"wantedWidth=", &WindowSettings::wantedWidth, 400, 5100},
                             {"wantedHeight=", &WindowSettings::wantedHeight, 170, 2700}};

std::string_view TakeLine(std::string_view& text) {
  const size_t end = text.find('\n');
  const std::string_view line = text.substr(0, end);
  text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  return line;
}

// All from the second section's header on, and what stands before the first.
std::string OtherSections(std::string_view file) {
  std::string others;
  for (bool ours = false; !file.empty();) {
    const std::string_view line = TakeLine(file);
    if (line.starts_with('[')) ours = line.starts_with(kWindow);
    if (!ours) others.append(line).append("\n");
  }
  return others;
}

}  // namespace

std::string GetFxDataFolder() {
  const std::string data = iplug::UserDataFolder();
  return data.empty() ? "" : data + "/ZarvineFX";
}

std::string GetFxSettingsPath() {
  const std::string data = GetFxDataFolder();
  return data.empty() ? "" : data + "/settings.ini";
}

WindowSettings ReadSettingsFile(WindowSettings settings) {
  std::string file;
  if (!iplug::ReadWholeFile(GetFxSettingsPath(), file)) return settings;
  for (std::string_view text = file; !text.empty();) {
    const std::string_view line = TakeLine(text);
    for (const Field& field : kFields) {
      if (!line.starts_with(field.key)) continue;
      const auto value = iplug::ParseDouble(line.substr(field.key.size()));
      if (!value) return settings;
      if (*value >= field.min && *value <= field.max) settings.*field.value = float(*value);
    }
  }
  return settings;
}

NewsSettings ReadNewsSettings() {
  NewsSettings settings;
  std::string file;
  iplug::ReadWholeFile(GetFxSettingsPath(), file);
  for (std::string_view text = file; !text.empty();) {
    const std::string_view line = TakeLine(text);
    const auto take = [line](std::string_view key, auto store) {
      if (line.starts_with(key)) store(iplug::Trimmed(line.substr(key.size())));
    };
    take("newsServerHost=", [&](std::string_view value) { settings.host = value; });
    take("productPageUrl=", [&](std::string_view value) { settings.productPage = value; });
    take("newsServerPort=", [&](std::string_view value) {
      const int port = iplug::ParseInt(value).value_or(0);
      if (port > 0 && port < 65536) settings.port = port;
    });
  }
  return settings;
}

bool WriteSettingsFile(const WindowSettings& settings) {
  const std::string path = GetFxSettingsPath();
  if (path.empty()) return false;
  std::string before;
  iplug::ReadWholeFile(path, before);
  std::string file = std::string(kWindow) + "\n";
  for (const Field& field : kFields) {
    const double value = settings.*field.value;
    if (value > 0) file += std::string(field.key) + iplug::FormatG(value) + "\n";
  }
  std::error_code error;
  std::filesystem::create_directories(GetFxDataFolder(), error);
  return iplug::WriteWholeFile(path, file + OtherSections(before));
}

}  // namespace fxedition
