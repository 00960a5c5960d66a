// What hosts do to a plug-in.
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <random>
#include <thread>

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/GlobalLinks.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

// "" when every sample is a number that a device can play.
std::string Fault(const Sound& sound) {
  for (size_t c = 0; c < sound.channels.size(); ++c) {
    for (size_t i = 0; i < sound.channels[c].size(); ++i) {
      const double x = sound.channels[c][i];
      if (std::isfinite(x) && (x == 0 || std::isnormal(x)) && std::abs(x) <= 8) continue;
      return "channel " + std::to_string(c) + ", frame " + std::to_string(i) + ": " +
             std::to_string(x);
    }
  }
  return "";
}

class Torture : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  std::mt19937 random{1};

  void Shake(std::mt19937& dice) {
    const int param = int(dice() % kParameters);
    synth.HostSetParameter(param, double(dice()) / double(std::mt19937::max()));
  }
  void PlayAnything() {
    const uint8_t kinds[] = {IMidiMsg::kNoteOn,          IMidiMsg::kNoteOn,
                             IMidiMsg::kNoteOff,         IMidiMsg::kNoteOff,
                             IMidiMsg::kPitchBend,       IMidiMsg::kController,
                             IMidiMsg::kChannelPressure, IMidiMsg::kPolyPressure};
    host.Midi(IMidiMsg::Make(kinds[random() % 8], int(random() % 16), int(random() % 128),
                             int(random() % 128)),
              random() % 64);
  }
};

TEST_F(Torture, AnyRateAndBlockSizeWithoutARestBetween) {
  for (double rate : {44100.0, 48000.0, 96000.0, 192000.0}) {
    for (int size : {64, 128, 256, 512, 1024}) {
      SCOPED_TRACE(testing::Message() << rate << " Hz, " << size << " frames");
      host.Plugin().HostReset(rate, size, 4, 20);
      host.Note(60 + size % 7, 100);
      const Sound sound = host.Render(4 * size, size);
      EXPECT_GT(sound.Peak(), 0.01);
      EXPECT_EQ(Fault(sound), "");
    }
  }
  const int64_t before = host.BlockWork().allocations;
  EXPECT_EQ(before, 0);
  EXPECT_EQ(Fault(host.Render(6000, 3000)), "") << "longer than announced";
  const int64_t grown = host.BlockWork().allocations;
  EXPECT_EQ(Fault(host.Render(6000, 3000)), "");
  EXPECT_EQ(host.BlockWork().allocations, grown);
}

TEST_F(Torture, AThousandBlocksOfAnyParameters) {
  std::atomic<bool> done{false};
  std::thread automation([&] {
    std::mt19937 dice(2);
    while (!done) Shake(dice);
  });
  int sounding = 0;
  for (int i = 0; i < 1000; ++i) {
    Shake(random);
    PlayAnything();
    const Sound sound = host.Render(64, 64);
    ASSERT_EQ(Fault(sound), "") << "block " << i;
    sounding += sound.Peak() > 0;
  }
  EXPECT_GT(sounding, 300);
  done = true;
  automation.join();
  EXPECT_EQ(host.BlockWork().allocations, 0);
}

TEST_F(Torture, AStateComesBackExactlyFromAnyThread) {
  for (int i = 0; i < kParameters; ++i) Shake(random);
  host.Render(64);
  std::vector<double> values;
  for (int i = 0; i < kParameters; ++i) values.push_back(synth.ParamValue(i));
  std::vector<uint8_t> state;
  std::thread([&] { EXPECT_TRUE(synth.HostSaveState(state)); }).join();
  for (int i = 0; i < kParameters; ++i) Shake(random);
  host.Render(64);
  std::thread loading([&] { EXPECT_TRUE(synth.HostLoadState(state.data(), state.size())); });
  host.Render(6400);
  loading.join();
  EXPECT_EQ(Fault(host.Render(6400)), "");
  for (int i = 0; i < kParameters; ++i) {
    const bool isUnused = i >= kOscillators * kBlockSlots && i < kFirstGlobalParam;
    if (isUnused) continue;
    EXPECT_EQ(synth.ParamValue(i), values[size_t(i)]) << i;
  }
}

TEST_F(Torture, TheEditorComesAndGoesWithoutAGapInTheSound) {
  host.Note(69, 100);
  host.Render(4800);
  std::atomic<bool> done{false};
  std::atomic<int> blocks{0};
  std::thread audio([&] {
    for (; !done; ++blocks) {
      const Sound sound = host.Render(256);
      ASSERT_EQ(Fault(sound), "");
      ASSERT_GT(sound.Peak(), 0.01) << "block " << blocks;
    }
  });
  TestEditor editor(synth);
  for (int i = 0; (i < 20 || blocks < 500) && !HasFatalFailure(); ++i) {
    editor.Advance(40);
    synth.SendParameterValueFromUI(ParamIndex::Block(0, kSlotCutoff), 0.5 + 0.02 * (i % 20));
    editor.Close();
    editor.Open();
  }
  done = true;
  audio.join();
}

// For the thread sanitizer above all.
TEST_F(Torture, NotesPlayWhileAnotherThreadEdits) {
  std::atomic<bool> done{false};
  std::thread editor([&] {
    std::mt19937 dice(3);
    const auto sample = std::make_shared<SampleBuffer>(std::vector<float>(5000, 0.1f), 48000);
    for (int i = 0; !done; ++i) {
      for (int k = 0; k < 50; ++k) Shake(dice);
      const size_t o = dice() % kOscillators;
      synth.engines[o].sample.Set(i % 3 ? sample : nullptr);
      synth.engines[o].sample.FreeUnused();
      FxChainStages stages;
      for (int k = 0; k < 3; ++k) stages.push_back({FxNodeId(dice() % 10 + 10 * k)});
      FxChainChange change = synth.pedals.PrepareFxChain(stages);
      {
        std::lock_guard lock(synth.engineMutex);
        synth.pedals.ExchangeFxChain(change);
      }
      synth.links.shared.depth[dice() % kSharedModSources][dice() % kGlobalParams] = 0.2;
      OwnedLink& link = synth.links.owned.macros[kOwnLfo + dice() % kLfos][dice() % kMacros];
      link.depth = 0.3;
      link.owner = int(o);
      synth.RefreshLfoSourceLinks(int(dice() % kLfos));
      for (int m = 0; m < kMacros; ++m) synth.GetModulatedMacroValue(m);
    }
  });
  for (int i = 0; i < 300; ++i) {
    PlayAnything();
    ASSERT_EQ(Fault(host.Render(64, 64)), "") << "block " << i;
  }
  done = true;
  editor.join();
}

}  // namespace
}  // namespace zarvine
