#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <random>
#include <thread>

#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

// For the thread sanitizer above all.
TEST(EditsWhilePlaying, LeaveEveryBlockWhole) {
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  std::atomic<bool> done{false};
  std::thread audio([&] {
    for (int i = 0; !done; ++i) {
      host.Note(40 + i % 40, 100, 0, 512);
      const Sound sound = host.Render(256, 128);
      for (const auto& channel : sound.channels) {
        for (double x : channel) ASSERT_TRUE(std::isfinite(x) && std::abs(x) <= 8);
      }
    }
  });

  std::mt19937 random(1);
  const auto below = [&](int n) { return int(random() % unsigned(n)); };
  std::vector<uint8_t> state;
  synth.HostSaveState(state);
  for (int i = 0; i < 400; ++i) {
    const int from = below(kOscillators), to = below(kOscillators);
    for (int k = 0; k < 20; ++k) synth.SetParameterValue(below(kParameters), below(100) / 99.0);
    switch (below(9)) {
      case 0:
        synth.RecordCompoundEdit([&] { synth.CopyWholeOscillator(from, to); });
        break;
      case 1:
        synth.RecordCompoundEdit([&] { synth.CopyOscillatorParams(from, to); });
        break;
      case 2:
        synth.CopyLfo(from, -1, to, -1);
        break;
      case 3:
        synth.Undo();
        break;
      case 4:
        synth.Redo();
        break;
      case 5:
        synth.Panic();
        break;
      case 6:
        synth.settings.oversampling = 2 << below(4);
        synth.settings.enableDCBlocker = below(2) > 0;
        synth.ApplyOversamplingSettings();
        synth.UpdateDcBlockerCoefficient();
        synth.ApplyGlobalTuning();
        break;
      case 7:
        synth.ResetOscillatorsToDefaults(below(256));
        break;
      case 8:
        if (i % 2) {
          synth.ResetToInitPreset();
        } else {
          std::thread([&] { synth.HostLoadState(state.data(), state.size()); }).join();
        }
        break;
    }
    synth.Tick();
  }
  done = true;
  audio.join();
}

}  // namespace
}  // namespace zarvine
