#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace iplug {

// Bytes of a resource by its file name, upper and lower case alike: the file "resources/<name>"
// beside the running program or plug-in file, else what the build linked in from resources/. The
// bytes stay where they are until the program ends. Any thread.
std::optional<std::span<const uint8_t>> FindResource(std::string_view name);

}  // namespace iplug
