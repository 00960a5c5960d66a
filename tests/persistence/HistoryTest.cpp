#include "persistence/History.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <cmath>

#include "engine/ZarvineDSP.h"
#include "framework/media/WavFile.h"
#include "media/OscillatorMedia.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

constexpr int kVolume = ParamIndex::Block(0, kSlotVolume);
constexpr int kCutoff = ParamIndex::Block(2, kSlotCutoff);

class HistoryTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  FakeClock clock;

  void Turn(int param, double value) {
    synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(value));
  }
  void Drag(int param, std::initializer_list<double> values) {
    synth.BeginInformHostOfParamChangeFromUI(param);
    for (double value : values) Turn(param, value);
    synth.EndInformHostOfParamChangeFromUI(param);
  }
  int Steps() const { return int(synth.history.UndoStack().size()); }
  double Value(int param) const { return synth.ParamValue(param); }
  double Default(int param) const { return synth.GetParam(param)->Default(); }
};

TEST_F(HistoryTest, QuickTurnsOfOneKnobAreOneStep) {
  Turn(kVolume, 50);
  clock.Advance(399 * kMillisecond);
  Turn(kVolume, 40);
  clock.Advance(399 * kMillisecond);
  Turn(kVolume, 30);
  EXPECT_EQ(Steps(), 1);
  clock.Advance(400 * kMillisecond);
  Turn(kVolume, 20);
  Turn(kCutoff, 1000);
  Turn(kVolume, 10);
  EXPECT_EQ(Steps(), 4);
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(synth.history.Undo());
  EXPECT_DOUBLE_EQ(Value(kVolume), 30);
  EXPECT_EQ(Value(kCutoff), Default(kCutoff));
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Value(kVolume), Default(kVolume));
  EXPECT_FALSE(synth.history.Undo());
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(synth.history.Redo());
  EXPECT_DOUBLE_EQ(Value(kVolume), 10);
  EXPECT_FALSE(synth.history.Redo());
}

TEST_F(HistoryTest, TurningBackLeavesNothing) {
  Turn(kCutoff, 1000);
  clock.Advance(5000 * kMillisecond);
  Turn(kVolume, 50);
  Turn(kVolume, Default(kVolume));
  EXPECT_EQ(Steps(), 1);
  Turn(kVolume, 20);  // not into the old step of another knob
  EXPECT_EQ(Steps(), 2);
  synth.history.Undo();
  EXPECT_DOUBLE_EQ(Value(kCutoff), 1000);

  Drag(kVolume, {10, 90, Default(kVolume)});
  EXPECT_EQ(Steps(), 1);
}

TEST_F(HistoryTest, AKnobAndThoseThatFollowItAreOneStep) {
  const auto turnBoth = [&](double value) {
    Turn(kVolume, value);
    synth.history.RecordFollowers(kVolume, [&] {
      for (int o = 1; o < kOscillators; ++o) Turn(ParamIndex::Block(o, kSlotVolume), value);
    });
  };
  Turn(kCutoff, 1000);
  turnBoth(40);
  turnBoth(30);
  EXPECT_EQ(Steps(), 2);
  turnBoth(Default(kVolume));
  EXPECT_EQ(Steps(), 1);
  Turn(kVolume, 20);
  clock.Advance(400 * kMillisecond);
  turnBoth(20);  // it stands there already
  EXPECT_EQ(Steps(), 3);
  synth.history.Undo();
  EXPECT_EQ(Value(ParamIndex::Block(7, kSlotVolume)), Default(kVolume));
  EXPECT_DOUBLE_EQ(Value(kVolume), 20);
}

TEST_F(HistoryTest, AGestureIsOneStepWithAllThatItMoves) {
  synth.BeginInformHostOfParamChangeFromUI(kVolume);
  EXPECT_EQ(synth.touchedParam, kVolume);
  for (int i = 0; i < 10; ++i) {
    Turn(kVolume, 10 + i);
    Turn(kCutoff, 500 + i);
    clock.Advance(1000 * kMillisecond);
  }
  EXPECT_FALSE(synth.history.CanUndo());
  synth.EndInformHostOfParamChangeFromUI(kVolume);
  EXPECT_EQ(synth.touchedParam, -1);
  EXPECT_EQ(Steps(), 1);
  host.calls.clear();
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Value(kVolume), Default(kVolume));
  EXPECT_EQ(Value(kCutoff), Default(kCutoff));
  using Call = TestHost::Call;
  EXPECT_EQ(host.calls.size(), 6u);
  EXPECT_EQ(host.calls[0], (Call{Call::BeginEdit, kCutoff}));
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_DOUBLE_EQ(Value(kCutoff), 509);
}

TEST_F(HistoryTest, FromPressToReleaseIsOneStep) {
  const int pan = ParamIndex::Block(0, kSlotPan);
  Turn(kVolume, 60);
  synth.OnPressBegins();
  for (int i = 0; i < 20; ++i) {  // no gesture: such as the two ends of a range that moves
    Turn(pan, i);
    Turn(kVolume, i);
  }
  Drag(kCutoff, {500, 900});
  synth.OnPressEnds();
  EXPECT_EQ(Steps(), 2);
  Turn(kVolume, 50);  // quickly, but by another move of the hand
  EXPECT_EQ(Steps(), 3);
  synth.history.Undo();
  synth.history.Undo();
  EXPECT_DOUBLE_EQ(Value(kVolume), 60);
  EXPECT_EQ(Value(kCutoff), Default(kCutoff));
  EXPECT_EQ(Value(pan), Default(pan));
  synth.history.Redo();
  EXPECT_DOUBLE_EQ(Value(kVolume), 19);
  EXPECT_NEAR(Value(kCutoff), 900, 1e-6);

  synth.OnPressBegins();  // there and back
  Turn(kVolume, 80);
  Turn(kVolume, 19);
  synth.OnPressEnds();
  EXPECT_EQ(Steps(), 2);
}

TEST_F(HistoryTest, HostsOnlyMoveWhatTheNextStepStartsFrom) {
  synth.HostSetParameter(kVolume, synth.GetParam(kVolume)->Normalize(25));
  clock.Advance(20 * kMillisecond);
  EXPECT_FALSE(synth.history.CanUndo());
  Turn(kVolume, 75);
  synth.history.Undo();
  EXPECT_DOUBLE_EQ(Value(kVolume), 25);
}

TEST_F(HistoryTest, KeepsTheLast256StepsAndOneFuture) {
  for (int i = 0; i < 257; ++i) Turn(i % 2 ? kVolume : kCutoff, 20 + i / 4.0);
  EXPECT_EQ(Steps(), 256);
  for (int i = 0; i < 256; ++i) ASSERT_TRUE(synth.history.Undo());
  EXPECT_FALSE(synth.history.Undo());
  EXPECT_DOUBLE_EQ(Value(kCutoff), 20);  // the first step is gone
  EXPECT_TRUE(synth.history.CanRedo());
  Turn(kVolume, 1);
  EXPECT_FALSE(synth.history.CanRedo());
  EXPECT_EQ(Steps(), 1);
}

TEST_F(HistoryTest, DrawnShapesComeBackWithTheirSound) {
  ZarvineDSP& engine = synth.engines[3];
  const auto before = engine.Shape(1).points;
  auto after = before;
  after[1].y = -0.5;
  engine.Shape(1).points = after;
  engine.Shape(1).RebuildTable();
  engine.Mirror(1) = true;
  synth.history.RecordShapeEdit({3, 1, before, after, false, true});
  synth.history.RecordShapeEdit({3, 1, after, after, true, true});
  EXPECT_EQ(Steps(), 1);
  synth.stateModified = false;  // saved
  synth.history.Undo();
  EXPECT_TRUE(synth.stateModified);
  EXPECT_EQ(engine.lfoShapes[1].Lookup(0.25), 1);
  EXPECT_FALSE(engine.lfos[1].mirror);
  synth.history.Redo();
  EXPECT_EQ(engine.lfoShapes[1].Lookup(0.25), -0.5);
  EXPECT_TRUE(engine.lfos[1].mirror);
}

TEST_F(HistoryTest, SamplesAreLoadedAgain) {
  const ScratchFolder folder;
  const std::vector<float> frames = {0.5f, -0.5f, 0.25f, 0.75f};
  for (const char* name : {"one.wav", "two.wav"}) {
    iplug::WavWriter file(folder / name, 22050, 2, iplug::WavWriter::Format::Float32);
    file.Write(frames.data(), name[0] == 'o' ? 1 : 2);
    ASSERT_TRUE(file.Close());
  }
  const auto length = [&] {
    const auto sample = synth.engines[5].sample.Get();
    return sample ? sample->Frames() : 0;
  };
  EXPECT_TRUE(synth.LoadOscillatorSample(5, folder / "one.wav"));
  EXPECT_TRUE(synth.LoadOscillatorSample(5, folder / "two.wav"));
  EXPECT_EQ(synth.engines[5].sample.Get()->data, (std::vector{0.0f, 0.5f}));
  EXPECT_EQ(synth.engines[5].sample.Get()->sampleRate, 22050);
  synth.history.Undo();
  EXPECT_EQ(length(), 1);
  synth.history.Undo();
  EXPECT_EQ(length(), 0);
  EXPECT_EQ(synth.media[5].Get()->samplePath, "");
  synth.history.Redo();
  EXPECT_EQ(length(), 1);
  EXPECT_FALSE(synth.LoadOscillatorSample(5, folder / "missing.wav"));
  EXPECT_TRUE(synth.media[5].Get()->sampleMissing);
  EXPECT_EQ(Steps(), 1);
}

// "Snap" moves the loop to where its ends don't click.
TEST_F(HistoryTest, ASnappedLoopComesBackWithOneStep) {
  std::vector<float> wave(1000);
  for (size_t i = 0; i < wave.size(); ++i) wave[i] = float(std::sin((double(i) - 5) * M_PI / 50));
  synth.engines[1].sample.Set(std::make_shared<SampleBuffer>(wave, 48000));
  const std::pair<int, double> loop[] = {
      {kSlotLoopStart, 0.2}, {kSlotLoopEnd, 0.7}, {kSlotLoopShift, 0.02}};
  for (const auto& [slot, value] : loop) synth.PasteParam(ParamIndex::Block(1, slot), value);
  const auto value = [&](int slot) { return synth.ParamValue(ParamIndex::Block(1, slot)); };

  synth.SendParameterValueFromUI(ParamIndex::Block(1, kSlotZeroCrossSnap), 1);
  EXPECT_EQ(value(kSlotLoopShift), 0);
  EXPECT_NEAR(value(kSlotLoopStart) * 999, 205, 1);
  EXPECT_NEAR(value(kSlotLoopEnd) * 999, 705, 1);
  ASSERT_TRUE(synth.history.Undo());
  for (const auto& [slot, before] : loop) EXPECT_EQ(value(slot), before) << slot;
  ASSERT_TRUE(synth.history.Redo());
  EXPECT_NEAR(value(kSlotLoopEnd) * 999, 705, 1);
}

TEST_F(HistoryTest, StepsOfALargeArrangementShareItsNotes) {
  ProjectSnapshot project;
  SeqItem item;
  item.length = 16;
  for (int i = 0; i < 100'000; ++i) item.notes.push_back({float(i) / 6250, 0.001f, i % 128, 100});
  project.tracks[0].items = {item};
  const size_t before = mallinfo2().uordblks;
  for (int i = 0; i < 60; ++i) {
    ProjectSnapshot next = project;
    std::vector<SeqNote>& notes = next.tracks[0].items[0].notes;
    notes.insert(notes.begin() + i * 1000, {float(i), 0.5f, 60, 90});
    synth.history.RecordProjectEdit(project, next, false);
    project = std::move(next);
  }
  EXPECT_LT(mallinfo2().uordblks - before, 30'000'000u);  // a copy has 2.4 million bytes
  EXPECT_EQ(synth.history.UndoStack().size(), 60u);
}

TEST_F(HistoryTest, ACompoundEditIsOneStep) {
  synth.RecordCompoundEdit([&] {
    Drag(kVolume, {10});
    Turn(kCutoff, 300);
    synth.PasteParam(kParamTune, 450);
    synth.engines[1].Shape(-1).points.pop_back();
    synth.engines[1].Mirror(-1) = true;
  });
  EXPECT_EQ(Steps(), 1);
  synth.RecordCompoundEdit([] {});
  EXPECT_EQ(Steps(), 1);
  EXPECT_EQ(synth.engines[1].drawnWave.points.size(), 4u);
  synth.history.Undo();
  EXPECT_EQ(Value(kVolume), Default(kVolume));
  EXPECT_EQ(Value(kParamTune), Default(kParamTune));
  EXPECT_EQ(synth.engines[1].drawnWave.points.size(), 5u);
  EXPECT_FALSE(synth.engines[1].mirrorWave);
}

TEST_F(HistoryTest, TheArrangementComesBackButNotItsTempo) {
  const auto submit = [&](const ProjectSnapshot& project) { synth.SubmitProject(project, 0); };
  const ProjectSnapshot before = synth.project;
  ProjectSnapshot dragged = before, after = before;
  dragged.tracks[2].items.resize(1);
  after.tracks[2].items.resize(1);
  after.tracks[2].items[0].start = 4;
  synth.history.RecordProjectEdit(before, dragged, true);
  EXPECT_TRUE(synth.history.CanUndo());
  EXPECT_EQ(Steps(), 0);
  synth.history.RecordProjectEdit(dragged, after, false);
  submit(after);
  EXPECT_EQ(Steps(), 1);

  synth.SetTempo(150);
  ProjectSnapshot faster = after;
  faster.tempo = 150;
  synth.history.RecordProjectEdit(after, faster, false);
  EXPECT_EQ(Steps(), 1);

  EXPECT_TRUE(synth.history.Undo());
  EXPECT_TRUE(synth.project.HasSameContent(before));
  EXPECT_EQ(synth.project.tempo, 150);
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_TRUE(synth.project.HasSameContent(after));
}

TEST_F(HistoryTest, AnOpenEditOfTheArrangementEndsBeforeUndo) {
  const ProjectSnapshot before = synth.project;
  ProjectSnapshot after = before;
  after.length = 32;
  Turn(kVolume, 10);
  synth.history.Undo();
  synth.SubmitProject(after, 0);
  synth.history.RecordProjectEdit(before, after, true);
  EXPECT_FALSE(synth.history.CanRedo());
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(synth.project.length, before.length);
  EXPECT_TRUE(synth.history.CanRedo());
  EXPECT_FALSE(synth.history.CanUndo());

  // With a knob in the hand it joins the gesture's step.
  synth.BeginInformHostOfParamChangeFromUI(kVolume);
  Turn(kVolume, 20);
  synth.SubmitProject(after, 0);
  synth.history.RecordProjectEdit(before, after, false);
  synth.EndInformHostOfParamChangeFromUI(kVolume);
  EXPECT_EQ(Steps(), 1);
  synth.history.Undo();
  EXPECT_EQ(synth.project.length, before.length);
  EXPECT_EQ(Value(kVolume), Default(kVolume));
}

TEST_F(HistoryTest, AStateEndsIt) {
  std::vector<uint8_t> state;
  ASSERT_TRUE(host.Plugin().HostSaveState(state));
  Turn(kVolume, 10);
  ASSERT_TRUE(host.Plugin().HostLoadState(state.data(), state.size()));
  clock.Advance(20 * kMillisecond);
  EXPECT_FALSE(synth.history.CanUndo());
  Turn(kVolume, 20);
  synth.history.Undo();
  EXPECT_EQ(Value(kVolume), Default(kVolume));
}

}  // namespace
}  // namespace zarvine
