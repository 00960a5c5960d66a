/*
 * Checks the reader and writer of zip archives against each other and against zip, unzip and
 * Python, which are run through a shell and have to be installed. The fixture keeps a.zip in a
 * scratch folder: Write fills it, Read returns what can be read from it, and Run lets the other
 * programs work beside it. Damage is made by changing bytes at known places of the format.
 */
#include "persistence/presets/ZipArchive.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "support/UserFolder.h"

namespace zarvine {
namespace {

using Contents = std::map<std::string, std::string>;

class ZipArchive : public testing::Test {
 protected:
  void Write(const Contents& contents) {
    ZipArchiveWriter zip(archive, kZipUtf8Names);
    for (const auto& [name, bytes] : contents) ASSERT_TRUE(zip.AddEntry(name, bytes));
    ASSERT_TRUE(zip.Finish());
  }
  // What can be read of it.
  Contents Read() {
    ZipArchiveReader zip(archive);
    Contents contents;
    for (const ZipEntry& entry : zip.Entries()) {
      std::string bytes;
      // An entry that fails is left out without a word, so the tests see it as a missing name.
      if (zip.Read(entry, bytes)) contents[entry.name] = bytes;
    }
    return contents;
  }
  bool Run(const std::string& command) {
    // The brackets keep pipes and sequences together behind cd. A pipe gives the result of its
    // last command, so before | cat a failing zip shows only in the contents read afterwards.
    return std::system(("cd " + folder.Path() + " && (" + command + ") >/dev/null").c_str()) == 0;
  }
  static std::string Noise(size_t size) {
    // The fixed seed gives the same bytes at each call, and seven values leave room for
    // compression.
    std::mt19937 random(1);
    std::string bytes(size, '\0');
    for (char& byte : bytes) byte = char(random() % 7);
    return bytes;
  }

  const ScratchFolder folder;
  const std::string archive = folder / "a.zip";
  const Contents some = {{"Bass.fxp", "preset"},
                         {"samples/Bass/kick.wav", Noise(100'000)},
                         {"samples/Bass/\xC3\xA4.wav", ""}};
};

TEST_F(ZipArchive, OthersReadWhatWeWrite) {
  Write(some);
  EXPECT_TRUE(Read() == some);
  EXPECT_TRUE(IsZipArchive(archive));
  EXPECT_TRUE(Run("unzip -t a.zip"));
  EXPECT_TRUE(Run("unzip a.zip"));
  for (const auto& [name, bytes] : some) EXPECT_EQ(ReadFile(folder / name), bytes) << name;

  Write({});
  // An archive without entries is just its end record: 4 bytes of signature and 18 zeros.
  EXPECT_EQ(ReadFile(archive), std::string("PK\5\6", 4) + std::string(18, '\0'));
  EXPECT_EQ(Read(), Contents());
}

TEST_F(ZipArchive, WeReadWhatOthersWrite) {
  for (const auto& [name, bytes] : some) WriteFile(folder / name, bytes);
  // The line breaks are needed, as Python takes no for after a semicolon. The comment that is
  // added makes the end record longer, so it can't be expected at a fixed distance from the end.
  const std::string python = "python3 -c \"import sys,zipfile\nz=zipfile.ZipFile(";
  const std::string add =
      ")\nfor n in ['Bass.fxp','samples/Bass/kick.wav','samples/Bass/\xC3\xA4.wav']: "
      "z.write(n)\nz.comment=b'hello'\nz.close()\"";
  const std::string commands[] = {
      "zip -qrD a.zip Bass.fxp samples",
      "zip -qrD0 a.zip Bass.fxp samples",
      "zip -qrD - Bass.fxp samples | cat > a.zip",  // sizes behind the data
      "zip -fz -qrD a.zip Bass.fxp samples",        // with numbers of 64 bits
      "zip -fz -qrD - Bass.fxp samples | cat > a.zip",
      python + "'a.zip','w',zipfile.ZIP_STORED" + add,
      python + "'a.zip','w',zipfile.ZIP_DEFLATED" + add,
      python + "sys.stdout.buffer,'w',zipfile.ZIP_DEFLATED" + add + " | cat > a.zip",
      python + "sys.stdout.buffer,'w',zipfile.ZIP_STORED" + add + " | cat > a.zip",
  };
  for (const std::string& command : commands) {
    // zip would add to an archive that is there, and an old one could pass for the new.
    std::filesystem::remove(archive);
    ASSERT_TRUE(Run(command));
    EXPECT_TRUE(Read() == some) << command;
  }
  // Without its directory, as after an interrupted download.
  for (const char* kind : {"", "-fz "}) {
    ASSERT_TRUE(
        Run("rm a.zip; zip " + std::string(kind) + "-qrD - Bass.fxp samples | cat > a.zip"));
    const std::string whole = ReadFile(archive);
    // Cut where the central directory begins: the entries remain with their own headers only, and
    // from a pipe those have the sizes behind the data.
    WriteFile(archive, whole.substr(0, whole.find("PK\1\2")));
    EXPECT_TRUE(Read() == some) << kind;
  }
}

// Each system wrote names in the bytes that it used itself.
TEST_F(ZipArchive, NamesKeepTheirUmlauts) {
  WriteFile(folder / "make.py", R"(
import struct, zipfile, zlib
name = 'Größe Ä.fxp'
lost = name.encode('ascii', 'replace')
name8 = name.encode()
extra = struct.pack('<HHBI', 0x7075, 5 + len(name8), 1, zlib.crc32(lost)) + name8
cases = [(0, name.encode('cp437'), b''), (0, name.encode('cp850'), b''),
         (11, name.encode('cp1252'), b''), (3, name.encode('latin1'), b''),
         (0, name8, b''), (0, lost, extra)]
class Info(zipfile.ZipInfo):
  def _encodeFilenameFlags(self):
    return self.bytes, 0
for i, (system, name, extra) in enumerate(cases):
  info = Info('x')
  info.create_system, info.bytes, info.extra = system, name, extra
  zipfile.ZipFile('%d.zip' % i, 'w').writestr(info, 'preset')
)");
  ASSERT_TRUE(Run("python3 make.py"));
  for (int i = 0; i < 6; ++i) {
    const ZipArchiveReader zip(folder / std::to_string(i) + ".zip");
    ASSERT_EQ(zip.Entries().size(), 1u) << i;
    EXPECT_EQ(zip.Entries()[0].name, "Größe Ä.fxp") << i;
  }
}

TEST_F(ZipArchive, WhatIsDamagedIsLeftOut) {
  Write(some);
  std::string bytes = ReadFile(archive);
  // The contents no longer fit their checksum, so this entry is dropped and the others stay.
  bytes[bytes.find("preset")] = 'P';
  WriteFile(archive, bytes);
  Contents rest = some;
  rest.erase("Bass.fxp");
  EXPECT_TRUE(Read() == rest);

  WriteFile(archive, "no archive");
  EXPECT_EQ(Read(), Contents());
  EXPECT_TRUE(ZipArchiveReader(folder.Path()).Entries().empty());
  EXPECT_TRUE(ZipArchiveReader(folder / "missing").Entries().empty());
}

TEST_F(ZipArchive, SizesAreCheckedBeforeMemoryIsTaken) {
  WriteFile(folder / "a", std::string(1000, 'a'));
  ASSERT_TRUE(Run("zip a.zip a"));
  const std::string whole = ReadFile(archive);
  const size_t entry = whole.find("PK\1\2");
  // The unpacked size stands 24 bytes into the record. The true one is 1000; the largest number,
  // 999 and 1001 must each be refused. The length 4 is given because the literals hold zeros.
  for (const char* size : {"\xFF\xFF\xFF\xFF", "\xE7\x03\0\0", "\xE9\x03\0\0"}) {
    std::string bytes = whole;
    bytes.replace(entry + 24, 4, size, 4);
    WriteFile(archive, bytes);
    EXPECT_EQ(Read(), Contents());
  }
  // Many entries for the same data would fill a disk out of a small file.
  Write({{"a", Noise(1000)}});
  std::string bytes = ReadFile(archive);
  // 46 fixed bytes and a name of one letter. The copy points to the same data, and the end record
  // is changed to 2 entries and 94 bytes to match; still only one entry may be listed.
  const std::string record = bytes.substr(bytes.find("PK\1\2"), 47);
  bytes.insert(bytes.find("PK\5\6"), record);
  const size_t end = bytes.find("PK\5\6");
  bytes[end + 8] = bytes[end + 10] = 2;
  bytes[end + 12] = char(2 * record.size());
  WriteFile(archive, bytes);
  EXPECT_EQ(ZipArchiveReader(archive).Entries().size(), 1u);
}

TEST_F(ZipArchive, KnowsItsLimits) {
  WriteFile(archive, "old");
  ZipArchiveWriter zip(archive, 0);
  // The end record counts entries in 16 bits, so 65535 is the most. After one is refused Finish
  // fails too, and the file that was there stays.
  for (int i = 0; i < 65535; ++i) ASSERT_TRUE(zip.AddEntry("a", ""));
  EXPECT_FALSE(zip.AddEntry("a", ""));
  EXPECT_TRUE(zip.IsFull());
  EXPECT_FALSE(zip.Finish());
  EXPECT_EQ(ReadFile(archive), "old");
}

}  // namespace
}  // namespace zarvine
