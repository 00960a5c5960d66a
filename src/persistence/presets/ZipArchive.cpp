/*
 * Writes ZIP archives of uncompressed entries and reads archives whose entries are stored or
 * deflated. The writer sends each entry straight to the file and gathers the directory in memory
 * until Finish puts it behind them, so Finish has to come last. The reader lists the entries when
 * it is constructed, from the directory or, failing that, by walking from header to header; Read
 * then unpacks one entry of the list. Its file access goes through ReadAt with absolute offsets,
 * so no call depends on where an earlier one left the stream. Sizes found in an archive are held
 * against the file's size or a limit before memory is taken for them.
 */
#include "persistence/presets/ZipArchive.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <filesystem>

#include "framework/core/ByteReader.h"
#include "framework/core/PresetFile.h"
#include "framework/os/Text.h"

namespace zarvine {

namespace {

constexpr uint32_t kZipLocalHeaderSignature = 0x04034B50, kZipCentralHeaderSignature = 0x02014B50,
                   kZipEndRecordSignature = 0x06054B50, kZipDataDescriptorSignature = 0x08074B50,
                   kZipLongEndRecordSignature = 0x06064B50, kZipLongEndPlaceSignature = 0x07064B50;
constexpr size_t kLocalHeaderSize = 30, kCentralHeaderSize = 46, kEndRecordSize = 22,
                 kLongEndRecordSize = 56, kLongEndPlaceSize = 20, kLongestComment = 0xFFFF;
constexpr size_t kMostEntries = 0xFFFF, kLongestName = 0xFFFF;
// The writer doesn't write the 64-bit extension, so its offsets and sizes have to fit in 32 bits.
constexpr uint64_t kLargestArchive = 0xFFFFFFFF;

constexpr uint32_t kIsLong = 0xFFFFFFFF;                  // the 64-bit extension has the number
constexpr uint16_t kLongNumbers = 1, kUtf8Name = 0x7075;  // what can stand behind a name
constexpr uint8_t kDosHost = 0, kOs2Host = 6;             // systems with names in a DOS code page

constexpr uint16_t kStored = 0, kDeflated = 8;
constexpr uint16_t kSizesFollow = 0x0008;  // the entry's data, in a descriptor
constexpr uint64_t kBestRatio = 1032;      // deflate can't do better
constexpr size_t kPieceSize = 1 << 16;
constexpr uint64_t kMostGrowth = 32, kAlwaysTaken = 256 << 20;  // bytes

uint32_t Checksum(std::string_view bytes) {
  return uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return uint8_t(c) < 0x80; });
}

// What the headers before the data and in the directory share.
void PutEntryFields(iplug::ByteChunk& header, uint16_t flags, uint32_t crc, uint32_t size,
                    size_t nameLength) {
  header.Put(uint16_t(10));  // the version that can unpack it
  header.Put(flags);
  header.Put(kStored);
  header.Put(uint32_t(0));  // no time
  header.Put(crc);
  header.Put(size);
  header.Put(size);
  header.Put(uint16_t(nameLength));
  header.Put(uint16_t(0));  // nothing extra
}

// Takes what stands behind the name in a header.
void ReadExtra(std::span<const uint8_t> bytes, ZipEntry& entry) {
  iplug::ByteReader extra(bytes);
  while (extra.Left() > 0) {
    const int id = extra.Get<uint16_t>(), length = extra.Get<uint16_t>();
    iplug::ByteReader field(extra.Bytes(length));
    if (id == kLongNumbers) {
      entry.isLong = true;
      // The extension holds just the numbers that didn't fit, in this order. Reading one for a
      // number that did fit would shift those after it.
      for (uint64_t* number : {&entry.size, &entry.compressedSize, &entry.headerOffset}) {
        if (*number == kIsLong) *number = field.Get<uint64_t>(kIsLong);
      }
    } else if (id == kUtf8Name) {
      field.Skip(1);  // version
      // The checksum is that of the name in the header, so entry.name must still hold the raw
      // bytes here. A difference means that the name was changed without this field, and the
      // header's name stays.
      const bool isRenamed = field.Get<uint32_t>() != Checksum(entry.name);
      if (isRenamed) continue;
      const auto name = field.Bytes(field.Left());
      entry.name.assign(name.begin(), name.end());
    }
  }
}

}  // namespace

// Growth alone isn't enough: 1 MiB may unpack to 256 MiB. Above that the factor decides: 10 MiB
// may become 320 MiB, but not a byte more.
bool GrowsTooMuch(uint64_t packed, uint64_t size) {
  return size > kAlwaysTaken && size > kMostGrowth * packed;
}

bool ZipArchiveWriter::AddEntry(const std::string& name, std::string_view bytes) {
  const uint64_t start = mSize, after = mSize + kLocalHeaderSize + name.size() + bytes.size();
  // Counts what the finished archive would take, directory and end record included: a first entry
  // with 5 bytes of name and 100 of data needs 135 + 51 + 22 = 208 bytes. Once set, mFull stays,
  // so after a refused entry later calls and Finish fail too. The casts to 32 bits below rely on
  // this test.
  mFull = mFull || mEntries == kMostEntries || name.size() > kLongestName ||
          after + uint64_t(mDirectory.Size()) + kCentralHeaderSize + name.size() + kEndRecordSize >
              kLargestArchive;
  if (mFull) return false;
  const uint16_t flags = IsAscii(name) ? mFlags : mFlags | kZipUtf8Names;
  const uint32_t crc = Checksum(bytes);

  iplug::ByteChunk header;
  header.Put(kZipLocalHeaderSignature);
  PutEntryFields(header, flags, crc, uint32_t(bytes.size()), name.size());
  mFile.Write(header.Data(), size_t(header.Size()));
  mFile.Write(name);
  mFile.Write(bytes);

  mDirectory.Put(kZipCentralHeaderSignature);
  mDirectory.Put(uint16_t(20));  // made by version 2.0
  PutEntryFields(mDirectory, flags, crc, uint32_t(bytes.size()), name.size());
  mDirectory.Put(std::array<uint16_t, 3>{});  // no comment, first disk, no kind
  mDirectory.Put(uint32_t(0));                // no attributes
  mDirectory.Put(uint32_t(start));
  mDirectory.Append(name.data(), name.size());
  mSize = after;
  ++mEntries;
  return mFile.IsGood();
}

// The directory begins where the last entry ends, at mSize, and the end record tells its size and
// place. A full archive returns before anything more is written or committed.
bool ZipArchiveWriter::Finish() {
  if (mFull) return false;
  iplug::ByteChunk end;
  end.Put(kZipEndRecordSignature);
  end.Put(uint32_t(0));  // one disk
  end.Put(uint16_t(mEntries));
  end.Put(uint16_t(mEntries));
  end.Put(uint32_t(mDirectory.Size()));
  end.Put(uint32_t(mSize));
  end.Put(uint16_t(0));  // no comment
  mFile.Write(mDirectory.Data(), size_t(mDirectory.Size()));
  mFile.Write(end.Data(), size_t(end.Size()));
  return mFile.Commit();
}

ZipArchiveReader::ZipArchiveReader(const std::string& path) {
  std::error_code error;
  mFileSize = std::filesystem::file_size(path, error);  // fails for anything but a file
  if (error) return;
  mFile.open(path, std::ios::binary);
  if (ReadDirectory()) return;
  // ReadDirectory may have added entries before it failed, and the walk would list them twice.
  mEntries.clear();
  WalkEntries();
}

bool ZipArchiveReader::ReadAt(uint64_t offset, void* bytes, size_t count) {
  // Subtracting instead of adding keeps a huge offset or count from wrapping round.
  if (offset > mFileSize || count > mFileSize - offset) return false;
  // An earlier read that failed leaves its error bits set, and with them the next read would fail
  // too.
  mFile.clear();
  mFile.seekg(std::streamoff(offset));
  return bool(mFile.read(static_cast<char*>(bytes), std::streamsize(count)));
}

bool ZipArchiveReader::ReadDirectory() {
  // The end record may have a comment of up to 65535 bytes behind it, so the search covers the
  // last 22 + 65535 bytes, or the whole of a smaller file.
  std::vector<uint8_t> bytes(std::min<uint64_t>(mFileSize, kEndRecordSize + kLongestComment));
  if (bytes.size() < kEndRecordSize ||
      !ReadAt(mFileSize - bytes.size(), bytes.data(), bytes.size())) {
    return false;
  }
  int64_t end = int64_t(bytes.size() - kEndRecordSize);
  while (end >= 0 && !iplug::ByteReader(bytes, end).PassIf(kZipEndRecordSignature)) --end;
  if (end < 0) return false;
  iplug::ByteReader record(bytes, end + 10);
  uint64_t entries = record.Get<uint16_t>();
  uint64_t size = record.Get<uint32_t>(), offset = record.Get<uint32_t>();
  // Turns the position in the tail into one in the file: with 100000 bytes the tail begins at
  // 34443, so a record at 65535 in it stands at 99978.
  ReadLongEndRecord(mFileSize - bytes.size() + uint64_t(end), entries, size, offset);
  // Checked before the resize, so a wrong size can't ask for more memory than the file is long.
  if (size > mFileSize) return false;
  bytes.resize(size);
  if (!ReadAt(offset, bytes.data(), size)) return false;

  iplug::ByteReader directory(bytes);
  uint64_t total = 0;
  for (uint64_t i = 0; i < entries; ++i) {
    if (!directory.PassIf(kZipCentralHeaderSignature)) return false;
    ZipEntry entry;
    directory.Skip(1);  // version
    const int host = directory.Get<uint8_t>();
    directory.Skip(2);  // the version that can unpack it
    entry.flags = directory.Get<uint16_t>();
    entry.method = directory.Get<uint16_t>();
    directory.Skip(4);  // time
    entry.crc = directory.Get<uint32_t>();
    entry.compressedSize = directory.Get<uint32_t>();
    entry.size = directory.Get<uint32_t>();
    const int name = directory.Get<uint16_t>(), extra = directory.Get<uint16_t>(),
              comment = directory.Get<uint16_t>();
    directory.Skip(8);  // disk and attributes
    entry.headerOffset = directory.Get<uint32_t>();
    const auto text = directory.Bytes(name);
    entry.name.assign(text.begin(), text.end());
    // Has to come before the decoding, because ReadExtra compares a checksum of the name's raw
    // bytes.
    ReadExtra(directory.Bytes(extra), entry);
    const bool isDos = host == kDosHost || host == kOs2Host;
    entry.name = isDos ? iplug::DecodeDosBytes(entry.name) : iplug::DecodeBytes(entry.name);
    directory.Skip(comment);
    // Entries that share their data could fill a disk out of a small file.
    if (!directory.Ok() || entry.compressedSize > mFileSize - total) return false;
    total += entry.compressedSize;
    mEntries.push_back(std::move(entry));
  }
  return true;
}

// Archives with the 64-bit extension have a second, longer record, and before the end record stands
// where. All stays as it is without one.
void ZipArchiveReader::ReadLongEndRecord(uint64_t endRecord, uint64_t& entries, uint64_t& size,
                                         uint64_t& offset) {
  std::array<uint8_t, kLongEndPlaceSize> place;
  std::array<uint8_t, kLongEndRecordSize> bytes;
  if (endRecord < place.size() || !ReadAt(endRecord - place.size(), place.data(), place.size()) ||
      !iplug::ByteReader(place).PassIf(kZipLongEndPlaceSignature) ||
      !ReadAt(iplug::ByteReader(place, 8).Get<uint64_t>(), bytes.data(), bytes.size()) ||
      !iplug::ByteReader(bytes).PassIf(kZipLongEndRecordSignature)) {
    return;
  }
  iplug::ByteReader record(bytes, 32);
  entries = record.Get<uint64_t>();
  size = record.Get<uint64_t>();
  offset = record.Get<uint64_t>();
}

// Returns where the data begins, 0 when no entry stands there.
uint64_t ZipArchiveReader::ReadLocalHeader(uint64_t offset, ZipEntry& entry) {
  // May have changed `entry` even when it returns 0. An entry that is found can't give 0, since
  // its data begins at least 30 bytes into the file.
  std::array<uint8_t, kLocalHeaderSize> bytes;
  if (!ReadAt(offset, bytes.data(), bytes.size())) return 0;
  iplug::ByteReader header(bytes);
  if (!header.PassIf(kZipLocalHeaderSignature)) return 0;
  header.Skip(2);  // version
  entry.headerOffset = offset;
  entry.flags = header.Get<uint16_t>();
  entry.method = header.Get<uint16_t>();
  header.Skip(4);  // time
  entry.crc = header.Get<uint32_t>();
  entry.compressedSize = header.Get<uint32_t>();
  entry.size = header.Get<uint32_t>();
  entry.name.resize(header.Get<uint16_t>());
  std::vector<uint8_t> extra(header.Get<uint16_t>());
  offset += kLocalHeaderSize;
  if (!ReadAt(offset, entry.name.data(), entry.name.size())) return 0;
  offset += entry.name.size();
  if (!ReadAt(offset, extra.data(), extra.size())) return 0;
  entry.isLong = false;
  ReadExtra(extra, entry);
  entry.name = iplug::DecodeDosBytes(entry.name);  // the directory alone tells the system
  return offset + extra.size();
}

// Stops at the first place that doesn't fit and keeps the entries found until then, so a damaged
// archive still gives its front part.
void ZipArchiveReader::WalkEntries() {
  ZipEntry entry;
  uint64_t offset = 0, total = 0;
  while (const uint64_t data = ReadLocalHeader(offset, entry)) {
    const bool sizesFollow = entry.flags & kSizesFollow;
    // Both numbers are at most mFileSize, so the sum can't wrap, and an end behind the file is
    // caught below. MeasureStream replaces it for streams without a size.
    offset = data + std::min(entry.compressedSize, mFileSize);  // too much is too much
    if (sizesFollow && entry.method == kDeflated && !MeasureStream(data, total, entry, offset)) {
      // A stream that grew too much ends the walk but is still listed, with the size it had
      // reached, so that the list shows the growth.
      if (GrowsTooMuch(mFileSize, total + entry.size)) mEntries.push_back(entry);
      return;
    }
    if (sizesFollow && !ReadDescriptor(offset, entry)) return;
    if (offset > mFileSize) return;
    mEntries.push_back(entry);
    // Presets don't count towards the growth. IsPreset needs the entry's final size, so it comes
    // after the measuring.
    if (!IsPreset(entry)) total += entry.size;
  }
}

// Finds the end of an entry that doesn't tell its size before. False: there is none, or the archive
// grows too much.
bool ZipArchiveReader::MeasureStream(uint64_t data, uint64_t sizeBefore, ZipEntry& entry,
                                     uint64_t& end) {
  uint64_t size = 0;
  end = data;
  const bool whole = Inflate(end, [&](const char*, size_t count) {
    size += count;
    return !GrowsTooMuch(mFileSize, sizeBefore + size);
  });
  entry.size = size;
  entry.compressedSize = end - data;
  return whole;
}

bool ZipArchiveReader::ReadDescriptor(uint64_t& offset, ZipEntry& entry) {
  std::array<uint32_t, 3> descriptor;  // checksum and two sizes, which can be longer
  if (!ReadAt(offset, descriptor.data(), sizeof descriptor)) return false;
  offset += sizeof descriptor;
  entry.crc = descriptor[0];
  if (entry.crc == kZipDataDescriptorSignature) {  // which some leave out
    entry.crc = descriptor[1];
    offset += 4;
  }
  // With the extension both sizes take 8 bytes instead of 4, which makes 8 more.
  if (entry.isLong) offset += 8;
  return true;
}

// Calls `take`(bytes, count) until the stream ends or it returns false. `offset` moves to the first
// byte after the stream.
template <typename Take>
bool ZipArchiveReader::Inflate(uint64_t& offset, Take&& take) {
  z_stream stream{};
  // Negative window bits mean raw deflate data, without zlib's header and checksum, as ZIP holds
  // it.
  if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return false;
  std::vector<Bytef> in(kPieceSize), out(kPieceSize);
  int result = Z_OK;
  while (result == Z_OK) {
    if (stream.avail_in == 0) {
      const size_t count = size_t(std::min<uint64_t>(kPieceSize, mFileSize - offset));
      if (count == 0 || !ReadAt(offset, in.data(), count)) break;
      offset += count;
      stream.next_in = in.data();
      stream.avail_in = uInt(count);
    }
    stream.next_out = out.data();
    stream.avail_out = uInt(out.size());
    result = inflate(&stream, Z_NO_FLUSH);
    const size_t produced = out.size() - stream.avail_out;
    // A refusal counts as an error even on the last piece, so Inflate returns false whenever
    // `take` did.
    if (stream.total_out > kMostInflated ||
        !take(reinterpret_cast<const char*>(out.data()), produced)) {
      result = Z_DATA_ERROR;
    }
  }
  // Input is read in pieces and can go past the stream's end. For a stream of 1000 bytes at offset
  // 200, a piece of 65536 moves the offset to 65736, and the 64536 unused bytes bring it back to
  // 1200.
  offset -= stream.avail_in;
  inflateEnd(&stream);
  return result == Z_STREAM_END;
}

// Sizes, method and checksum come from `entry`; the local header serves only to find the data. On
// false, `bytes` may hold a part of the entry.
bool ZipArchiveReader::Read(const ZipEntry& entry, std::string& bytes, uint64_t mostBytes) {
  bytes.clear();
  if (entry.size > std::min(mostBytes, kMostInflated)) return false;
  ZipEntry local;
  uint64_t offset = ReadLocalHeader(entry.headerOffset, local);
  if (offset == 0 || offset > mFileSize || entry.compressedSize > mFileSize - offset) return false;
  if (entry.method == kStored) {
    if (entry.size != entry.compressedSize) return false;
    bytes.resize(entry.size);
    if (!ReadAt(offset, bytes.data(), entry.size)) return false;
  } else if (entry.method == kDeflated) {
    // Turns down a size that deflate can't reach before memory is reserved for it: 100 packed
    // bytes allow at most 103264.
    if (entry.size > kBestRatio * entry.compressedSize + 64) return false;
    bytes.reserve(entry.size);
    const bool whole = Inflate(offset, [&](const char* piece, size_t count) {
      bytes.append(piece, count);
      return bytes.size() <= entry.size;
    });
    if (!whole) return false;
  } else {
    return false;
  }
  return bytes.size() == entry.size && Checksum(bytes) == entry.crc;
}

bool ZipArchiveReader::IsPreset(const ZipEntry& entry) {
  if (entry.size > iplug::kLargestPresetFile) return false;
  std::string start;
  ZipEntry local;
  uint64_t offset = ReadLocalHeader(entry.headerOffset, local);
  if (offset == 0) return false;
  if (entry.method == kStored) {
    start.resize(iplug::kPresetHeaderSize);
    if (!ReadAt(offset, start.data(), start.size())) return false;
  } else if (entry.method == kDeflated) {
    // Unpacking stops once there are enough bytes for the header. Inflate returns false for that
    // too, so its result says nothing here and isn't used.
    Inflate(offset, [&](const char* piece, size_t count) {
      start.append(piece, count);
      return start.size() < iplug::kPresetHeaderSize;
    });
  }
  return iplug::BeginsPreset(start, entry.size);
}

// Looks at the first four bytes alone, so an empty archive, which begins with its end record,
// gives false.
bool IsZipArchive(const std::string& path) {
  if (!iplug::IsFile(path)) return false;
  uint32_t signature = 0;
  std::ifstream file(path, std::ios::binary);
  return file.read(reinterpret_cast<char*>(&signature), sizeof signature) &&
         signature == kZipLocalHeaderSignature;
}

}  // namespace zarvine
