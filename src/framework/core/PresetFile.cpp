#include "framework/core/PresetFile.h"

#include <array>
#include <filesystem>
#include <fstream>

#include "framework/os/Files.h"
#include "framework/os/Text.h"

namespace iplug {

namespace fs = std::filesystem;

namespace {

constexpr size_t kHeaderSize = kPresetHeaderSize, kByteSizeAt = 4, kNameAt = 28, kNameSize = 28,
                 kStateSizeAt = 56;
constexpr size_t kSizeBeforeCount = 8;  // the first two fields don't count as part of the file
constexpr std::string_view kMagic = "CcnK";
constexpr int kLongestName = 30;  // characters that somebody can type

using Header = std::array<char, kHeaderSize>;

void PutNumber(char* bytes, uint32_t value) {
  for (int i = 0; i < 4; ++i) bytes[i] = char(value >> (24 - 8 * i));
}
uint32_t GetNumber(const char* bytes) {
  uint32_t value = 0;
  for (int i = 0; i < 4; ++i) value = value << 8 | uint8_t(bytes[i]);
  return value;
}

void PutStateSize(char* header, size_t size) {
  PutNumber(header + kByteSizeAt, uint32_t(size + kHeaderSize - kSizeBeforeCount));
  PutNumber(header + kStateSizeAt, uint32_t(size));
}

Header MakeHeader(std::string_view programName, size_t stateSize) {
  Header header{};
  kMagic.copy(header.data(), 4);
  std::string_view("FPCh").copy(&header[8], 4);
  PutNumber(&header[12], 1);
  std::string_view("Zarv").copy(&header[16], 4);
  PutNumber(&header[20], 1);
  FirstBytes(programName, kNameSize - 1).copy(&header[kNameAt], kNameSize - 1);
  PutStateSize(header.data(), stateSize);
  return header;
}

// Letters of every language, but nothing that can't be seen or turns the text around.
bool BelongsInName(char32_t c) {
  const bool letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  if (c < 0x80) return letter || (c >= '0' && c <= '9') || c == ' ' || c == '-' || c == '_';
  const bool isControl = c < 0xA0 || (c >= 0x2028 && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
  return !isControl && c != kReplacementCharacter;
}

// Opens only what is a file: a pipe would wait for ever.
bool ReadHeader(const std::string& path, std::ifstream& file, Header& header) {
  if (!IsFile(path)) return false;
  file.open(path, std::ios::binary);
  return file.read(header.data(), kHeaderSize) && std::string_view(header.data(), 4) == kMagic;
}

bool Holds(const std::string& path, std::string_view content) {
  std::error_code error;
  std::string present;
  return fs::file_size(path, error) == content.size() && !error && ReadWholeFile(path, present) &&
         present == content;
}

}  // namespace

std::string SanitizePresetName(std::string_view name) {
  std::string safe;
  for (int i = 0; i < kLongestName && !name.empty(); ++i) {
    const char32_t character = TakeCharacter(name);
    if (BelongsInName(character)) AppendUtf8(safe, character);
  }
  return safe.empty() ? "Preset" : safe;
}

bool WriteFxpFile(const std::string& path, std::string_view programName, const ByteChunk& state) {
  if (state.Size() > kLargestPresetState) return false;
  const Header header = MakeHeader(programName, size_t(state.Size()));
  SafeFile file(path);
  file.Write(header.data(), kHeaderSize);
  file.Write(state.Data(), size_t(state.Size()));
  return file.Commit();
}

bool ReadPresetFile(const std::string& path, ByteChunk& state) {
  std::ifstream file;
  Header header;
  if (!ReadHeader(path, file, header)) return false;
  const uint32_t size = GetNumber(&header[kStateSizeAt]);
  if (size < 1 || size > uint32_t(kLargestPresetState)) return false;
  state.Resize(int(size));
  return bool(file.read(reinterpret_cast<char*>(state.Data()), size));
}

bool IsPresetFile(const std::string& path) {
  std::ifstream file;
  Header header;
  return ReadHeader(path, file, header);
}

std::string ReadProgramName(const std::string& path) {
  std::ifstream file;
  Header header;
  if (!ReadHeader(path, file, header)) return "";
  return std::string(&header[kNameAt], strnlen(&header[kNameAt], kNameSize));
}

bool BeginsPreset(std::string_view start, uint64_t fileSize) {
  return start.size() >= kHeaderSize && start.starts_with(kMagic) &&
         GetNumber(&start[kStateSizeAt]) + uint64_t(kHeaderSize) == fileSize;
}

std::string_view StateOfPreset(std::string_view file) {
  return BeginsPreset(file, file.size()) ? file.substr(kHeaderSize) : std::string_view();
}

std::string ReplaceStateOfPreset(std::string_view file, std::string_view state) {
  std::string replaced(file.substr(0, kHeaderSize));
  PutStateSize(replaced.data(), state.size());
  return replaced.append(state);
}

std::string FreeImportPath(const std::string& path, std::string_view content, int* number) {
  const fs::path wanted = path;
  const std::string start = wanted.parent_path() / wanted.stem();
  std::error_code error;
  for (int next = number ? *number : 1;; ++next) {
    const std::string place =
        next == 1 ? path : start + "_" + std::to_string(next) + wanted.extension().string();
    if (fs::exists(fs::symlink_status(place, error)) && !Holds(place, content)) continue;
    if (number) *number = next;
    return place;
  }
}

}  // namespace iplug
