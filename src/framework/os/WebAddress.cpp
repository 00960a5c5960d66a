#include "framework/os/WebAddress.h"

#include <algorithm>
#include <cctype>
#include <cstdio>

#include "framework/os/Text.h"

namespace iplug {

namespace {

// Blanks, line ends and letters beyond ASCII must not stand in a request; all else is sent as it
// is.
std::string EscapePath(std::string_view path) {
  std::string escaped;
  for (const char c : path) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte > ' ' && byte < 127) {
      escaped += c;
      continue;
    }
    char code[4];
    std::snprintf(code, sizeof code, "%%%02X", byte);
    escaped += code;
  }
  return escaped;
}

bool IsHost(std::string_view host) {
  return !host.empty() && std::all_of(host.begin(), host.end(), [](unsigned char c) {
    return std::isalnum(c) || c == '.' || c == '-' || c == '_' || c == ':';
  });
}

}  // namespace

std::optional<WebAddress> WebAddress::Parse(std::string_view text) {
  const size_t schemeEnd = text.find("://");
  if (schemeEnd == std::string_view::npos) return std::nullopt;
  const std::string scheme = ToLowerAscii(text.substr(0, schemeEnd));
  if (scheme != "http" && scheme != "https") return std::nullopt;
  WebAddress address{.isSecure = scheme == "https", .host = "", .path = ""};
  address.port = address.isSecure ? 443 : 80;
  text = text.substr(schemeEnd + 3);
  text = text.substr(0, text.find('#'));

  const size_t hostEnd = std::min(text.find_first_of("/?"), text.size());
  std::string_view host = text.substr(0, hostEnd);
  const std::string_view path = text.substr(hostEnd);
  address.path = (path.starts_with('/') ? "" : "/") + EscapePath(path);

  const bool isBracketed = host.starts_with('[');
  const size_t bracket = host.find(']');
  if (isBracketed && bracket == std::string_view::npos) return std::nullopt;
  const size_t colon = host.find(':', isBracketed ? bracket : 0);
  if (colon != std::string_view::npos) {
    const std::string_view port = host.substr(colon + 1);
    const bool isNumber =
        std::all_of(port.begin(), port.end(), [](unsigned char c) { return std::isdigit(c); });
    const auto number = ParseInt(port);
    if (!isNumber || !number || *number < 1 || *number > 65535) return std::nullopt;
    address.port = *number;
    host = host.substr(0, colon);
  }
  if (isBracketed) host = host.substr(1, bracket - 1);
  address.host = host;
  if (!IsHost(host)) return std::nullopt;
  return address;
}

std::string WebAddress::Origin() const {
  const bool isV6 = host.find(':') != std::string::npos;
  return (isSecure ? "https://" : "http://") + (isV6 ? "[" + host + "]" : host) + ":" +
         std::to_string(port);
}

std::optional<WebAddress> WebAddress::Follow(std::string_view location) const {
  if (location.empty()) return std::nullopt;
  const std::string text(location);
  if (text.starts_with("//")) return Parse((isSecure ? "https:" : "http:") + text);
  if (text.starts_with('/')) return Parse(Origin() + text);
  if (text.find(':') < text.find_first_of("/?#")) return Parse(text);
  std::string folder = path.substr(0, path.find('?'));
  folder.resize(folder.rfind('/') + 1);
  for (;;) {
    if (location.starts_with("./")) {
      location.remove_prefix(2);
    } else if (location.starts_with("../")) {
      location.remove_prefix(3);
      if (folder.size() > 1) folder.resize(folder.rfind('/', folder.size() - 2) + 1);
    } else {
      return Parse(Origin() + folder + std::string(location));
    }
  }
}

}  // namespace iplug
