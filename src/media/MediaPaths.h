#pragma once

#include <string>
#include <string_view>

namespace iplug {
class PartialFile;
}

namespace zarvine {

// The path in a text that was dropped, pasted or stored: a line of a list, a quoted path, an
// address of a file. "" when nothing usable is left.
std::string NormalizeDroppedPath(std::string_view text);

bool IsVideoFileName(std::string_view path);  // by its extension

// A picture that can become a sample: by its extension, or a JPEG under another name.
bool IsImageFile(const std::string& path);

// Where a new file can lie: "folder/stem.wav", or with _1, _2 and so on where that is taken. A long
// stem is cut, so that a link file fits beside it.
std::string UnusedPath(const std::string& folder, const std::string& stem,
                       const std::string& extension);

// Moves a file that took long to write to `path`, or beside it where that was taken meanwhile.
// Where it is now; "": it couldn't be moved.
std::string KeepFinishedFile(const iplug::PartialFile& file, const std::string& path);

}  // namespace zarvine
