/*
 * Lets a ring and a live spectrum work together as in the running program and checks the columns
 * and readouts that come out. Play writes whole buffers, calls Follow after each and waits until
 * background work has ended, so nothing depends on how fast the threads run. TakeAll then empties
 * the queue of slices and counts their columns.
 */
#include "spectrometer/LiveSpectrum.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <thread>

namespace zarvine {
namespace {

constexpr double kRate = 48000;

// Plays a sine into the ring as an instrument would, with a tick after every buffer.
struct Player {
  explicit Player(int size) : buffer(size) { spectrum.Show(true); }

  // Frames are rounded up to whole buffers: Play(1) on a player of 24000 writes 24000. The count
  // in played goes on between calls, so the sine has no jump.
  void Play(int frames) {
    std::vector<double> sound(static_cast<size_t>(buffer));
    for (double* channels[] = {sound.data(), sound.data()}; frames > 0; frames -= buffer) {
      for (double& sample : sound) {
        sample = 0.5 * std::sin(2 * std::numbers::pi * 996.09375 / kRate * played++);
      }
      ring.Write(channels, 2, buffer);
      spectrum.Follow();
      while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
    }
  }
  std::vector<uint32_t> TakeAll(int& columns) {
    std::vector<uint32_t> all;
    SpectrumSlice slice;
    for (columns = 0; spectrum.Take(slice); columns += slice.width) {
      all.insert(all.end(), slice.pixels.begin(), slice.pixels.end());
    }
    return all;
  }

  const int buffer;
  int played = 0;
  SpectrumRingBuffer ring;
  // Declared after the ring because it is given the ring when it is constructed.
  LiveSpectrum spectrum{ring};
};

TEST(LiveSpectrum, DrawsTheSameWhateverTheBuffers) {
  Player small(64), large(2048);
  // 96256 frames hold 120 whole steps of 800, and each step gives two columns: 240.
  small.Play(2048 * 47);  // two seconds
  large.Play(2048 * 47);
  int columns = 0, others = 0;
  const auto picture = small.TakeAll(columns);
  EXPECT_EQ(columns, 240);
  EXPECT_EQ(large.TakeAll(others), picture);
  EXPECT_EQ(others, 240);
  const LiveSpectrum::Readout readout = large.spectrum.Newest();
  EXPECT_NEAR(readout.peak.hz, 996.09, 0.05);
  EXPECT_NEAR(readout.peak.dB, -6.02, 0.02);
  EXPECT_NEAR(readout.outputDb, -6.02, 0.02);
}

TEST(LiveSpectrum, LeavesOutOnlyWhatTheRingLoses) {
  Player player(24000);
  player.Play(24000);
  int columns = 0;
  player.TakeAll(columns);
  EXPECT_EQ(columns, 2 * 24000 / 800);
  player.Play(1);  // another half second, and before anybody looks, two more
  std::vector<double> silence(24000);
  double* channels[] = {silence.data()};
  // Written without Follow, so the spectrum falls 48000 frames behind, more than the ring keeps.
  for (int i = 0; i < 2; ++i) player.ring.Write(channels, 1, 24000);
  player.TakeAll(columns);
  player.Play(1);
  player.TakeAll(columns);
  // 24576 / 800 is cut to 30 steps, so 60 columns come out of the 72000 frames written since the
  // last Follow but two.
  EXPECT_EQ(columns, 2 * ((28672 - 4096) / 800));
}

TEST(LiveSpectrum, HearsNothingWhileHiddenAndBeginsAnew) {
  Player player(800);
  player.Play(1600);
  player.spectrum.Show(false);
  SpectrumSlice slice;
  EXPECT_FALSE(player.spectrum.Take(slice));
  EXPECT_EQ(player.spectrum.Newest().outputDb, -120);
  const uint64_t heard = player.ring.FramesWritten();
  player.Play(8000);
  EXPECT_EQ(player.ring.FramesWritten(), heard);
  player.spectrum.Show(true);
  // One step of 800 frames gives just two columns, so nothing from before the hiding is drawn.
  player.Play(800);
  int columns = 0;
  player.TakeAll(columns);
  EXPECT_EQ(columns, 2);
}

// For the thread sanitizer: everything at once.
TEST(LiveSpectrum, SettingsChangeWhileItDraws) {
  Player player(256);
  std::thread audio([&] {
    std::vector<double> sound(256, 0.1);
    double* channels[] = {sound.data(), sound.data()};
    for (int i = 0; i < 20000; ++i) player.ring.Write(channels, 2, 256);
  });
  SpectrometerSettings settings;
  SpectrumSlice slice;
  for (int i = 0; i < 200; ++i) {
    // Runs through 512 to 8192, while the resolution runs through 512 to 2048. Their cycles of
    // five and three meet in all fifteen pairs.
    settings.fftSize = 512 << i % 5;
    settings.resolution = 512 << i % 3;
    settings.gating = float(-120 + i % 100);
    player.spectrum.Set(settings, i % 7 ? 48000 : 96000);
    player.spectrum.Show(i % 11 != 0);
    player.spectrum.Follow();
    while (player.spectrum.Take(slice)) {
      ASSERT_EQ(slice.pixels.size(), size_t(slice.width) * size_t(slice.height));
    }
    std::this_thread::yield();
  }
  audio.join();
}

}  // namespace
}  // namespace zarvine
