#include "persistence/Autosave.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>

#include <cmath>
#include <random>

#include "persistence/History.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/EditorRequests.h"
#include "plugin/OfflineRender.h"
#include "plugin/Zarvine.h"
#include "support/Damage.h"
#include "support/FullDisk.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

constexpr int64_t kSecond = 1000 * kMillisecond;

class AutosaveTest : public testing::Test {
 protected:
  const UserFolder user;
  const std::string path = user / "autosave.preset";

  static std::unique_ptr<TestHost> Start() {
    return std::make_unique<TestHost>(iplug::Deliverable::Standalone, 48000, 4096);
  }
  bool Exists() const { return std::filesystem::exists(path); }
};

TEST_F(AutosaveTest, WaitsForFiveMinutesAndForAPause) {
  FakeClock clock;
  const auto host = Start();
  host->Make<Zarvine>();
  clock.Advance(299 * kSecond);
  EXPECT_FALSE(Exists());
  clock.Advance(2 * kSecond);
  EXPECT_TRUE(Exists());

  std::filesystem::remove(path);
  host->Note(60, 100);
  host->Render(4800);
  clock.Advance(1200 * kSecond);
  host->Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kNoteOff, 0, 60, 0));
  host->Render(4800);  // it still fades
  clock.Advance(20 * kSecond);
  host->Render(48000);
  clock.Advance(14 * kSecond);
  EXPECT_FALSE(Exists());
  clock.Advance(2 * kSecond);
  EXPECT_TRUE(Exists());
}

// The file of the last autosave may be hours old while somebody plays on.
TEST_F(AutosaveTest, ACrashCostsNoMoreThanTheLastSeconds) {
  const int volume = ParamIndex::Block(0, kSlotVolume);
  const auto turn = [&](Zarvine& synth, double value) {
    synth.SendParameterValueFromUI(volume, synth.GetParam(volume)->Normalize(value));
  };
  const auto host = Start();
  Zarvine& synth = host->Make<Zarvine>();
  FakeClock clock;
  synth.WriteAutosave();
  host->Note(60, 100);
  host->Render(4800);
  for (const double value : {20, 30, 40}) {
    turn(synth, value);
    clock.Advance(11 * kSecond);
    synth.AwaitRescue();
  }
  {
    const auto next = Start();  // nobody closed the first
    Zarvine& again = next->Make<Zarvine>();
    EXPECT_DOUBLE_EQ(again.ParamValue(volume), 40);
    EXPECT_TRUE(again.stateModified);
    turn(again, 50);
    clock.Advance(100 * kMillisecond);
    again.WriteAutosave();
    clock.Advance(11 * kSecond);
    again.AwaitRescue();
    EXPECT_EQ(ReadFile(user / "autosave.rescue.preset"), "") << "nothing changed since";
  }
  WriteFile(user / "autosave.rescue.preset", "damaged");
  EXPECT_DOUBLE_EQ(Start()->Make<Zarvine>().ParamValue(volume), 50);
}

TEST_F(AutosaveTest, AfterACrashTheNextStartKnowsWhatItWasSavedAs) {
  const auto host = Start();
  Zarvine& synth = host->Make<Zarvine>();
  FakeClock clock;
  ASSERT_TRUE(synth.presetLibrary.SavePresetAs("Old"));
  clock.Advance(11 * kSecond);
  synth.AwaitRescue();
  ASSERT_TRUE(synth.presetLibrary.SavePresetAs("New"));
  clock.Advance(kSecond / 10);
  synth.AwaitRescue();
  EXPECT_EQ(Start()->Make<Zarvine>().presetLibrary.CurrentName(), "New");
}

// It would do so at every start.
TEST_F(AutosaveTest, ASoundThatEndsTheProgramAtOnceIsPutAside) {
  FakeClock clock;
  const int volume = ParamIndex::Block(0, kSlotVolume);
  const auto volumeOf = [&](TestHost& host) { return host.Make<Zarvine>().ParamValue(volume); };
  {
    const auto host = Start();
    Zarvine& synth = host->Make<Zarvine>();
    synth.GetParam(volume)->Set(42);
    synth.WriteAutosave();
  }
  std::vector<std::unique_ptr<TestHost>> crashed;  // nobody closed them
  for (int i = 0; i < 2; ++i) EXPECT_EQ(volumeOf(*crashed.emplace_back(Start())), 42);
  EXPECT_NE(volumeOf(*crashed.emplace_back(Start())), 42) << "it was something else";
  {
    const auto host = Start();
    EXPECT_NE(volumeOf(*host), 42);
    Zarvine& synth = static_cast<Zarvine&>(host->Plugin());
    EXPECT_FALSE(Exists());
    clock.Advance(100 * kMillisecond);
    EXPECT_NE(synth.requests.TakeNotice().find(user / "autosave.fxp"), std::string::npos);
    EXPECT_TRUE(synth.presetLibrary.LoadPresetFile(user / "autosave.fxp"));
    EXPECT_EQ(synth.ParamValue(volume), 42);
    synth.WriteAutosave();
  }
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(volumeOf(*crashed.emplace_back(Start())), 42) << "they ended later";
    clock.Advance(11 * kSecond);
  }
}

TEST_F(AutosaveTest, BelongsToTheApplicationAlone) {
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  synth.WriteAutosave();
  EXPECT_FALSE(Exists());
}

TEST_F(AutosaveTest, TheNextStartPlaysOn) {
  const auto first = Start();
  Zarvine& synth = first->Make<Zarvine>();
  std::filesystem::create_directories(user / "Recorded");
  UseEverything(synth, user / "Recorded");
  synth.WriteAutosave();
  const auto next = Start();  // nobody closed the first
  Zarvine& again = next->Make<Zarvine>();
  std::vector<uint8_t> before, after;
  ASSERT_TRUE(synth.HostSaveState(before) && again.HostSaveState(after));
  EXPECT_TRUE(before == after);
  for (TestHost* host : {first.get(), next.get()}) host->Note(60, 100, 0, 12000);
  const Sound sound = first->Render(24000);
  EXPECT_GT(sound.Peak(), 0.01);
  EXPECT_TRUE(next->Render(24000).channels == sound.channels);
}

TEST_F(AutosaveTest, AnUnsavedSoundIsStillUnsavedAfterARestart) {
  for (const bool modified : {true, false}) {
    const auto host = Start();
    Zarvine& synth = host->Make<Zarvine>();
    synth.stateModified = modified;
    synth.WriteAutosave();
    EXPECT_EQ(Start()->Make<Zarvine>().stateModified, modified);
  }
  std::filesystem::permissions(user / "settings.ini", std::filesystem::perms::owner_read);
  EXPECT_TRUE(Start()->Make<Zarvine>().stateModified);  // the mark may be an old one
}

TEST_F(AutosaveTest, ARecordingThatStillRunsIsSavedAtTheEnd) {
  auto host = Start();
  host->Make<Zarvine>().RecordLiveOutput();
  host->Note(60, 100);
  host->Render(4800);
  host.reset();
  EXPECT_FALSE(std::filesystem::is_empty(user / "Recorded"));
}

TEST_F(AutosaveTest, QuittingSavesOrAsks) {
  const auto host = Start();
  Zarvine& synth = host->Make<Zarvine>();
  TestEditor editor(synth);
  int quits = 0;
  const auto quit = [&] { ++quits; };
  synth.RecordLiveOutput();
  host->Note(60, 100);
  host->Render(4800);
  {
    const FullDisk full(1000);
    synth.OnQuitRequested(quit);
    EXPECT_TRUE(editor.Graphics().GetMessageBox().Text().starts_with("The recording"));
  }
  editor.AnswerBox(iplug::igraphics::kResultYes);  // there is room again
  EXPECT_EQ(quits, 1);
  EXPECT_FALSE(std::filesystem::is_empty(user / "Recorded"));
  {
    const FullDisk full(1000);
    synth.OnQuitRequested(quit);
    synth.OnQuitRequested(quit);  // an impatient second click asks no second time
  }
  EXPECT_EQ(quits, 1);
  editor.AnswerBox(iplug::igraphics::kResultNo);
  EXPECT_EQ(quits, 1);
  EXPECT_FALSE(editor.Graphics().GetMessageBox().IsOpen());
}

TEST_F(AutosaveTest, QuittingWhileASongIsRenderedAsks) {
  const auto host = Start();
  Zarvine& synth = host->Make<Zarvine>();
  TestEditor editor(synth);
  int quits = 0;
  const auto quit = [&] { ++quits; };
  OfflineRenderJob job;
  job.endBeat = 10'000;
  job.path = user / "song.wav";
  ASSERT_TRUE(synth.StartOfflineRender(job));
  synth.OnQuitRequested(quit);
  editor.AnswerBox(iplug::igraphics::kResultNo);
  EXPECT_EQ(quits, 0);
  EXPECT_TRUE(synth.offlineRender.active);
  synth.OnQuitRequested(quit);
  editor.AnswerBox(iplug::igraphics::kResultYes);
  EXPECT_EQ(quits, 1);
  EXPECT_FALSE(std::filesystem::exists(user / "song.wav"));
}

// A process dies while it saves without end; whatever is there then is whole.
TEST_F(AutosaveTest, SurvivesTheEndOfTheProgramAtAnyMoment) {
  const int volume = ParamIndex::Block(0, kSlotVolume);
  const auto host = Start();
  Zarvine& synth = host->Make<Zarvine>();
  synth.GetParam(volume)->Set(42);
  synth.WriteAutosave();
  for (int i = 0; i < 5; ++i) {
    const pid_t child = fork();
    if (child == 0) {
      for (;;) synth.WriteAutosave();
    }
    usleep(useconds_t(3000 + 4700 * i));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    EXPECT_EQ(Start()->Make<Zarvine>().ParamValue(volume), 42);
  }
}

TEST_F(AutosaveTest, KeepsTheOldFileWhenTheDiskIsFull) {
  FakeClock clock;
  const auto host = Start();
  Zarvine& synth = host->Make<Zarvine>();
  synth.WriteAutosave();
  const std::string before = ReadFile(path);
  synth.SendParameterValueFromUI(kParamMasterVolume,
                                 synth.GetParam(kParamMasterVolume)->Normalize(0.5));
  {
    const FullDisk full(100'000);
    synth.WriteAutosave();
    clock.Advance(11 * kSecond);
    synth.AwaitRescue();
  }
  EXPECT_EQ(ReadFile(path), before);
  clock.Advance(11 * kSecond);
  synth.AwaitRescue();
  EXPECT_EQ(Start()->Make<Zarvine>().ParamValue(kParamMasterVolume), 0.5);  // after a crash
}

// ZARVINE_STEPS sets how many files are damaged, and how.
TEST_F(AutosaveTest, DamageDoesNoHarm) {
  const auto host = Start();
  Zarvine& synth = host->Make<Zarvine>();
  synth.WriteAutosave();
  const std::string whole = ReadFile(path);
  const char* const wanted = std::getenv("ZARVINE_STEPS");
  const int steps = wanted ? std::atoi(wanted) : 50;
  std::mt19937 random{unsigned(steps)};
  for (int step = 0; step < steps; ++step) {
    const std::string damaged = Damaged(whole, 120, random);  // the last words
    WriteFile(path, damaged);
    synth.ReadAutosave();
    EXPECT_EQ(ReadFile(path), damaged);
    host->Note(60, 100, 0, 200);
    for (const auto& channel : host->Render(512).channels) {
      for (double sample : channel) ASSERT_TRUE(std::isfinite(sample)) << step;
    }
  }
}

TEST_F(AutosaveTest, TrustsItsLastWordsOnlyWhenTheyAreSound) {
  const int blend = ParamIndex::Block(2, kSlotBlend), spectral = ParamIndex::PerOscSpectralBlend(2);
  {
    const auto host = Start();
    Zarvine& synth = host->Make<Zarvine>();
    synth.GetParam(blend)->Set(7.5);
    synth.GetParam(spectral)->Set(3);
    synth.WriteAutosave();
  }
  const std::string file = ReadFile(path);
  const size_t state = file.size() - 108;
  ASSERT_EQ(file.substr(state, 4), "ASBL");
  std::string other = file;
  other[state + 12 + 4 * 2] = 5;                    // spectral
  other[state + 44 + 8 * 2 + 6] = 0x10;             // 7.5 becomes 4
  std::string first = other.substr(0, state + 44);  // as the first version wrote it
  first[state + 4] = 1;
  std::string wrong = other;
  wrong[state + 12] = 9;
  const struct {
    const char* what;
    std::string content;
    double blend, spectral;
  } cases[] = {{"as written", file, 7.5, 3},
               {"another end", other, 4, 5},
               {"an older end", first, 7.5, 5},
               {"a value out of range", wrong, 7.5, 3},
               {"no end", file.substr(0, state), 7.5, 3},
               {"no state", "rubbish", 0, 0},
               {"nothing", "", 0, 0}};
  for (const auto& [what, content, blendValue, spectralValue] : cases) {
    SCOPED_TRACE(what);
    WriteFile(path, content);
    const auto host = Start();
    Zarvine& synth = host->Make<Zarvine>();
    EXPECT_EQ(synth.ParamValue(blend), blendValue);
    EXPECT_EQ(synth.ParamValue(spectral), spectralValue);
    EXPECT_FALSE(synth.history.CanUndo());
  }
}

// Somebody goes back to an older version: the newer one's work must outlast the next autosave.
TEST_F(AutosaveTest, KeepsWhatItCannotRead) {
  WriteFile(path, "of a newer version");
  const auto host = Start();
  host->Make<Zarvine>().WriteAutosave();
  EXPECT_EQ(ReadFile(user / "autosave.refused.preset"), "of a newer version");
}

}  // namespace
}  // namespace zarvine
