#include "persistence/WavFileMono.h"

#include <gtest/gtest.h>

#include <cstring>
#include <limits>

#include "persistence/ClickSamples.h"
#include "support/ScratchFolder.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

template <typename T>
std::string Bytes(T value) {
  std::string bytes(sizeof value, '\0');
  std::memcpy(bytes.data(), &value, sizeof value);
  return bytes;
}

std::string Chunk(const std::string& name, const std::string& content, uint32_t size) {
  return name + Bytes(size) + content + (content.size() % 2 ? "\0" : "");
}
std::string Chunk(const std::string& name, const std::string& content) {
  return Chunk(name, content, uint32_t(content.size()));
}

std::string Format(int coding, int channels, int bits) {
  return Chunk("fmt ", Bytes(uint16_t(coding)) + Bytes(uint16_t(channels)) + Bytes(44100) +
                           Bytes(0) + Bytes(uint16_t(0)) + Bytes(uint16_t(bits)));
}

class WavFileMono : public testing::Test {
 protected:
  const ScratchFolder folder;
  std::vector<float> samples;

  bool Read(const std::string& chunks) {
    WriteFile(folder / "a.wav", "RIFF" + Bytes(0) + "WAVE" + chunks);
    return ReadWavFileMono(folder / "a.wav", samples);
  }
};

TEST_F(WavFileMono, ReadsEachCodingAndMixesTheChannels) {
  const auto pcm = [](int value) { return Bytes(int16_t(value)); };
  const std::string odd = Chunk("LIST", "abc") + std::string(1, '\0');
  EXPECT_TRUE(Read(odd + Format(1, 2, 16) +
                   Chunk("data", pcm(32767) + pcm(0) + pcm(-32768) + pcm(-32768) + pcm(1))));
  EXPECT_EQ(samples, (std::vector{32767 / 65536.0f, -1.0f}));  // half a frame is left over

  EXPECT_TRUE(Read(Format(1, 1, 24) + Chunk("data", std::string("\0\0\x80\xff\xff\x7f", 6))));
  EXPECT_EQ(samples, (std::vector{-1.0f, 8388607 / 8388608.0f}));
  EXPECT_TRUE(Read(Format(1, 1, 32) + Chunk("data", Bytes(1 << 30))));
  EXPECT_EQ(samples, std::vector{0.5f});

  const float nan = std::numeric_limits<float>::quiet_NaN();
  EXPECT_TRUE(Read(Format(3, 1, 32) + Chunk("data", Bytes(0.25f) + Bytes(nan))));
  EXPECT_EQ(samples, (std::vector{0.25f, 0.0f}));
  EXPECT_TRUE(Read(Format(3, 1, 64) + Chunk("data", Bytes(0.25))));
  EXPECT_EQ(samples, std::vector{0.0f});
}

TEST_F(WavFileMono, ShortFilesEndInSilenceWithinReason) {
  EXPECT_TRUE(Read(Format(1, 1, 16) + Chunk("data", Bytes(int16_t(16384)), 8)));
  EXPECT_EQ(samples, (std::vector{0.5f, 0.0f, 0.0f, 0.0f}));
  EXPECT_TRUE(Read(Format(1, 1, 16) + Chunk("data", Bytes(int16_t(16384)), 0xFFFFFFF0)));
  EXPECT_EQ(samples.size(), 1u + (8 << 20));

  for (const std::string& broken :
       {std::string(), std::string("fmt "), Chunk("data", "abcd"), Format(1, 0, 16) + "data",
        Format(1, 1, 16) + Chunk("data", ""), Format(2, 1, 16) + Chunk("data", "abcd"),
        Format(1, 1, 7) + Chunk("data", "abcd"), Format(1, 1, 16) + Chunk("data", "a")}) {
    EXPECT_FALSE(Read(broken));
  }
  EXPECT_FALSE(ReadWavFileMono("", samples));
}

TEST(ClickSamples, ComeFromFilesOrElseFromTheProgram) {
  const UserFolder user;
  WriteFile(user.FactoryContent() + "/m2.wav",
            "RIFF" + Bytes(0) + "WAVE" + Format(3, 1, 32) + Chunk("data", Bytes(0.5f)));
  EXPECT_EQ(LoadBeatClick(), std::vector{0.5f});
  const std::vector<float> accent = LoadAccentClick();
  ASSERT_EQ(accent.size(), 3925u);
  float peak = 0;
  for (float sample : accent) peak = std::max(peak, std::abs(sample));
  EXPECT_GT(peak, 0.5);
  EXPECT_LT(peak, 1.3);
  EXPECT_LT(std::abs(accent.back()), 1e-3);

  std::filesystem::remove(user.FactoryContent() + "/m2.wav");
  EXPECT_EQ(LoadBeatClick().size(), 2910u);
}

}  // namespace
}  // namespace zarvine
