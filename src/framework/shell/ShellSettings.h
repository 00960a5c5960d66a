#pragma once

#include <optional>
#include <string>
#include <vector>

namespace iplug {

// The devices that the standalone program uses. What isn't set is chosen at each start.
struct ShellSettings {
  std::string driver;                                  // "": the first that starts
  std::string outputDevice;                            // "": the system's default
  std::optional<std::string> inputDevice;              // not set: the system's default; "": none
  int sampleRate = 0;                                  // 0: what the output prefers
  int bufferSize = 0;                                  // frames; 0: what this system can keep up
  std::optional<std::vector<std::string>> midiInputs;  // not set: all

  bool operator==(const ShellSettings&) const = default;
};

// A file of "key=value" lines; a missing or strange value leaves the default.
ShellSettings ReadShellSettings(const std::string& path);
bool WriteShellSettings(const std::string& path, const ShellSettings& settings);

}  // namespace iplug
