#include "persistence/FolderSync.h"

#include <chrono>
#include <filesystem>

#include "framework/os/Files.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

// Some volumes keep times no finer.
constexpr std::chrono::seconds kTimeStep{2};

bool IsUpToDate(const std::string& source, const std::string& target) {
  if (!iplug::IsFile(target)) return false;
  std::error_code error;
  const auto made = fs::last_write_time(source, error);
  if (error) return false;
  const auto copied = fs::last_write_time(target, error);
  if (error) return false;
  const auto size = fs::file_size(source, error);
  return !error && copied >= made - kTimeStep && fs::file_size(target, error) == size && !error;
}

bool CopyInto(const std::string& source, const std::string& target) {
  std::error_code error;
  fs::create_directories(fs::path(target).parent_path(), error);
  return !error && iplug::CopyReplacing(source, target);
}

}  // namespace

void CopyFileIfChanged(const std::string& source, const std::string& target) {
  if (!iplug::IsFile(source) || IsUpToDate(source, target) || !CopyInto(source, target)) return;
  std::error_code error;
  const auto made = fs::last_write_time(source, error);
  if (!error) fs::last_write_time(target, made, error);
}

void SyncFolderRecursive(const std::string& source, const std::string& target) {
  std::error_code error;
  fs::recursive_directory_iterator entry(source, fs::directory_options::skip_permission_denied,
                                         error);
  for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
    // By the names alone, so that no link leads out of the target.
    const std::string copy = target + "/" + entry->path().lexically_relative(source).string();
    std::error_code unknown;
    if (!entry->is_regular_file(unknown) || fs::exists(fs::symlink_status(copy, unknown))) continue;
    CopyInto(entry->path().string(), copy);
  }
}

}  // namespace zarvine
