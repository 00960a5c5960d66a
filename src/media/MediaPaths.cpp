#include "media/MediaPaths.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>

#include "framework/os/Files.h"
#include "framework/os/Text.h"

namespace zarvine {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kAddress = "file://";

constexpr std::array<std::string_view, 7> kVideoExtensions = {".mp4", ".mov", ".m4v", ".webm",
                                                              ".avi", ".3gp", ".3g2"};

constexpr std::array<std::string_view, 8> kImageExtensions = {".jpeg", ".jpg",  ".jpe",  ".jfif",
                                                              ".png",  ".heif", ".heic", ".svg"};

bool Exists(const std::string& path) {
  std::error_code error;
  return fs::exists(path, error);
}

std::string_view Unquoted(std::string_view text) {
  if (text.size() < 2) return text;
  const char first = text.front(), last = text.back();
  const bool isQuoted =
      (first == last && (first == '"' || first == '\'')) || (first == '<' && last == '>');
  return isQuoted ? text.substr(1, text.size() - 2) : text;
}

// Older states name files in the bytes of Windows.
std::string ChooseExistingPathEncoding(std::string path) {
  return iplug::IsValidUtf8(path) || Exists(path) ? path : iplug::DecodeBytes(path);
}

// "/C:..." is how an address tells a drive.
bool HasDriveAfterSlash(std::string_view path) {
  return path.size() > 2 && path[0] == '/' && path[2] == ':' && (path[1] | 32) >= 'a' &&
         (path[1] | 32) <= 'z';
}

}  // namespace

std::string NormalizeDroppedPath(std::string_view text) {
  text = iplug::Trimmed(text);
  text = iplug::Trimmed(text.substr(0, text.find_first_of("\r\n")));
  text = iplug::Trimmed(Unquoted(text));
  text = text.substr(0, text.find('\0'));
  const bool isAddress = text.starts_with(kAddress);
  if (isAddress) text.remove_prefix(kAddress.size());
  if (isAddress && HasDriveAfterSlash(text)) text.remove_prefix(1);
  std::string path(text);
  // Names may hold a percent sign themselves; only in an address it always escapes.
  if (isAddress || !Exists(path)) path = iplug::Trimmed(iplug::DecodePercent(path));
  return ChooseExistingPathEncoding(std::move(path));
}

bool IsVideoFileName(std::string_view path) {
  const size_t dot = path.rfind('.');
  if (dot == std::string_view::npos) return false;
  const std::string extension = iplug::ToLowerAscii(path.substr(dot));
  return std::find(kVideoExtensions.begin(), kVideoExtensions.end(), extension) !=
         kVideoExtensions.end();
}

bool IsImageFile(const std::string& path) {
  const std::string extension = iplug::ToLowerAscii(fs::path(path).extension().string());
  if (std::find(kImageExtensions.begin(), kImageExtensions.end(), extension) !=
      kImageExtensions.end()) {
    return true;
  }
  std::string error;
  const int file = iplug::OpenPlainFile(path, error);
  if (file < 0) return false;
  char start[3];
  const bool isJpeg = read(file, start, sizeof start) == sizeof start &&
                      std::string_view(start, sizeof start) == "\xFF\xD8\xFF";
  close(file);
  return isJpeg;
}

std::string UnusedPath(const std::string& folder, const std::string& stem,
                       const std::string& extension) {
  constexpr size_t kLongestName = 255, kSpare = sizeof "_99999.vlink";  // bytes
  const size_t room = kLongestName - std::min(extension.size() + kSpare, kLongestName);
  const std::string start = folder + "/" + std::string(iplug::FirstBytes(stem, room));
  std::error_code error;
  std::string path = start + extension;
  for (int i = 1; fs::exists(fs::symlink_status(path, error)); ++i) {
    path = start + "_" + std::to_string(i) + extension;
  }
  return path;
}

std::string KeepFinishedFile(const iplug::PartialFile& file, const std::string& path) {
  const fs::path wanted(path);
  const std::string free = UnusedPath(wanted.parent_path(), wanted.stem(), wanted.extension());
  return iplug::FlushFile(file.Name()) && iplug::MoveReplacing(file.Name(), free) ? free : "";
}

}  // namespace zarvine
