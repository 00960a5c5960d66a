#include "framework/media/WavFile.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "framework/os/Files.h"
#include "support/ScratchFolder.h"

namespace iplug {
namespace {

using Format = WavWriter::Format;

std::vector<float> ReadAll(const std::string& path) {
  WavReader reader(path);
  std::vector<float> samples(reader.Frames() * uint64_t(reader.Channels()));
  EXPECT_EQ(reader.ReadFloat(samples.data(), reader.Frames()), reader.Frames());
  return samples;
}

// A WAV file by hand: format tag 1 is PCM, 3 float.
std::string MakeWav(int tag, int bits, int channels, const std::string& data, uint32_t claimed) {
  std::string file = "RIFF....WAVEfmt ";
  const auto put = [&](uint32_t value, int bytes) {
    file.append(reinterpret_cast<const char*>(&value), size_t(bytes));
  };
  put(16, 4), put(uint32_t(tag), 2), put(uint32_t(channels), 2), put(48000, 4);
  put(uint32_t(48000 * channels * bits / 8), 4), put(uint32_t(channels * bits / 8), 2);
  put(uint32_t(bits), 2);
  file += "data";
  put(claimed, 4);
  file += data;
  const uint32_t size = uint32_t(file.size()) - 8;
  std::memcpy(file.data() + 4, &size, 4);
  return file;
}

TEST(WavFile, SamplesComeBackInBothFormats) {
  const ScratchFolder folder;
  const std::string path = folder / "take.wav";
  const std::vector<float> floats = {0, 0.5f, -1.25f, 1e-6f};
  WavWriter loud(path, 96000, 2, Format::Float32);
  EXPECT_EQ(loud.Write(floats.data(), 2), 2u);
  EXPECT_TRUE(loud.Close());
  EXPECT_EQ(ReadAll(path), floats);
  EXPECT_EQ(WavReader(path).Rate(), 96000);

  const std::vector<int16_t> shorts = {0, 16384, -32768, 1};
  WavWriter plain(path, 44100, 1, Format::Pcm16);
  EXPECT_EQ(plain.Write(shorts.data(), 4), 4u);
  EXPECT_TRUE(plain.Close());
  EXPECT_EQ(ReadAll(path), (std::vector<float>{0, 0.5f, -1, 1 / 32768.0f}));

  WavWriter clipped(path, 44100, 1, Format::Pcm16);
  clipped.Write(floats.data(), 4);
  EXPECT_TRUE(clipped.Close());
  EXPECT_EQ(ReadAll(path)[2], -1);
}

TEST(WavFile, ReadsEveryWidthAtFullScaleOne) {
  const ScratchFolder folder;
  const std::string path = folder / "half.wav";
  const double half = 0.5;
  struct Case {
    int tag, bits;
    std::string data;
  };
  for (const Case& c : {Case{1, 8, std::string("\xC0", 1)}, Case{1, 24, std::string("\0\0\x40", 3)},
                        Case{1, 32, std::string("\0\0\0\x40", 4)},
                        Case{3, 64, std::string(reinterpret_cast<const char*>(&half), 8)}}) {
    ASSERT_TRUE(WriteWholeFile(path, MakeWav(c.tag, c.bits, 1, c.data, uint32_t(c.bits / 8))));
    EXPECT_EQ(ReadAll(path), std::vector<float>{0.5f}) << c.bits;
  }
}

TEST(WavFile, ALyingHeaderClaimsNoMemory) {
  const ScratchFolder folder;
  const std::string path = folder / "short.wav";
  ASSERT_TRUE(WriteWholeFile(path, MakeWav(1, 16, 1, std::string(200, '\1'), 0x7FFFFFF0)));
  EXPECT_LE(WavReader(path).Frames(), 100u);
  ASSERT_TRUE(WriteWholeFile(path, "RIFF"));
  EXPECT_FALSE(WavReader(path).Ok());
  EXPECT_FALSE(WavReader(folder / "missing.wav").Ok());
}

TEST(WavFile, AFullDiskIsReported) {
  const std::vector<float> samples(1 << 16);
  WavWriter writer("/dev/full", 48000, 1, Format::Float32);
  writer.Write(samples.data(), samples.size());
  EXPECT_FALSE(writer.Close());
  EXPECT_FALSE(WavWriter("/no/such/folder/take.wav", 48000, 1, Format::Pcm16).Ok());
}

}  // namespace
}  // namespace iplug
