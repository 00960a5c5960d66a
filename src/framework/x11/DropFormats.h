#pragma once

#include <string>
#include <string_view>

namespace iplug::igraphics {

// Other programs name what they drag by its MIME type; the editor asks for the formats of
// DropOffer. All functions give "" when nothing of the kind is there.

// text/uri-list: a line for each entry, comments begin with '#'.
std::string FilesOfList(std::string_view list);         // paths of this machine's files, one a line
std::string WebAddressesOfList(std::string_view list);  // as they were written, one a line

// Text of unknown coding, as programs that speak UTF-16 send it too, as UTF-8.
std::string TextOfBytes(std::string_view bytes);

}  // namespace iplug::igraphics
