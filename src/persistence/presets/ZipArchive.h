#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <string_view>
#include <vector>

#include "framework/core/ByteChunk.h"
#include "framework/os/Files.h"

namespace zarvine {

// ZIP archives. Ours do without the 64-bit extension: less than 4 GiB and 65,536 entries.

constexpr uint16_t kZipUtf8Names = 0x0800;
constexpr uint64_t kMostInflated = 1ull << 31;  // bytes out of one entry
constexpr char kZipFull[] = "One archive can't hold more than 4 GB or 65,535 files.";

// Sounds hardly shrink in an archive. What grows more than this was made to fill a disk, unless it
// is a preset: those shrink to a few hundredths.
bool GrowsTooMuch(uint64_t packed, uint64_t size);  // bytes

// Writes entries as they are, uncompressed. The file appears with Finish, or replaces the old one;
// without it nothing changes.
class ZipArchiveWriter {
 public:
  // `flags`: of every entry; names beyond ASCII have kZipUtf8Names anyway.
  ZipArchiveWriter(const std::string& path, uint16_t flags) : mFile(path), mFlags(flags) {}

  bool AddEntry(const std::string& name, std::string_view bytes);  // false: see IsFull
  bool Finish();                                                   // false also after a false above
  bool IsFull() const { return mFull; }  // an entry went beyond what the format can hold
  size_t Entries() const { return mEntries; }

 private:
  iplug::SafeFile mFile;
  const uint16_t mFlags;
  iplug::ByteChunk mDirectory;  // the list of entries at the archive's end
  uint64_t mSize = 0;
  size_t mEntries = 0;
  bool mFull = false;
};

struct ZipEntry {
  std::string name;  // UTF-8, whatever the archive has
  uint16_t flags = 0, method = 0;
  uint32_t crc = 0;
  uint64_t compressedSize = 0, size = 0;
  uint64_t headerOffset = 0;
  bool isLong = false;  // it uses the 64-bit extension
};

// Reads what others made, or damaged. What it delivers is whole: size and checksum fit.
class ZipArchiveReader {
 public:
  explicit ZipArchiveReader(const std::string& path);

  // From the directory at the archive's end, or, when that is damaged, by what stands before the
  // entries, up to the first with which they grow too much. Empty for anything but an archive.
  const std::vector<ZipEntry>& Entries() const { return mEntries; }
  // False also for more than `mostBytes`, which are never unpacked.
  bool Read(const ZipEntry& entry, std::string& bytes, uint64_t mostBytes = kMostInflated);
  bool IsPreset(const ZipEntry& entry);  // by its size and first bytes

 private:
  bool ReadAt(uint64_t offset, void* bytes, size_t count);
  bool ReadDirectory();
  void ReadLongEndRecord(uint64_t endRecord, uint64_t& entries, uint64_t& size, uint64_t& offset);
  void WalkEntries();
  uint64_t ReadLocalHeader(uint64_t offset, ZipEntry& entry);
  bool MeasureStream(uint64_t data, uint64_t sizeBefore, ZipEntry& entry, uint64_t& end);
  bool ReadDescriptor(uint64_t& offset, ZipEntry& entry);
  template <typename Take>
  bool Inflate(uint64_t& offset, Take&& take);

  std::ifstream mFile;
  uint64_t mFileSize = 0;
  std::vector<ZipEntry> mEntries;
};

bool IsZipArchive(const std::string& path);  // by its first bytes

}  // namespace zarvine
