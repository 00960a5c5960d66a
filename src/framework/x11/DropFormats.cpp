#include "framework/x11/DropFormats.h"

#include <unistd.h>

#include <algorithm>
#include <functional>

#include "framework/os/Text.h"

namespace iplug::igraphics {

namespace {

// The lines for which `convert` gives something, one a line again.
std::string EachLine(std::string_view list,
                     const std::function<std::string(std::string_view line)>& convert) {
  std::string converted;
  while (!list.empty()) {
    const size_t end = std::min(list.find_first_of("\r\n"), list.size());
    const std::string_view line = list.substr(0, end);
    list.remove_prefix(std::min(end + 1, list.size()));
    if (line.empty() || line[0] == '#') continue;
    const std::string text = convert(line);
    if (!text.empty()) converted += text + "\n";
  }
  return converted;
}

bool IsThisMachine(std::string_view host) {
  char name[256] = "";
  gethostname(name, sizeof name - 1);
  return host.empty() || host == "localhost" || host == name;
}

// "file:///home/a%20b", "file://host/home/a%20b" or "file:/home/a%20b".
std::string PathOfEntry(std::string_view entry) {
  constexpr std::string_view kScheme = "file:";
  if (ToLowerAscii(entry.substr(0, kScheme.size())) != kScheme) return "";
  entry.remove_prefix(kScheme.size());
  if (entry.starts_with("//")) {
    entry.remove_prefix(2);
    const size_t hostEnd = std::min(entry.find('/'), entry.size());
    if (!IsThisMachine(entry.substr(0, hostEnd))) return "";
    entry.remove_prefix(hostEnd);
  }
  const std::string path = DecodePercent(entry);
  // A list of lines can't hold such names, and no file has a zero in its own.
  const bool fits = entry.find("%00") == std::string_view::npos &&
                    path.find_first_of(std::string_view("\n\0", 2)) == std::string::npos;
  return fits && path.starts_with('/') ? path : "";
}

}  // namespace

std::string FilesOfList(std::string_view list) { return EachLine(list, PathOfEntry); }

std::string WebAddressesOfList(std::string_view list) {
  return EachLine(list, [](std::string_view entry) {
    const std::string start = ToLowerAscii(entry.substr(0, 8));
    const bool isWeb = start.starts_with("http://") || start == "https://";
    return isWeb ? std::string(entry) : "";
  });
}

std::string TextOfBytes(std::string_view bytes) {
  if (!bytes.starts_with("\xFF\xFE")) return DecodeBytes(bytes);
  std::u16string wide;
  for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
    const auto low = static_cast<unsigned char>(bytes[i]);
    const auto high = static_cast<unsigned char>(bytes[i + 1]);
    wide += char16_t(low | high << 8);
  }
  return WideToUtf8(wide);
}

}  // namespace iplug::igraphics
