#include "framework/os/Files.h"

#include <fcntl.h>
#include <limits.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <future>
#include <set>
#include <system_error>
#include <vector>

#include "framework/os/Folders.h"

namespace iplug {

namespace {

constexpr int kNameAttempts = 100;
constexpr int kMostLinks = 40;  // one after the other, as the system has it
constexpr mode_t kRights = 0777, kAnyoneWrites = 0222;

std::string FolderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

int OpenFolder(const std::string& path) {
  return open(path.empty() ? "." : path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
}

// Moves a file that is on the disk into place. The folder has its new name and may reach the disk
// much later: a power cut would bring the old file back, or none.
bool MoveIntoPlace(const std::string& from, const std::string& to, Flush flush = Flush::kEach) {
  if (std::rename(from.c_str(), to.c_str()) != 0) return false;
  if (flush == Flush::kLater) return true;
  const int folder = OpenFolder(FolderOf(to));
  if (folder < 0) return true;  // one may write into folders that one can't read
  fsync(folder);                // not all volumes can
  close(folder);
  return true;
}

// Where a path leads when links stand in its place.
std::string FollowLinks(std::string path) {
  char target[PATH_MAX];
  for (int i = 0; i < kMostLinks; ++i) {
    const ssize_t length = readlink(path.c_str(), target, sizeof target);
    if (length <= 0 || length == ssize_t(sizeof target)) break;
    const std::string leadsTo(target, size_t(length));
    path = leadsTo[0] == '/' ? leadsTo : FolderOf(path) + leadsTo;
  }
  return path;
}

// A new file beside `path`, with the rights of the one that it will replace, or those that the
// user's other new files get. -1 also when that one is write-protected. Its name is short, for that
// of `path` may have the greatest length there is.
int CreateBeside(const std::string& path, std::string& created) {
  struct stat old {};
  const bool replaces = lstat(path.c_str(), &old) == 0 && S_ISREG(old.st_mode);
  if (replaces && (!(old.st_mode & kAnyoneWrites) || access(path.c_str(), W_OK) != 0)) return -1;
  static std::atomic<unsigned> counter{0};
  int file = -1;
  for (int attempt = 0; attempt < kNameAttempts; ++attempt) {
    created = FolderOf(path) + ".unfinished-" + std::to_string(getpid()) + "-" +
              std::to_string(++counter) + ".tmp";
    file = open(created.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (file >= 0 || errno != EEXIST) break;
  }
  // Some volumes know no rights; the file is written all the same.
  if (file >= 0 && replaces) fchmod(file, old.st_mode & kRights);
  return file;
}

// Calls `take`(bytes, count) until the end of the file; false when it can't be read.
template <typename Take>
bool ReadInPieces(const std::string& path, Take&& take) {
  std::string error;
  const int file = OpenPlainFile(path, error);
  if (file < 0) return false;
  std::vector<char> piece(1 << 16);
  ssize_t count = 0;
  for (;;) {
    count = read(file, piece.data(), piece.size());
    if (count > 0) take(piece.data(), size_t(count));
    if (count == 0 || (count < 0 && errno != EINTR)) break;
  }
  close(file);
  return count == 0;
}

}  // namespace

SafeFile::SafeFile(const std::string& path, Links links, Flush flush)
    : mPath(links == Links::kFollowed ? FollowLinks(path) : path), mFlush(flush) {
  mFile = CreateBeside(mPath, mTemporary);
  mGood = mFile >= 0;
}

SafeFile::~SafeFile() {
  if (mFile < 0) return;
  close(mFile);
  unlink(mTemporary.c_str());
}

void SafeFile::Write(const void* bytes, size_t count) {
  const char* next = static_cast<const char*>(bytes);
  while (mGood && count > 0) {
    const ssize_t written = write(mFile, next, count);
    if (written < 0 && errno == EINTR) continue;
    mGood = written > 0;
    if (!mGood) return;
    next += written;
    count -= size_t(written);
  }
}

bool SafeFile::Commit() {
  if (mFile < 0) return false;
  mGood = mGood && (mFlush == Flush::kLater || fsync(mFile) == 0);
  mGood = close(mFile) == 0 && mGood;
  mFile = -1;
  mGood = mGood && MoveIntoPlace(mTemporary, mPath, mFlush);
  if (!mGood) unlink(mTemporary.c_str());
  return mGood;
}

PartialFile::PartialFile(const std::string& path) : mPath(FollowLinks(path)) {
  RemoveAbandonedFiles(FolderOf(mPath));
  const int file = CreateBeside(mPath, mTemporary);
  if (file >= 0) close(file);
}

PartialFile::~PartialFile() { unlink(mTemporary.c_str()); }

bool PartialFile::Commit() const {
  return FlushFile(mTemporary) && MoveIntoPlace(mTemporary, mPath);
}

void RemoveAbandonedFiles(const std::string& folder) {
  namespace fs = std::filesystem;
  const auto latest = fs::file_time_type::clock::now() - std::chrono::hours(24);
  const auto isOurs = [](const std::string& name) {  // as CreateBeside calls them
    unsigned process = 0, number = 0;
    int end = 0;
    return std::sscanf(name.c_str(), ".unfinished-%u-%u.tmp%n", &process, &number, &end) == 2 &&
           end == int(name.size());
  };
  std::vector<fs::path> abandoned;
  std::error_code error, unreadable;
  fs::directory_iterator entry(folder, error);
  for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
    if (!isOurs(entry->path().filename())) continue;
    const auto time = entry->last_write_time(unreadable);
    if (!unreadable && time < latest) abandoned.push_back(entry->path());
  }
  for (const fs::path& path : abandoned) fs::remove(path, unreadable);
}

int OpenPlainFile(const std::string& path, std::string& error) {
  // Without O_NONBLOCK a pipe would wait for somebody who writes into it.
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  struct stat status {};
  if (file < 0) {
    error = errno == ENOENT ? "There is no such file."
                            : std::string("It can't be opened: ") + std::strerror(errno) + ".";
    return -1;
  }
  if (fstat(file, &status) == 0 && S_ISREG(status.st_mode)) return file;
  error = S_ISDIR(status.st_mode) ? "It is a folder." : "It is no plain file.";
  close(file);
  return -1;
}

bool IsFile(const std::string& path) {
  std::error_code error;
  return std::filesystem::is_regular_file(path, error);
}

bool IsWithin(const std::string& folder, const std::string& path) {
  if (folder.empty() || path.empty()) return false;
  std::error_code error;
  const std::filesystem::path outer = std::filesystem::weakly_canonical(folder, error);
  if (error) return false;
  const std::filesystem::path inner = std::filesystem::weakly_canonical(path, error);
  if (error) return false;
  const std::filesystem::path between = inner.lexically_relative(outer);
  return !between.empty() && *between.begin() != "..";
}

bool BelongsTo(const std::string& folder, const std::string& path) {
  const std::filesystem::path below = std::filesystem::path(path).lexically_relative(folder);
  const bool named = !below.empty() && std::find(below.begin(), below.end(), "..") == below.end();
  return (named && !folder.empty()) || IsWithin(folder, path);
}

bool WriteWholeFile(const std::string& path, std::string_view content, Links links, Flush flush) {
  SafeFile file(path, links, flush);
  file.Write(content);
  return file.Commit();
}

bool ReadWholeFile(const std::string& path, std::string& content) {
  content.clear();
  return ReadInPieces(path, [&](const char* bytes, size_t count) { content.append(bytes, count); });
}

bool FlushFile(const std::string& path) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  const bool onDisk = fsync(file) == 0;
  close(file);
  return onDisk;
}

// The disk takes what comes at once in one go: thousands of files need little longer than a few.
bool FlushFiles(const std::vector<std::string>& paths) {
  constexpr size_t kMostThreads = 32;
  std::set<std::string> folders;  // also those above, which may be new, too
  for (const std::string& path : paths) {
    std::string folder = FolderOf(path);
    while (folder.size() > 1 && access(folder.c_str(), W_OK) == 0 &&
           folders.insert(folder).second) {
      folder.pop_back();
      folder = FolderOf(folder);
    }
  }
  std::vector<std::string> all = paths;
  all.insert(all.end(), folders.begin(), folders.end());
  std::atomic<size_t> next{0};
  std::atomic<bool> isGood{true};
  const auto flush = [&] {
    for (size_t i; (i = next++) < all.size();) {
      if (!FlushFile(all[i]) && i < paths.size()) isGood = false;  // not all volumes flush folders
    }
  };
  std::vector<std::future<void>> others;
  try {
    while (others.size() + 1 < std::min(all.size(), kMostThreads)) {
      others.push_back(std::async(std::launch::async, flush));
    }
  } catch (const std::system_error&) {  // fewer do it, too
  }
  flush();
  for (const std::future<void>& other : others) other.wait();
  return isGood;
}

bool CopyReplacing(const std::string& from, const std::string& to) {
  SafeFile copy(to, Links::kReplaced);
  const bool read =
      ReadInPieces(from, [&](const char* bytes, size_t count) { copy.Write(bytes, count); });
  return read && copy.Commit();
}

bool MoveReplacing(const std::string& from, const std::string& to) {
  if (MoveIntoPlace(from, to)) return true;
  if (errno != EXDEV || !CopyReplacing(from, to)) return false;
  unlink(from.c_str());
  return true;
}

std::string UniqueTempFile(const std::string& prefix, const std::string& suffix) {
  const std::string folder = TempFolder();
  if (folder.empty() || (prefix + suffix).find('/') != std::string::npos) return "";
  std::string path = folder + "/" + prefix + "XXXXXX" + suffix;
  const int file = mkostemps(path.data(), int(suffix.size()), O_CLOEXEC);  // mode 0600
  if (file < 0) return "";
  close(file);
  return path;
}

}  // namespace iplug
