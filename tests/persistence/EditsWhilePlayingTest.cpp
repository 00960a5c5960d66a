#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <cstring>
#include <random>
#include <thread>

#include "persistence/History.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/Player.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"

namespace zarvine {
namespace {

// For the thread sanitizer above all.

TEST(EditsWhilePlaying, SavingCostsNoSound) {
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  host.Note(40, 100);
  host.Render(4800);
  std::atomic<bool> done{false};
  std::thread saver([&] {
    for (std::vector<uint8_t> state; !done;) synth.HostSaveState(state);
  });
  int silent = 0;
  for (int i = 0; i < 2000; ++i) silent += host.Render(64).Peak() == 0;
  done = true;
  saver.join();
  EXPECT_EQ(silent, 0);
}

// The host writes a file, and a gap would stay in it.
TEST(EditsWhilePlaying, AHostThatRendersWaitsForTheEngines) {
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  host.Note(40, 100);
  host.Render(4800);
  std::atomic<bool> done{false};
  std::thread editor([&] {
    while (!done) {
      const std::lock_guard busy(synth.engineMutex);
      std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
  });
  synth.SetHostWaits(true);
  int silent = 0;
  for (int i = 0; i < 50; ++i) silent += host.Render(64).Peak() == 0;
  done = true;
  editor.join();
  EXPECT_EQ(silent, 0);
}

TEST(EditsWhilePlaying, LeaveEveryBlockWhole) {
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  const Player player(host);

  std::mt19937 random(1);
  const auto below = [&](int n) { return int(random() % unsigned(n)); };
  std::vector<uint8_t> state;
  synth.HostSaveState(state);
  for (int i = 0; i < 400; ++i) {
    const int from = below(kOscillators), to = below(kOscillators);
    for (int k = 0; k < 20; ++k)
      synth.SendParameterValueFromUI(below(kParameters), below(100) / 99.0);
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
        synth.history.Undo();
        break;
      case 4:
        synth.history.Redo();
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
}

// A host restores its project while somebody steps through presets.
TEST(EditsWhilePlaying, TwoLoadsAtOnceLeaveAWholeInstrument) {
  const ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  iplug::ByteChunk fresh, used;
  synth.SerializeState(fresh);
  UseEverything(synth, folder.Path());
  synth.SerializeState(used);
  const Player player(host);
  std::thread other([&] {
    for (int i = 0; i < 12; ++i) {
      EXPECT_GT(synth.UnserializeState(i % 3 ? used : fresh, 0), 0);
      iplug::ByteChunk saved;
      EXPECT_TRUE(synth.SerializeState(saved));
    }
  });
  for (int i = 0; i < 12; ++i) {
    EXPECT_GT(synth.UnserializeState(i % 2 ? used : fresh, 0), 0);
    iplug::ByteChunk saved;
    EXPECT_TRUE(synth.SerializeState(saved));
    synth.Tick();
  }
  other.join();
  synth.Tick();
  EXPECT_GT(synth.UnserializeState(used, 0), 0);
  iplug::ByteChunk saved;
  synth.SerializeState(saved);
  EXPECT_EQ(saved.Size(), used.Size());
  EXPECT_EQ(std::memcmp(saved.Data(), used.Data(), size_t(used.Size())), 0);
}

// A host saves on a thread of its own while the user goes on.
TEST(EditsWhilePlaying, LeaveWholeNamesToWhoSaves) {
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  const std::string names[] = {std::string(4000, 'a'), std::string(4000, 'b')};
  std::atomic<bool> done{false};
  std::thread saver([&] {
    while (!done) {
      iplug::ByteChunk saved;
      EXPECT_TRUE(synth.SerializeState(saved));
      const std::string_view text(reinterpret_cast<const char*>(saved.Data()),
                                  size_t(saved.Size()));
      EXPECT_EQ(text.find("aaaabbbb"), text.npos);
      EXPECT_EQ(text.find("bbbbaaaa"), text.npos);
    }
  });
  for (int i = 0; i < 100'000; ++i) {
    synth.SetMacroName(0, names[i % 2]);
    synth.presetLibrary.SetCurrentPresetPath(names[i % 2]);
  }
  done = true;
  saver.join();
}

}  // namespace
}  // namespace zarvine
