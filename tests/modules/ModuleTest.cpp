// The built plug-in modules, as hosts see them.
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <functional>
#include <future>
#include <set>
#include <thread>

#include "dsp/Slots.h"
#include "engine/ParamIndex.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "plugin/Zarvine.h"
#include "support/AllocationCounter.h"
#include "support/ModuleHost.h"
#include "support/ScratchFolder.h"
#include "support/TestDisplay.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"
#include "support/UserFolder.h"
#include "support/Vst2Host.h"
#include "support/Vst3Host.h"

namespace zarvine {
namespace {

using Format = ModuleHost::Format;
using iplug::IMidiMsg;

constexpr int kChannels = 20;

class ModuleTest : public testing::TestWithParam<Format> {
 protected:
  std::unique_ptr<ModuleHost> Make(double rate = 48000) {
    return ModuleHost::Make(GetParam(), rate);
  }

  // What both kinds of hosts play: notes anywhere, the rest where a block of 256 begins.
  template <typename Host>
  static void PlayMusic(Host& host) {
    host.Note(48, 100, 0, 9000);
    host.Note(60, 127, 777, 7000);
    host.Midi(IMidiMsg::Make(IMidiMsg::kPitchBend, 0, 0, 96), 2560);
    host.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 1, 90), 5120);
    host.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 64, 127), 5120);
    host.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 64, 0), 12800);
  }
};

std::string NameOf(const testing::TestParamInfo<Format>& info) {
  return info.param == Format::Vst2 ? "Vst2" : "Vst3";
}
INSTANTIATE_TEST_SUITE_P(Formats, ModuleTest, testing::Values(Format::Vst2, Format::Vst3), NameOf);

TEST_P(ModuleTest, SoundsAsTheInstrumentItself) {
  for (const double rate : {44100.0, 48000.0, 96000.0}) {
    Sound expected, heard;
    // Each on a thread of its own, where random numbers begin anew.
    std::thread([&] {
      TestHost host(iplug::Deliverable::Vst3, rate);
      host.Make<Zarvine>();
      PlayMusic(host);
      expected = host.Render(24000);
    }).join();
    std::thread([&] {
      const auto host = Make(rate);
      PlayMusic(*host);
      heard = host->Render(24000);
    }).join();
    ASSERT_GT(expected.Rms(0), 0.01);
    for (int c = 0; c < kChannels; ++c) {
      for (int i = 0; i < expected.Frames(); ++i) {
        ASSERT_EQ(float(heard.channels[size_t(c)][size_t(i)]),
                  float(expected.channels[size_t(c)][size_t(i)]))
            << "channel " << c << ", frame " << i << " at " << rate;
      }
    }
  }
}

// What the plug-in moves once a block must not depend on the host's blocks. Bends are left out:
// they begin a little softer in short blocks, which leaves the same tone with another phase.
TEST_P(ModuleTest, BlocksOfAnySizeSoundTheSame) {
  const auto play = [&](const std::vector<int>& blocks) {
    const auto host = Make();
    host->Set(ParamIndex::Block(0, kSlotRetrigger), 1);  // else phases are free
    host->Set(kParamMasterCutoff, 0.9);
    host->Note(48, 100, 0, 9000);
    host->Note(60, 127, 777, 7000);
    host->Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 1, 90), 5120);
    host->Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 64, 127), 5120);
    host->Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 64, 0), 12800);
    host->Automate(kParamMacro, 1, 4000);
    return host->Render(24000, blocks);
  };
  const Sound usual = play({256});
  ASSERT_GT(usual.Rms(0), 0.01);
  for (const auto& blocks :
       std::vector<std::vector<int>>{{1, 8192}, {64}, {1024}, {333, 7, 2048, 100}, {8192}}) {
    const Sound other = play(blocks);
    Sound difference = usual;
    for (int i = 0; i < usual.Frames(); ++i) {
      difference.channels[0][size_t(i)] -= other.channels[0][size_t(i)];
    }
    EXPECT_LT(difference.Rms(0), usual.Rms(0) * 0.01) << "from " << blocks[0];
  }
}

// However close it is to where a controller before it has split the block.
TEST(Vst3ModuleTest, ASwitchMovesAtItsFrameInBlocksOfAnySize) {
  const auto play = [](int block) {
    const auto host = ModuleHost::Make(ModuleHost::Format::Vst3);
    host->Set(ParamIndex::Block(0, kSlotRetrigger), 1);
    host->Note(48, 100);
    host->Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 1, 90), 3528);
    host->Automate(ParamIndex::Block(0, kSlotWaveform), 0.4, 4096);
    return host->Render(8192, {block});
  };
  const Sound usual = play(256), other = play(8192);
  ASSERT_GT(usual.Rms(0), 0.01);
  for (size_t i = 0; i < 8192; ++i)
    ASSERT_NEAR(usual.channels[0][i], other.channels[0][i], 1e-5) << i;
}

TEST_P(ModuleTest, ABendIsHeardAtItsPlaceInTheBlock) {
  const auto play = [&](bool bends) {
    const auto host = Make();
    host->Set(ParamIndex::Block(0, kSlotRetrigger), 1);
    host->Note(60, 100);
    if (bends) host->Midi(IMidiMsg::Make(IMidiMsg::kPitchBend, 0, 0, 127), 6000);
    return host->Render(8192, {8192});
  };
  const Sound bent = play(true), still = play(false);
  const auto changed = [&](int to) {
    for (int i = 0; i < to; ++i) {
      if (std::abs(bent.channels[0][size_t(i)] - still.channels[0][size_t(i)]) > 1e-4) return i;
    }
    return to;
  };
  EXPECT_GE(changed(8192), 6000 - 64);
  EXPECT_LE(changed(8192), 6000 + 64);
}

// Registered parameters: their number and their value come as controllers, in one go.
TEST_P(ModuleTest, KeyboardsSetTheRangeOfTheirBend) {
  const auto host = Make();
  const auto set = [&](int channel, int parameter, int value) {
    for (const auto& [controller, data] : {std::pair{101, 0}, {100, parameter}, {6, value}}) {
      host->Midi(IMidiMsg::Make(IMidiMsg::kController, channel, controller, data));
    }
  };
  constexpr int kZone = 6, kBendRange = 0;
  set(0, kZone, 15);
  set(1, kBendRange, 12);
  host->Midi(IMidiMsg::Make(IMidiMsg::kPitchBend, 1, 127, 127), 300);
  host->Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 1, 60, 100), 512);
  const Sound sound = host->Render(48000);
  EXPECT_NEAR(sound.Frequency(0, 24000), 523.25, 2);
}

TEST_P(ModuleTest, EveryParameterHasANameATextAndItsValueBack) {
  const auto host = Make();
  ASSERT_GE(host->ParameterCount(), kParameters);
  for (int param = 0; param < host->ParameterCount(); ++param) {
    const ModuleHost::Parameter described = host->Describe(param);
    ASSERT_FALSE(described.name.empty()) << param;
    ASSERT_GE(described.value, 0) << described.name;
    ASSERT_LE(described.value, 1) << described.name;
  }
  host->Set(kParamMasterVolume, 0.25);
  const ModuleHost::Parameter volume = host->Describe(kParamMasterVolume);
  EXPECT_NEAR(volume.value, 0.25, 1e-6);
  host->Set(kParamMasterVolume, 1);
  EXPECT_TRUE(host->SetByText(kParamMasterVolume, volume.text));
  EXPECT_EQ(host->Describe(kParamMasterVolume).text, volume.text);
  EXPECT_FALSE(host->SetByText(kParamMasterVolume, "loud"));
}

// In one long block there are more steps than anybody hears.
TEST_P(ModuleTest, AutomationOfAllParametersEndsWhereItShould) {
  const auto host = Make();
  for (int param = 0; param < kParameters; ++param) {
    host->Automate(param, 0, 4000);
    host->Automate(param, 1, 8000);
  }
  host->Render(8192, {8192});
  for (int param = 0; param < kParameters; ++param) {
    ASSERT_EQ(host->Describe(param).value, 1) << host->Describe(param).name;
  }
}

TEST(Vst2ModuleTest, TellsWhetherItTakesMidiAndTheTempo) {
  const struct {
    const char* product;
    int midi;
  } kProducts[] = {{"Zarvine", 1}, {"ZarvineFX", -1}};
  for (const auto& [product, midi] : kProducts) {
    Vst2Host host(48000, product);
    EXPECT_EQ(host.CanDo("receiveVstEvents"), midi) << product;
    EXPECT_EQ(host.CanDo("receiveVstMidiEvent"), midi) << product;
    EXPECT_EQ(host.CanDo("receiveVstTimeInfo"), 1) << product;
    EXPECT_EQ(host.CanDo("sing"), 0) << product;
  }
}

// Some hosts save an effect's values under the names, and read none that comes behind one they
// don't find.
TEST(ModuleNamesTest, FollowMacrosButInVst2Effects) {
  const auto nameOf = [](auto& saved, Format format, const char* product, int macro) {
    saved.SetMacroName(0, "Gain");
    std::vector<uint8_t> state;
    EXPECT_TRUE(saved.HostSaveState(state));
    const auto host = ModuleHost::Make(format, 48000, product);
    EXPECT_TRUE(host->Restore(state));
    return host->Describe(macro).name;
  };
  TestHost program, effect;
  Zarvine& synth = program.Make<Zarvine>();
  fxedition::ZarvineFX& pedals = effect.Make<fxedition::ZarvineFX>();
  EXPECT_EQ(nameOf(synth, Format::Vst2, "Zarvine", kParamMacro), "Gain");
  EXPECT_EQ(nameOf(synth, Format::Vst3, "Zarvine", kParamMacro), "Gain");
  EXPECT_EQ(nameOf(pedals, Format::Vst2, "ZarvineFX", kParamMacro), "Macro 1");
  EXPECT_EQ(nameOf(pedals, Format::Vst3, "ZarvineFX", kParamMacro), "Gain");
}

// Some hosts automate only the first hundreds that a module lists.
TEST(ModuleListTest, MastersAndMacrosComeFirst) {
  for (const char* product : {"Zarvine", "ZarvineFX"}) {
    Vst3Host host(48000, product);
    const std::vector<int> listed = host.ListParameters();
    EXPECT_EQ(std::set(listed.begin(), listed.end()).size(), size_t(host.ParameterCount()));
    for (const int param :
         {int(kParamMasterVolume), int(kParamMasterResonance), int(kParamMacro)}) {
      EXPECT_LT(std::find(listed.begin(), listed.end(), param) - listed.begin(), 20) << product;
    }
  }
}

TEST(Vst3ModuleTest, RefusesWhatCannotBe) {
  using namespace iplug::vst3;
  Vst3Host host(48000, "Zarvine");
  const ModuleHost::Size size = host.EditorSize();
  Rect nothing{};
  EXPECT_NE(host.View().OnSize(&nothing), kOk);
  EXPECT_EQ(host.EditorSize(), size);
  ProcessSetup setup{0, kFloat, 512, 0};
  EXPECT_NE(host.Processor().SetupProcessing(setup), kOk);
}

// Hosts keep values as floats or as texts of six digits, and send them back after a state was
// loaded.
TEST_P(ModuleTest, AValueThatComesBackRoundedChangesNothing) {
  TestHost program;
  auto& synth = program.Make<Zarvine>();
  synth.SendParameterValueFromUI(kParamMasterVolume, 1.0 / 3);
  std::vector<uint8_t> state;
  ASSERT_TRUE(synth.HostSaveState(state));
  const auto host = Make();
  ASSERT_TRUE(host->Restore(state));
  for (const double same : {double(float(1.0 / 3)), 0.333333}) {
    host->Set(kParamMasterVolume, same);
    host->Render(512);
    EXPECT_EQ(host->Save(), state) << same;
  }
  host->Set(kParamMasterVolume, 0.3334);
  host->Render(512);
  EXPECT_NE(host->Save(), state);
}

// A project moves between the formats, and a preset between the application and a host.
TEST_P(ModuleTest, AStateSoundsTheSameInEveryHost) {
  TestHost program;
  auto& synth = program.Make<Zarvine>();
  synth.SendParameterValueFromUI(kParamMasterVolume, 0.3);
  synth.SendParameterValueFromUI(ParamIndex::Block(0, kSlotRetrigger), 1);
  std::vector<uint8_t> state;
  ASSERT_TRUE(synth.HostSaveState(state));

  const auto host = Make();
  ASSERT_TRUE(host->Restore(state));
  EXPECT_EQ(host->Save(), state);
  EXPECT_FALSE(host->Restore({1, 2, 3}));
  EXPECT_EQ(host->Save(), state);

  program.Note(60, 100);
  host->Note(60, 100);
  const Sound expected = program.Render(9600), heard = host->Render(9600);
  ASSERT_GT(expected.Rms(0), 0.001);
  for (int i = 0; i < 9600; ++i) {
    ASSERT_EQ(float(heard.channels[0][size_t(i)]), float(expected.channels[0][size_t(i)])) << i;
  }
}

// Hosts play each block on any of their threads.
TEST_P(ModuleTest, AThreadsFirstBlockAllocatesNothing) {
  const auto host = Make();
  const auto allocations = [&] {
    const AllocationCounter counter;
    host->Render(64);  // the host itself takes some memory
    return counter.Allocations();
  };
  allocations();
  const int64_t usual = allocations();
  std::thread([&] { EXPECT_EQ(allocations(), usual); }).join();
}

TEST_P(ModuleTest, WorksWithoutADisplay) {
  unsetenv("DISPLAY");
  const auto host = Make();
  EXPECT_GT(host->EditorSize().width, 0);
  EXPECT_FALSE(host->OpenEditor(1));
  host->Note(60, 100);
  EXPECT_GT(host->Render(4800).Rms(0), 0.001);
}

TEST_P(ModuleTest, LoadsAndUnloadsAgainAndAgain) {
  for (int i = 0; i < 20; ++i) Make()->Render(64);
}

TEST_P(ModuleTest, TheEffectsEditionPlaysWhatItHears) {
  const auto host = ModuleHost::Make(GetParam(), 48000, "ZarvineFX");
  Sound tone;
  for (int c = 0; c < 2; ++c) {
    tone.channels.emplace_back(24000);
    for (int i = 0; i < 24000; ++i) {
      tone.channels.back()[size_t(i)] = 0.5 * std::sin(i * 440 * 2 * M_PI / 48000);
    }
  }
  host->Input(tone);
  const Sound heard = host->Render(24000);
  EXPECT_EQ(heard.channels.size(), 2u);
  EXPECT_GT(heard.LevelAt(440, 0, 12000), 0.1);
  const std::vector<uint8_t> state = host->Save();
  EXPECT_TRUE(host->Restore(state));
  EXPECT_EQ(host->Save(), state);
}

// ---- Editors

class ModuleEditorTest : public ModuleTest {
 protected:
  static bool IsShown(const TestImage& picture) {
    return std::set(picture.pixels.begin(), picture.pixels.end()).size() > 50;
  }
  // The host's loop, until it holds or five seconds are over.
  static bool Wait(std::initializer_list<ModuleHost*> hosts, const std::function<bool()>& until) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    while (!until()) {
      if (std::chrono::steady_clock::now() > end) return false;
      for (ModuleHost* host : hosts) host->Idle();
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
  }

  TestDisplay display{{.width = 1920, .height = 1200}};
};
INSTANTIATE_TEST_SUITE_P(Formats, ModuleEditorTest, testing::Values(Format::Vst2, Format::Vst3),
                         NameOf);

TEST_P(ModuleEditorTest, ShowsTheWholeWindowInTheHosts) {
  for (const char* product : {"Zarvine", "ZarvineFX"}) {
    const auto host = ModuleHost::Make(GetParam(), 48000, product);
    const ModuleHost::Size size = host->EditorSize();
    const uint32_t window = display.MakeWindow(0, 0, size.width, size.height);
    ASSERT_TRUE(host->OpenEditor(window)) << product;
    EXPECT_EQ(host->EditorSize(), size);
    EXPECT_TRUE(Wait({host.get()}, [&] { return IsShown(display.Picture(window)); })) << product;
  }
}

// Chosen on another one. Some hosts take the first size they hear of for the least.
TEST_P(ModuleEditorTest, ASizeThatNoMonitorHasRoomForIsNeverTold) {
  const UserFolder user;
  const std::pair<const char*, ModuleHost::Size> cases[] = {{"0.5", {870, 577}},
                                                            {"1", {1740, 1154}}};
  for (const auto& [scale, expected] : cases) {
    WriteFile(user / "settings.ini",
              std::string("[Window]\nwidth=1740\nheight=1024\nscale=") + scale + "\n");
    EXPECT_EQ(Make()->EditorSize(), expected) << scale;
  }
  WriteFile(user / "settings.ini", "[Window]\nwidth=1740\nheight=1024\nscale=1.5\n");
  const auto host = Make();
  const ModuleHost::Size size = host->EditorSize();
  EXPECT_LT(size.width, 1920);
  EXPECT_LT(size.height, 1200);
  EXPECT_GT(size.height, 1000);

  const uint32_t window = display.MakeWindow(0, 0, size.width, size.height);
  ASSERT_TRUE(host->OpenEditor(window));
  Wait({host.get()}, [&, ticks = 0]() mutable { return ++ticks > 300; });
  host->CloseEditor();
  EXPECT_TRUE(ReadFile(user / "settings.ini").starts_with("[Window]\nwidth=1740\n"))
      << "the larger one stays kept";
}

// Some hosts open a second one, or close it in another order than they opened them.
TEST_P(ModuleEditorTest, EditorsOfSeveralInstancesDontDisturbOneAnother) {
  const auto first = Make();
  auto second = Make();
  const uint32_t left = display.MakeWindow(0, 0, 900, 600);
  const uint32_t right = display.MakeWindow(950, 0, 900, 600);
  ASSERT_TRUE(first->OpenEditor(left));
  ASSERT_TRUE(second->OpenEditor(right));
  EXPECT_TRUE(Wait({first.get(), second.get()}, [&] {
    return IsShown(display.Picture(left)) && IsShown(display.Picture(right));
  }));
  first->CloseEditor();
  ASSERT_TRUE(first->OpenEditor(left));
  second.reset();  // with its editor
  EXPECT_TRUE(Wait({first.get()}, [&] { return IsShown(display.Picture(left)); }));
  display.DestroyWindow(left);  // before the editor in it
  first->Idle();
  first->CloseEditor();
}

// Many save on another thread, under a lock that their answers to the plug-in need, too.
TEST_P(ModuleEditorTest, AHostMaySaveBeforeItAnswers) {
  const auto host = Make();
  const ModuleHost::Size size = host->EditorSize();
  const uint32_t window = display.MakeWindow(0, 0, size.width, size.height);
  ASSERT_TRUE(host->OpenEditor(window));
  ASSERT_TRUE(Wait({host.get()}, [&] { return IsShown(display.Picture(window)); }));
  std::vector<std::future<std::vector<uint8_t>>> saves;
  host->whenTold = [&] {
    saves.push_back(std::async(std::launch::async, [&] { return host->Save(); }));
    EXPECT_EQ(saves.back().wait_for(std::chrono::seconds(5)), std::future_status::ready);
  };
  display.MoveTo(36, 33);  // "M.Vol"
  display.Press();
  EXPECT_TRUE(Wait({host.get()}, [&] { return !host->begun.empty(); }));
  display.MoveBy(0, 30);
  EXPECT_TRUE(Wait({host.get()}, [&] { return host->moved.contains(kParamMasterVolume); }));
  display.Release();
  EXPECT_TRUE(Wait({host.get()}, [&] { return !host->ended.empty(); }));
}

// VST2 hosts only know edits of parameters.
TEST_P(ModuleEditorTest, AHostHearsThatThereIsSomethingToSave) {
  const auto host = Make();
  const uint32_t window = display.MakeWindow(0, 0, 900, 600);
  ASSERT_TRUE(host->OpenEditor(window));
  ASSERT_TRUE(Wait({host.get()}, [&] { return IsShown(display.Picture(window)); }));
  display.MoveTo(701, 37);  // "RESET"
  for (int i = 0; i < 2; ++i) {
    display.Press();
    display.Release();
    EXPECT_TRUE(Wait({host.get()}, [&] {
      return GetParam() == Format::Vst2 ? !host->moved.empty() : host->changes > 0;
    })) << i;
    host->Save();
    host->moved.clear();
    host->changes = 0;
  }
}

// A quick move begins, changes and ends at once; the host may have enough after the first.
TEST_P(ModuleEditorTest, HostsMayCloseOrDeleteWhatTellsThemSomething) {
  const auto stays = Make();
  ASSERT_TRUE(stays->OpenEditor(display.MakeWindow(950, 0, 900, 600)));
  auto host = Make();
  const ModuleHost::Size size = host->EditorSize();
  const auto turn = [&](const std::function<void()>& then) {
    const uint32_t window = display.MakeWindow(0, 0, size.width, size.height);
    ASSERT_TRUE(host->OpenEditor(window));
    ASSERT_TRUE(Wait({stays.get()}, [&] { return IsShown(display.Picture(window)); }));
    bool isTold = false;
    host->whenTold = [&] {
      if (!std::exchange(isTold, true)) then();
    };
    display.MoveTo(36, 33);  // "M.Vol"
    display.Press();
    display.MoveBy(0, 30);
    display.Release();
    EXPECT_TRUE(Wait({stays.get()}, [&] { return isTold; }));
  };
  turn([&] { host->CloseEditor(); });
  EXPECT_EQ(host->ended, host->begun);
  EXPECT_TRUE(host->moved.contains(kParamMasterVolume));
  turn([&] { host.reset(); });
  stays->Render(64);
}

// Or a project would count as changed because it was opened.
TEST_P(ModuleEditorTest, ARestoredStateTellsTheHostNothing) {
  TestHost program;
  auto& synth = program.Make<Zarvine>();
  const ScratchFolder samples;
  UseEverything(synth, samples.Path());
  synth.arpLink[1] = 0;
  for (const int slot : {kSlotArpOn, kSlotSolo}) {
    synth.SendParameterValueFromUI(ParamIndex::Block(0, slot), 1);
  }
  std::vector<uint8_t> state;
  ASSERT_TRUE(synth.HostSaveState(state));
  const auto host = Make();
  for (const bool isOpen : {false, true}) {
    if (isOpen) host->OpenEditor(display.MakeWindow(0, 0, 900, 600));
    ASSERT_TRUE(host->Restore(state));
    host->Render(4800);
    Wait({host.get()}, [&, ticks = 0]() mutable { return ++ticks > 50; });
    EXPECT_EQ(host->changes, 0) << isOpen;
    EXPECT_TRUE(host->moved.empty()) << isOpen;
  }
  host->Set(ParamIndex::Block(0, kSlotArpOn), 0);
  host->Render(512);
  EXPECT_TRUE(Wait({host.get()}, [&] { return host->changes > 0; })) << "the other one follows";
  EXPECT_EQ(host->Describe(ParamIndex::Block(1, kSlotArpOn)).value, 0);
}

// Some make a new window of another size.
TEST_P(ModuleEditorTest, HostsMayCloseAnEditorThatAsksForAnotherSize) {
  const auto host = Make();
  const ModuleHost::Size size = host->EditorSize();
  const auto open = [&] {
    const uint32_t window = display.MakeWindow(0, 0, size.width, size.height);
    ASSERT_TRUE(host->OpenEditor(window));
    ASSERT_TRUE(Wait({host.get()}, [&] { return IsShown(display.Picture(window)); }));
  };
  open();
  bool isAsked = false;
  host->whenTold = [&] {
    isAsked = true;
    host->CloseEditor();
  };
  display.MoveTo(size.width - 4, size.height - 4);
  display.Press();
  display.MoveBy(-200, -100);
  display.Release();
  EXPECT_TRUE(Wait({host.get()}, [&] { return isAsked; }));
  host->whenTold = [] {};
  open();
}

class Vst2EditorTest : public ModuleEditorTest {};
INSTANTIATE_TEST_SUITE_P(Formats, Vst2EditorTest, testing::Values(Format::Vst2), NameOf);

TEST_P(Vst2EditorTest, AHostThatSavesWhatMovesHearsWhatAPresetMoves) {
  Vst2Host host(48000, "Zarvine");
  host.name = "Audacity";
  const int cutoff = ParamIndex::Block(0, kSlotCutoff);
  for (int i = 0; i < host.ParameterCount(); ++i) {
    if (i != cutoff) host.Set(i, host.Describe(i).value);  // the host knows the others
  }
  const uint32_t window = display.MakeWindow(0, 0, 900, 600);
  ASSERT_TRUE(host.OpenEditor(window));
  ASSERT_TRUE(Wait({&host}, [&] { return IsShown(display.Picture(window)); }));
  display.MoveTo(701, 37);  // "RESET"
  display.Press();
  display.Release();
  EXPECT_TRUE(Wait({&host}, [&] { return host.moved.contains(cutoff); }));
  EXPECT_EQ(host.moved.size(), 1u) << "thousands would stop its sound";
}

class Vst3EditorTest : public ModuleEditorTest {};
INSTANTIATE_TEST_SUITE_P(Formats, Vst3EditorTest, testing::Values(Format::Vst3), NameOf);

// Some hosts take the first size for the least of an editor that can be resized.
TEST_P(Vst3EditorTest, IsFixedWhileItAsksForLessThanItsFirstSize) {
  Vst3Host host(48000, "Zarvine");
  const ModuleHost::Size size = host.EditorSize();
  const uint32_t window = display.MakeWindow(0, 0, size.width, size.height);
  ASSERT_TRUE(host.OpenEditor(window));
  ASSERT_TRUE(Wait({&host}, [&] { return IsShown(display.Picture(window)); }));
  std::vector<bool> canResize;
  std::vector<std::future<std::vector<uint8_t>>> saves;  // as some do before they answer
  host.whenTold = [&] {
    canResize.push_back(host.View().CanResize() == iplug::vst3::kOk);
    saves.push_back(std::async(std::launch::async, [&] { return host.Save(); }));
    EXPECT_EQ(saves.back().wait_for(std::chrono::seconds(5)), std::future_status::ready);
  };
  display.MoveTo(size.width - 4, size.height - 4);
  display.Press();
  display.MoveBy(-200, -100);
  display.Release();
  EXPECT_TRUE(Wait({&host}, [&] { return canResize.size() == 2; }));
  EXPECT_EQ(canResize, (std::vector{false, true}));
}

// Hosts load projects on threads of their own, while their windows live on.
TEST_P(ModuleEditorTest, InstancesComeAndGoOnOtherThreads) {
  const auto shown = Make();
  const uint32_t window = display.MakeWindow(0, 0, 900, 600);
  ASSERT_TRUE(shown->OpenEditor(window));
  const std::vector<uint8_t> state = shown->Save();
  std::atomic<bool> done{false};
  std::thread loader([&] {
    for (int i = 0; i < 10; ++i) {
      const auto host = Make();
      EXPECT_TRUE(host->Restore(state));
      host->Note(60, 100);
      EXPECT_GT(host->Render(2400).Rms(0), 0.001);
    }
    done = true;
  });
  while (!done) shown->Idle();
  loader.join();
  EXPECT_TRUE(Wait({shown.get()}, [&] { return IsShown(display.Picture(window)); }));
}

}  // namespace
}  // namespace zarvine
