/*
 * Finds a web address in dropped data or in a shortcut on disk, and tells image formats apart by
 * their bytes. ReadDroppedUrl goes through the offered formats and turns last to HTML, where
 * ReadHtmlImageUrl takes the source of the first picture. Every candidate ends in NormalizeWebUrl,
 * which trims it in place and alone decides whether it counts. The functions share no state, but a
 * failed attempt may still have overwritten `url`.
 */
#include "ui/kit/DroppedLink.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>

#include "framework/os/Files.h"
#include "framework/os/Text.h"

namespace zarvine {

using iplug::ToLowerAscii;
using iplug::igraphics::DropOffer;

namespace {

constexpr std::string_view kBlanks = " \t\r\n";
constexpr std::string_view kSpaces = " \t\r\n\f\v";  // of HTML

// Without a zero, find gives npos and the whole view stays.
std::string_view UpToNul(std::string_view bytes) { return bytes.substr(0, bytes.find('\0')); }

// Programs that offer wide text end it with a zero or with the data.
std::string FromWide(const std::string& bytes) {
  // The division drops an odd last byte. Copying avoids reading the bytes through a pointer that
  // may not be aligned for char16_t.
  std::u16string wide(bytes.size() / 2, u'\0');
  std::memcpy(wide.data(), bytes.data(), wide.size() * 2);
  return iplug::WideToUtf8(std::u16string_view(wide).substr(0, wide.find(u'\0')));
}

// The value of an attribute that begins here, after its name.
std::string_view AttributeValue(std::string_view rest) {
  // When only blanks are left the search gives npos, and remove_prefix must not get more than the
  // size.
  rest.remove_prefix(std::min(rest.find_first_not_of(kSpaces), rest.size()));
  if (!rest.starts_with('=')) return {};
  rest.remove_prefix(1);
  rest.remove_prefix(std::min(rest.find_first_not_of(kSpaces), rest.size()));
  const bool quoted = rest.starts_with('"') || rest.starts_with('\'');
  if (!quoted) return rest.substr(0, rest.find_first_of(kSpaces));
  // For "a.png" in quotes the closing one is at 6, so 5 characters from 1 on are taken. If it is
  // missing, the length is huge and substr stops at the end of the tag.
  return rest.substr(1, rest.find(rest[0], 1) - 1);
}

}  // namespace

bool NormalizeWebUrl(std::string& url) {
  std::string_view text = url;
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  text = text.substr(0, text.find_first_of("\r\n"));
  // For a text of blanks npos + 1 is 0, which leaves it empty.
  text = text.substr(0, text.find_last_not_of(" \t") + 1);
  if (text.size() >= 2 && text.front() == text.back() &&
      (text.front() == '"' || text.front() == '\'')) {
    text = text.substr(1, text.size() - 2);
  }
  url = std::string(text);
  const std::string start = ToLowerAscii(url.substr(0, 8));
  return start == "https://" || start.starts_with("http://");
}

bool ReadDroppedUrl(const DropOffer& offer, std::string& url) {
  if (const auto wide = offer.Get("UniformResourceLocatorW")) {
    url = FromWide(*wide);
    if (NormalizeWebUrl(url)) return true;
  }
  // A format that is offered but holds no web address does not end the search; the next one gets
  // its turn.
  for (const char* format : {"UniformResourceLocator", "text"}) {
    const auto bytes = offer.Get(format);
    if (!bytes) continue;
    url = iplug::DecodeBytes(UpToNul(*bytes));
    if (NormalizeWebUrl(url)) return true;
  }
  const auto html = offer.Get("HTML Format");
  return html && ReadHtmlImageUrl(*html, url);
}

bool ReadHtmlImageUrl(const std::string& html, std::string& url) {
  const std::string_view text = UpToNul(html);
  // Lower-casing ASCII moves no byte, so positions found in `lower` are used in `text` too.
  const std::string lower = ToLowerAscii(text);
  const size_t start = lower.find("<img"), end = lower.find('>', start);
  if (start == std::string::npos || end == std::string::npos) return false;
  // When nothing more is found, npos is not below `end` and the loop stops. The first hit lies
  // behind "<img", so `at - 1` is within the text.
  for (size_t at = start; (at = lower.find("src", at)) < end; at += 3) {
    if (std::isalnum(static_cast<unsigned char>(lower[at - 1]))) continue;  // of another name
    const std::string_view value = AttributeValue(text.substr(at + 3, end - at - 3));
    // `srcset` gets here too: no "=" follows its first three letters, so the value is empty and
    // the search goes on.
    if (value.empty()) continue;
    std::string link(value);
    constexpr std::string_view kAmpersand = "&amp;";
    // Stepping past the new "&" decodes once only: "&amp;amp;" becomes "&amp;" and not "&".
    for (size_t i = 0; (i = link.find(kAmpersand, i)) != std::string::npos; ++i) {
      link.replace(i, kAmpersand.size(), "&");
    }
    if (!iplug::IsValidUtf8(link)) return false;
    url = link;
    return NormalizeWebUrl(url);
  }
  return false;
}

bool ReadShortcutUrl(const std::string& path, std::string& url) {
  constexpr uintmax_t kLargestFile = 1 << 20;  // bytes
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(path, error);
  std::string file;
  // The size is tested before reading, so that a huge file is not loaded just to look for one
  // line.
  if (error || size > kLargestFile || !iplug::ReadWholeFile(path, file)) return false;
  bool inSection = false;
  for (size_t start = 0; start < file.size();) {
    const size_t end = std::min(file.find_first_of("\r\n", start), file.size());
    const std::string line = file.substr(start, end - start), lower = ToLowerAscii(line);
    // Any other heading ends the section, so a "url=" below it does not count.
    if (lower.starts_with('[')) inSection = lower.starts_with("[internetshortcut]");
    if (inSection && lower.starts_with("url=")) {
      url = iplug::DecodeBytes(std::string_view(line).substr(4));
      return NormalizeWebUrl(url);
    }
    start = end + 1;
  }
  return false;
}

std::string SniffImageExtension(std::string_view bytes) {
  if (bytes.starts_with("\x89PNG\r\n\x1a\n")) return ".png";
  if (bytes.starts_with("\xff\xd8\xff")) return ".jpg";
  // Files of this family begin with four bytes of length, then "ftyp", then the brand, which takes
  // 12 bytes in all.
  if (bytes.size() >= 12 && bytes.substr(4, 4) == "ftyp") {
    const std::string_view brand = bytes.substr(8, 4);
    for (const char* known : {"heic", "heix", "hevc", "hevx", "heim", "heis"}) {
      if (brand == known) return ".heic";
    }
    if (brand == "mif1" || brand == "msf1") return ".heif";
  }
  const std::string text = ToLowerAscii(bytes);
  // If neither is there, both are npos and the result is "". A page with a drawing inside has
  // "<html" first and is no picture.
  return text.find("<svg") < text.find("<html") ? ".svg" : "";
}

}  // namespace zarvine
