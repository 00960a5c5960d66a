#include "persistence/presets/FxpFile.h"

#include <gtest/gtest.h>

#include "support/UserFolder.h"

namespace zarvine {
namespace {

using namespace std::string_literals;

iplug::ByteChunk ChunkOf(const std::string& bytes) {
  iplug::ByteChunk chunk;
  chunk.Append(bytes.data(), bytes.size());
  return chunk;
}

class FxpFile : public testing::Test {
 protected:
  // What the reader makes of the bytes; "refused" for nothing.
  std::string Read(const std::string& bytes) {
    WriteFile(folder / "file", bytes);
    iplug::ByteChunk state;
    if (!ReadFxpFile(folder / "file", state)) return "refused";
    return {reinterpret_cast<const char*>(state.Data()), size_t(state.Size())};
  }
  const ScratchFolder folder;
};

TEST_F(FxpFile, HasAHeaderThatOthersKnow) {
  const std::string state(300, 's');
  ASSERT_TRUE(WriteFxpFile(folder / "Bass.fxp", ChunkOf(state)));
  const std::string file = ReadFile(folder / "Bass.fxp");
  EXPECT_EQ(file,
            "CcnK\0\0\x01\x60"s
            "FPCh\0\0\0\x01Zarv\0\0\0\x01\0\0\0\0Bass"s +
                std::string(24, '\0') + "\0\0\x01\x2C"s + state);
  EXPECT_EQ(Read(file), state);
  EXPECT_EQ(StateOfFxp(file), state);

  ASSERT_TRUE(WriteFxpFile(folder / (std::string(40, 'n') + ".fxp"), ChunkOf("x")));
  EXPECT_EQ(ReadFxpName(folder / (std::string(40, 'n') + ".fxp")), std::string(27, 'n'));
}

TEST_F(FxpFile, TheReaderRefusesWhatIsNotWhole) {
  ASSERT_TRUE(WriteFxpFile(folder / "a.fxp", ChunkOf("ab")));
  const std::string file = ReadFile(folder / "a.fxp");
  EXPECT_EQ(Read(file + "more"), "ab");
  EXPECT_EQ(Read(file.substr(0, 61)), "refused");
  EXPECT_EQ(Read(file.substr(0, 59)), "refused");
  EXPECT_EQ(Read("X" + file.substr(1)), "refused");
  for (const std::string& size : {"\0\0\0\0"s, "\x00\xA0\x00\x01"s, "\xFF\xFF\xFF\xFF"s}) {
    EXPECT_EQ(Read(file.substr(0, 56) + size + std::string(10'485'761, 's')), "refused");
  }
  iplug::ByteChunk state;
  EXPECT_FALSE(ReadFxpFile(folder.Path(), state));
}

TEST_F(FxpFile, TheWriterRefusesWhatTheReaderWould) {
  iplug::ByteChunk state;
  state.Resize(kLargestFxpState + 1);
  WriteFile(folder / "a.fxp", "old");
  EXPECT_FALSE(WriteFxpFile(folder / "a.fxp", state));
  EXPECT_EQ(ReadFile(folder / "a.fxp"), "old");
  state.Resize(kLargestFxpState);
  EXPECT_TRUE(WriteFxpFile(folder / "a.fxp", state));
  EXPECT_TRUE(ReadFxpFile(folder / "a.fxp", state));
}

TEST(PresetName, IsAFileNameWhateverWasTyped) {
  const std::pair<std::string, std::string> names[] = {{"My Bass #2!", "My Bass 2"},
                                                       {"../x", "x"},
                                                       {"***", "Preset"},
                                                       {"", "Preset"},
                                                       {"a-b_c ", "a-b_c "},
                                                       {std::string(35, 'a'), std::string(30, 'a')},
                                                       {std::string(30, '.') + "a", "Preset"}};
  for (const auto& [typed, name] : names) EXPECT_EQ(SanitizePresetName(typed), name);
}

}  // namespace
}  // namespace zarvine
