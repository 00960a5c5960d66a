#pragma once

#include <string>

namespace zarvine {

// What becomes of a copy that is newer than its source and differs in size: a preset may have been
// saved over by the user, everything else is damaged.
enum class NewerCopy { Keep, Replace };

// Copies what is new or has changed; a copy is as old as its source. Failures only cost the file.
void SyncFolderRecursive(const std::string& source, const std::string& target, NewerCopy newer);
void CopyFileIfChanged(const std::string& source, const std::string& target, NewerCopy newer);

}  // namespace zarvine
