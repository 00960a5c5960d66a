#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace zarvine {

// The samples, videos and pictures that a preset file names. Both take the whole file in memory;
// one that can't be read has no media and stays as it is.

// In a fixed order. What an oscillator doesn't play doesn't count.
std::vector<std::string> CollectPresetMedia(std::string_view preset);

// The preset with other paths: `rewrite` is asked for each one that counts, the rest is forgotten.
std::string RelocateFxpMedia(std::string_view preset,
                             const std::function<std::string(const std::string&)>& rewrite);

// By the extension: sounds, videos, pictures and the links between them.
bool IsMediaFileName(const std::string& path);

}  // namespace zarvine
