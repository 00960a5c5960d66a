#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace iplug {

// The parts of an http or https address that a request needs.
struct WebAddress {
  bool isSecure = false;
  std::string host;  // an IPv6 address without its brackets
  int port = 80;
  std::string path;  // with the query; fit for a request line

  // None: another scheme, a user name, or no address at all.
  static std::optional<WebAddress> Parse(std::string_view text);
  std::string Origin() const;  // such as "https://example.org:443"
  // Where a redirect from here leads.
  std::optional<WebAddress> Follow(std::string_view location) const;
};

}  // namespace iplug
