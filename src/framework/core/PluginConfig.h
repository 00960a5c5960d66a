#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace iplug {

struct HostLink;

// Which program or module the plug-in object was built into.
enum class Deliverable { Standalone, Vst3, Vst2 };

// What a plug-in says of itself to its host.
struct PluginConfig {
  int parameters = 0, presets = 1;
  std::string channelIO;  // buses "2.2-2.2": inputs before "-", buses parted by "."
  std::string name, product, maker;
  uint32_t version = 0;                    // see VersionNumber
  uint32_t pluginCode = 0, makerCode = 0;  // four characters, the first in the highest byte
  int latency = 0;                         // samples
  bool midiIn = false, midiOut = false, mpe = false, instrument = false;
  bool hasEditor = true, hostMayResize = true;
  int width = 0, height = 0, minWidth = 0, minHeight = 0, maxWidth = 0, maxHeight = 0;

  std::vector<int> Buses(bool input) const;  // the channels of each
  int ChannelCount(bool input) const;        // of all buses together
};

constexpr uint32_t FourCharacterCode(const char (&text)[5]) {
  return uint32_t(uint8_t(text[0])) << 24 | uint32_t(uint8_t(text[1])) << 16 |
         uint32_t(uint8_t(text[2])) << 8 | uint32_t(uint8_t(text[3]));
}

// "1.2.3" as hosts compare it: 0x010203.
constexpr uint32_t VersionNumber(std::string_view text) {
  uint32_t number = 0, part = 0;
  for (const char c : text) {
    if (c == '.') {
      number = (number | part) << 8;
      part = 0;
    } else {
      part = 10 * part + uint32_t(c - '0');
    }
  }
  return number | part;
}
static_assert(VersionNumber("1.20.63") == 0x01143F);

struct InstanceInfo {
  Deliverable kind = Deliverable::Vst3;
  HostLink* host = nullptr;  // outlives the plug-in; null: nobody listens
  bool IsStandalone() const { return kind == Deliverable::Standalone; }
};

}  // namespace iplug
