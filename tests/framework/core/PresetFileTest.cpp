/*
 * Writes preset files into a scratch folder and reads them back, to pin down the byte layout of
 * the header and the limits on which writer and reader agree. The fixture's Read puts raw bytes
 * into a file for ReadPresetFile, so a test can damage a good file at a chosen place. Names are
 * checked apart from that, without a folder.
 */
#include "framework/core/PresetFile.h"

#include <gtest/gtest.h>

#include "support/UserFolder.h"

namespace iplug {
namespace {

using namespace std::string_literals;

ByteChunk ChunkOf(const std::string& bytes) {
  ByteChunk chunk;
  chunk.Append(bytes.data(), bytes.size());
  return chunk;
}

class PresetFile : public testing::Test {
 protected:
  // What the reader makes of the bytes; "refused" for nothing.
  std::string Read(const std::string& bytes) {
    WriteFile(folder / "file", bytes);
    ByteChunk state;
    if (!ReadPresetFile(folder / "file", state)) return "refused";
    return {reinterpret_cast<const char*>(state.Data()), size_t(state.Size())};
  }
  const ScratchFolder folder;
};

TEST_F(PresetFile, HasAHeaderThatOthersKnow) {
  const std::string state(300, 's');
  ASSERT_TRUE(WriteFxpFile(folder / "Bass.fxp", "Bass", ChunkOf(state)));
  const std::string file = ReadFile(folder / "Bass.fxp");
  // The size after CcnK leaves out the first 8 bytes: a header of 60 and a state of 300 give 352,
  // or 0x160. Bass is padded to 28 bytes, and 0x12C is the 300 again. The literal is split because
  // an F right after \x60 would be read as a hex digit.
  EXPECT_EQ(file,
            "CcnK\0\0\x01\x60"s
            "FPCh\0\0\0\x01Zarv\0\0\0\x01\0\0\0\0Bass"s +
                std::string(24, '\0') + "\0\0\x01\x2C"s + state);
  EXPECT_EQ(Read(file), state);
  EXPECT_EQ(StateOfPreset(file), state);

  // Of 40 characters 27 are read back, one less than the field of 28 bytes.
  ASSERT_TRUE(WriteFxpFile(folder / "long.fxp", std::string(40, 'n'), ChunkOf("x")));
  EXPECT_EQ(ReadProgramName(folder / "long.fxp"), std::string(27, 'n'));
}

TEST_F(PresetFile, TheReaderRefusesWhatIsNotWhole) {
  ASSERT_TRUE(WriteFxpFile(folder / "a.fxp", "a", ChunkOf("ab")));
  const std::string file = ReadFile(folder / "a.fxp");
  EXPECT_EQ(Read(file + "more"), "ab");
  // The whole file has 62 bytes: at 61 the state is one byte short, at 59 the header is.
  EXPECT_EQ(Read(file.substr(0, 61)), "refused");
  EXPECT_EQ(Read(file.substr(0, 59)), "refused");
  EXPECT_EQ(Read("X" + file.substr(1)), "refused");
  // Bytes 56 to 59 hold the size of the state. The second size is 10,485,761 and just as many
  // bytes follow, so it is refused for being too large, not for a state cut short.
  for (const std::string& size : {"\0\0\0\0"s, "\x00\xA0\x00\x01"s, "\xFF\xFF\xFF\xFF"s}) {
    EXPECT_EQ(Read(file.substr(0, 56) + size + std::string(10'485'761, 's')), "refused");
  }
  ByteChunk state;
  EXPECT_FALSE(ReadPresetFile(folder.Path(), state));
}

TEST_F(PresetFile, TheWriterRefusesWhatTheReaderWould) {
  ByteChunk state;
  state.Resize(kLargestPresetState + 1);
  WriteFile(folder / "a.fxp", "old");
  EXPECT_FALSE(WriteFxpFile(folder / "a.fxp", "a", state));
  EXPECT_EQ(ReadFile(folder / "a.fxp"), "old");
  state.Resize(kLargestPresetState);
  EXPECT_TRUE(WriteFxpFile(folder / "a.fxp", "a", state));
  EXPECT_TRUE(ReadPresetFile(folder / "a.fxp", state));
}

TEST(PresetName, IsAFileNameWhateverWasTyped) {
  // Characters are counted, not bytes, and the cut to 30 comes before unfit ones are dropped:
  // after 30 dots the a is already cut off, nothing is left, and the name becomes Preset.
  const std::pair<std::string, std::string> names[] = {{"My Bass #2!", "My Bass 2"},
                                                       {"../x", "x"},
                                                       {"***", "Preset"},
                                                       {"", "Preset"},
                                                       {"a-b_c ", "a-b_c "},
                                                       {std::string(35, 'a'), std::string(30, 'a')},
                                                       {std::string(30, '.') + "a", "Preset"},
                                                       {"Süße Bässe", "Süße Bässe"},
                                                       {"Бас/低音\u202E\xFF", "Бас低音"}};
  for (const auto& [typed, name] : names) EXPECT_EQ(SanitizePresetName(typed), name);
  std::string long32, cut30;
  for (int i = 0; i < 32; ++i) long32 += "ü";
  for (int i = 0; i < 30; ++i) cut30 += "ü";
  EXPECT_EQ(SanitizePresetName(long32), cut30);
}

}  // namespace
}  // namespace iplug
