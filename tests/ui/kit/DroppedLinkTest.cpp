/*
 * Checks the way from a drop to a picture: finding a web address among the formats that a drop
 * offers, reading one from a shortcut file, and telling an image's type from its first bytes.
 * Drops are made up as maps from format name to raw bytes; shortcuts are real files in a scratch
 * folder.
 */
#include "ui/kit/DroppedLink.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "framework/os/Text.h"
#include "support/TestDrop.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

// The closing zero belongs to the bytes, as in the wide formats of Windows, and each UTF-16 unit
// counts as two bytes.
std::string Wide(const std::string& text) {
  const std::u16string wide = iplug::Utf8ToWide(text) + u'\0';
  return {reinterpret_cast<const char*>(wide.data()), wide.size() * 2};
}

TEST(DroppedLink, FindsTheAddressInWhatBrowsersOffer) {
  // The rows fix the order and the strictness: a wide address wins over text, a file address is
  // passed over, and only the first line of text counts. Paired quotes are stripped, unpaired ones
  // spoil the address. In HTML only the src of an img counts, whatever its case, with &amp;
  // decoded.
  const struct {
    std::map<std::string, std::string> formats;
    const char* url;  // "": none
  } cases[] = {
      {{{"UniformResourceLocatorW", Wide("https://a.de/ä.png")}, {"text", "http://b"}},
       "https://a.de/ä.png"},
      {{{"text", "  \"HTTP://a.de/x\"\r\n  "}}, "HTTP://a.de/x"},
      {{{"text", "\"http://a.de/x'"}}, ""},
      {{{"UniformResourceLocator", "file:///x.png"}, {"text", "http://a.de/b\nhttp://c"}},
       "http://a.de/b"},
      {{{"text", "A picture"},
        {"HTML Format",
         "<p><IMG data-mysrc=\"http://no\" alt='' SrC = 'https://A.de/x?a=1&amp;b=2'><img "
         "src=http://no>"}},
       "https://A.de/x?a=1&b=2"},
      {{{"HTML Format", "<img src=http://a.de/x.png alt=x>"}}, "http://a.de/x.png"},
      {{{"HTML Format", "<img alt=src><a href=http://a.de>"}}, ""},
      {{}, ""},
  };
  for (const auto& c : cases) {
    std::string url;
    TestDrop offer;
    offer.formats = c.formats;
    const bool found = ReadDroppedUrl(offer, url);
    EXPECT_EQ(found ? url : "", c.url);
  }
}

TEST(DroppedLink, ReadsShortcuts) {
  const ScratchFolder folder;
  // Only the key in the InternetShortcut section counts, in upper or lower case; the URL of the
  // section before it must not be taken.
  WriteFile(
      folder / "a.url",
      "[Other]\r\nURL=http://no\r\n[InternetShortcut]\r\nIconIndex=0\r\nurl=https://a.de/x\r\n");
  std::string url;
  EXPECT_TRUE(ReadShortcutUrl(folder / "a.url", url));
  EXPECT_EQ(url, "https://a.de/x");
  EXPECT_FALSE(ReadShortcutUrl(folder / "b.url", url));
  // Growing the file keeps its valid text at the start, so it is refused although the address is
  // still there.
  std::filesystem::resize_file(folder / "a.url", 2 << 20);  // no shortcut, whatever it is
  EXPECT_FALSE(ReadShortcutUrl(folder / "a.url", url));
}

TEST(DroppedLink, PicturesAreKnownByTheirBytes) {
  // Strings that begin with zero bytes need their length given, or they would end at once. The
  // letters after ftyp decide between heic, heif and nothing, and an svg tag inside an HTML page
  // doesn't count.
  const std::pair<std::string, const char*> cases[] = {
      {"\x89PNG\r\n\x1a\n....", ".png"},
      {"\xff\xd8\xff\xe0", ".jpg"},
      {std::string("\0\0\0\x18", 4) + "ftypheic", ".heic"},
      {std::string("\0\0\0\x18", 4) + "ftypmif1", ".heif"},
      {std::string("\0\0\0\x18", 4) + "ftypavif", ""},
      {"<?xml version=\"1.0\"?><SVG>", ".svg"},
      {"<!doctype html><HTML><svg>", ""},
      {"", ""},
  };
  for (const auto& [bytes, extension] : cases) EXPECT_EQ(SniffImageExtension(bytes), extension);
}

}  // namespace
}  // namespace zarvine
