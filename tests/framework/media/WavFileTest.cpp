/*
 * Writes short takes with WavWriter and reads them back through Sound::Load, to check values,
 * rate, clipping and the report of failed writes. A file is read only after Close has succeeded.
 */
#include "framework/media/WavFile.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/ScratchFolder.h"
#include "support/Sound.h"

namespace iplug {
namespace {

using Format = WavWriter::Format;

std::vector<float> ReadAll(const std::string& path) { return Sound::Load(path).Interleaved(); }

TEST(WavFile, SamplesComeBackInBothFormats) {
  const ScratchFolder folder;
  const std::string path = folder / "take.wav";
  const std::vector<float> floats = {0, 0.5f, -1.25f, 1e-6f};
  WavWriter loud(path, 96000, 2, Format::Float32);
  // Write counts frames, not samples: four floats in two channels are 2.
  EXPECT_EQ(loud.Write(floats.data(), 2), 2u);
  EXPECT_TRUE(loud.Close());
  EXPECT_EQ(ReadAll(path), floats);
  EXPECT_EQ(Sound::Load(path).rate, 96000);

  const std::vector<int16_t> shorts = {0, 16384, -32768, 1};
  WavWriter plain(path, 44100, 1, Format::Pcm16);
  EXPECT_EQ(plain.Write(shorts.data(), 4), 4u);
  EXPECT_TRUE(plain.Close());
  // 16-bit values are divided by 32768, so 16384 becomes 0.5.
  EXPECT_EQ(ReadAll(path), (std::vector<float>{0, 0.5f, -1, 1 / 32768.0f}));

  WavWriter clipped(path, 44100, 1, Format::Pcm16);
  // The third sample, -1.25, doesn't fit into 16 bits and must stop at -1.
  clipped.Write(floats.data(), 4);
  EXPECT_TRUE(clipped.Close());
  EXPECT_EQ(ReadAll(path)[2], -1);
}

TEST(WavFile, AFullDiskIsReported) {
  const std::vector<float> samples(1 << 16);
  WavWriter writer("/dev/full", 48000, 1, Format::Float32);
  writer.Write(samples.data(), samples.size());
  // The result of Write is ignored, since the error must be known by Close at the latest.
  EXPECT_FALSE(writer.Close());
  EXPECT_FALSE(WavWriter("/no/such/folder/take.wav", 48000, 1, Format::Pcm16).Ok());
}

}  // namespace
}  // namespace iplug
