#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace iplug {

// What becomes of a link that stands where a file is to be written. The user's own lead to where
// the file is kept; what comes from others never writes through one.
enum class Links { kFollowed, kReplaced };

// When a new file reaches the disk. Thousands would wait for it one after the other: who writes
// them calls FlushFiles in the end.
enum class Flush { kEach, kLater };

// Writes a file so that either the whole new content or the old file is there: a temporary file in
// the same folder, flushed and moved into place by Commit. Without Commit nothing changes. It keeps
// the rights of the old file; a write-protected one stays.
class SafeFile {
 public:
  explicit SafeFile(const std::string& path, Links links = Links::kFollowed,
                    Flush flush = Flush::kEach);
  ~SafeFile();
  SafeFile(const SafeFile&) = delete;
  SafeFile& operator=(const SafeFile&) = delete;

  void Write(const void* bytes, size_t count);
  void Write(std::string_view text) { Write(text.data(), text.size()); }
  bool IsGood() const { return mGood; }  // false: something failed, and Commit will
  bool Commit();                         // false: something failed, the old file stays

 private:
  std::string mPath, mTemporary;
  const Flush mFlush;
  int mFile = -1;
  bool mGood = false;
};

// For a file that a library writes by its name: it gets an unused name beside `path`. Commit moves
// the finished file into place; without it that file goes and what was there before stays.
class PartialFile {
 public:
  explicit PartialFile(const std::string& path);
  ~PartialFile();
  PartialFile(const PartialFile&) = delete;
  PartialFile& operator=(const PartialFile&) = delete;

  const std::string& Name() const { return mTemporary; }  // also where nothing can be written
  bool Commit() const;

 private:
  std::string mPath, mTemporary;
};

// What these two have left in a folder because the program was killed, a day ago or earlier.
void RemoveAbandonedFiles(const std::string& folder);

// Opens a plain file for reading. Folders, pipes and devices are refused, since they have no
// content or no end: -1, with a sentence that says why.
int OpenPlainFile(const std::string& path, std::string& error);

bool IsFile(const std::string& path);  // also through links; no folder, pipe or device

// Whether a path leads into the folder, or is the folder, links followed. Neither needs to exist.
bool IsWithin(const std::string& folder, const std::string& path);
// The same, but what the user linked there belongs to the folder: only ".." could lead out.
bool BelongsTo(const std::string& folder, const std::string& path);

bool WriteWholeFile(const std::string& path, std::string_view content,
                    Links links = Links::kFollowed,
                    Flush flush = Flush::kEach);  // through SafeFile
bool ReadWholeFile(const std::string& path, std::string& content);
bool FlushFile(const std::string& path);  // false: not all that was written is on the disk
// All of these, with their names, and nothing that others write.
bool FlushFiles(const std::vector<std::string>& paths);

// Both replace `to`, also on another volume, and also when it is a link.
bool CopyReplacing(const std::string& from, const std::string& to);
bool MoveReplacing(const std::string& from, const std::string& to);

// A new empty file in the temporary folder that only this user can read; "" on failure.
std::string UniqueTempFile(const std::string& prefix, const std::string& suffix);

}  // namespace iplug
