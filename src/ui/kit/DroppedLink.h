#pragma once

#include <string>
#include <string_view>

#include "framework/graphics/DropTarget.h"

namespace zarvine {

// Links to pictures, as browsers and file managers drop them. The functions that return whether
// there is a web address (http or https) leave what they have read in `url` in any case.

bool NormalizeWebUrl(std::string& url);  // takes off blanks, quotes and further lines
bool ReadDroppedUrl(const iplug::igraphics::DropOffer& offer, std::string& url);
bool ReadHtmlImageUrl(const std::string& html, std::string& url);  // of the first picture
bool ReadShortcutUrl(const std::string& path, std::string& url);   // of an internet shortcut

// ".png", ".jpg", ".heic", ".heif" or ".svg" by the first bytes of a file; "" for all others.
std::string SniffImageExtension(std::string_view bytes);

}  // namespace zarvine
