#pragma once

#include <string>

namespace zarvine {

// Copies what the target lacks. What is there stays, whatever it holds: the user may have saved
// over it. Failures only cost the file.
void SyncFolderRecursive(const std::string& source, const std::string& target);

// Replaces a copy that is older than its source or has another size; the new one is as old as its
// source.
void CopyFileIfChanged(const std::string& source, const std::string& target);

}  // namespace zarvine
