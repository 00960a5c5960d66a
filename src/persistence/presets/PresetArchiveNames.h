#pragma once

#include <algorithm>
#include <filesystem>
#include <string>
#include <string_view>

#include "framework/os/Text.h"

namespace zarvine {

// How presets and what they use are called in an archive: the media of "Bass.fxp" lie in
// "samples/Bass/". Others' archives may have backslashes.
constexpr std::string_view kArchivedMedia = "samples/";

inline std::string WithSlashes(std::string path) {
  std::replace(path.begin(), path.end(), '\\', '/');
  return path;
}
inline std::string FileName(const std::string& path) {
  return std::filesystem::path(WithSlashes(path)).filename();
}

// The name of a folder for what belongs to a file.
inline std::string FolderNameFor(const std::string& file) {
  const std::string stem = std::filesystem::path(file).stem();
  return stem.empty() || stem == "." || stem == ".." ? "Preset" : stem;
}

// Links tell by their first line which video or picture a sample was made from.
inline bool IsLinkName(const std::string& name) {
  const std::string lower = iplug::ToLowerAscii(name);
  return lower.ends_with(".ilink") || lower.ends_with(".vlink");
}
template <typename Rewrite>
std::string RewriteLink(const std::string& text, Rewrite&& rewrite) {
  const size_t end = std::min(text.find('\n'), text.size());
  std::string linked = text.substr(0, end);
  if (linked.ends_with('\r')) linked.pop_back();
  return rewrite(linked) + (end < text.size() ? text.substr(end) : "\n");
}

}  // namespace zarvine
