#include "dsp/AWTables.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "framework/os/Files.h"

namespace zarvine {

namespace {

constexpr size_t kFileSize = 2129936;

// The amplitude of harmonic k of one cycle read at 4096 phases.
template <typename Read>
double Harmonic(Read read, int k) {
  double sine = 0, cosine = 0;
  for (int i = 0; i < 4096; ++i) {
    const double phase = (i + 0.5) / 4096;
    sine += read(phase) * std::sin(2 * M_PI * k * phase);
    cosine += read(phase) * std::cos(2 * M_PI * k * phase);
  }
  return std::hypot(sine, cosine) / 2048;
}

class AWTablesFiles : public testing::Test {
 protected:
  AWTablesFiles() {
    folder = testing::TempDir() + "AWTablesTest." +
             testing::UnitTest::GetInstance()->current_test_info()->name();
    std::filesystem::remove_all(folder);
    files = AWTables::FilesIn(folder + "/factory", folder + "/user/new");
  }
  ~AWTablesFiles() override { std::filesystem::remove_all(folder); }

  std::string folder;
  AWTables::Files files;
};

}  // namespace

TEST(AWTables, SawRisesAndKeepsWhatFitsBelowHalfTheSampleRate) {
  const AWTables& tables = AWTables::Instance();
  EXPECT_EQ(AWTables::IfBuilt(), &tables);
  SawMip mip;
  const double increment = 440.0 / 48000;
  const auto read = [&](double phase) { return tables.ReadSaw(phase, increment, mip); };
  EXPECT_NEAR(read(0.25), -0.5, 0.01);
  EXPECT_NEAR(read(0.75), 0.5, 0.01);
  for (const int k : {1, 2, 10, 40}) EXPECT_NEAR(Harmonic(read, k), 2 / (M_PI * k), 2e-5) << k;
  for (const int k : {55, 60, 100}) EXPECT_LT(Harmonic(read, k), 1e-5) << k;
}

// Measured over a tenth of a second, in which both pitches have whole cycles.
TEST(AWTables, SawsHaveNothingButHarmonics) {
  constexpr int kFrames = 4800;
  for (const int hz : {440, 5000}) {
    std::vector<double> sound(kFrames);
    SawMip mip;
    for (int i = 0; i < kFrames; ++i) {
      const double cycles = double(hz) * i / 48000;
      sound[size_t(i)] =
          AWTables::Instance().ReadSaw(cycles - std::floor(cycles), hz / 48000.0, mip);
    }
    double worst = 0;
    for (int k = 0; k <= kFrames / 2; ++k) {
      if (k > 0 && k * 10 % hz == 0) continue;
      // One bin of the spectrum, by Goertzel's recurrence.
      const double twoCos = 2 * std::cos(2 * M_PI * k / kFrames);
      double a = 0, b = 0;
      for (const double x : sound) {
        const double next = x + twoCos * a - b;
        b = a;
        a = next;
      }
      worst = std::max(worst, std::sqrt(std::abs(a * a + b * b - twoCos * a * b)) * 2 / kFrames);
    }
    EXPECT_LT(worst, 1e-5) << hz;  // -100 dB
  }
}

TEST(AWTables, PitchesBeyondTheTablesTakeTheOutermost) {
  SawMip mip;
  mip.Update(0.6);
  EXPECT_EQ(mip.index, 128);
  EXPECT_NEAR(mip.fraction, 0.999, 1e-9);
  EXPECT_EQ(AWTables::Instance().ReadSaw(0.3, 0.6, mip), 0);  // no harmonic fits
  mip.Update(1e-6);
  EXPECT_EQ(mip.index, 0);
  EXPECT_NEAR(mip.fraction, 0.5615, 1e-3);
  mip.Update(std::nan(""));
  EXPECT_EQ(mip.index, 0);
}

TEST_F(AWTablesFiles, TheSecondStartReadsWhatTheFirstOneWrote) {
  const AWTables first(files);
  std::string content;
  ASSERT_TRUE(iplug::ReadWholeFile(files.written, content));
  ASSERT_EQ(content.size(), kFileSize);
  EXPECT_EQ(content.substr(0, 16), std::string("\x05\0\x70\x0C\x01\0\0\0\x82\0\0\0\0\x10\0\0", 16));

  // Marks one sample: only a table that was read has it.
  const float mark = 0.125f;
  std::memcpy(&content[16 + 4 * (3 * 4096 + 5)], &mark, 4);
  ASSERT_TRUE(iplug::WriteWholeFile(files.written, content));
  const AWTables second(files);
  EXPECT_EQ(second.SawTable(3)[5], mark);
  EXPECT_EQ(second.SawTable(100)[1000], first.SawTable(100)[1000]);

  // What the program carries counts when no file is there, and is kept.
  std::filesystem::remove(files.written);
  files.carried = std::as_bytes(std::span(content));
  const AWTables third(files);
  EXPECT_EQ(third.SawTable(3)[5], mark);
  EXPECT_EQ(std::filesystem::file_size(files.written), kFileSize);
}

TEST_F(AWTablesFiles, DamagedFilesArePassedOverAndReplaced) {
  const AWTables good(files);
  std::string content;
  ASSERT_TRUE(iplug::ReadWholeFile(files.written, content));
  std::string wrongMagic = content, wrongSample = content;
  wrongMagic[0] ^= 1;
  const float nan = std::nanf("");
  std::memcpy(&wrongSample[16 + 4 * 70000], &nan, 4);
  for (const std::string& damaged : {wrongMagic, wrongSample, content.substr(0, 1000)}) {
    ASSERT_TRUE(iplug::WriteWholeFile(files.written, damaged));
    const AWTables tables(files);
    EXPECT_EQ(std::memcmp(tables.SawTable(0), good.SawTable(0), kFileSize - 16), 0);
    std::string now;
    ASSERT_TRUE(iplug::ReadWholeFile(files.written, now));
    EXPECT_EQ(now, content);
  }
  // Nowhere to write: the tables are there all the same.
  files.written = "/proc/none/tables";
  files.caches = {folder, "/proc/none/tables"};
  EXPECT_EQ(AWTables(files).SawTable(50)[99], good.SawTable(50)[99]);
}

}  // namespace zarvine
