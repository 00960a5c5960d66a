// The history without an instrument.
#include "persistence/HistoryTarget.h"

#include <gtest/gtest.h>

#include "persistence/History.h"
#include "persistence/ProjectEdit.h"
#include "plugin/PluginInfo.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {
namespace {

// Holds what a history is about, and an arrangement that gets longer with each gesture.
class InstrumentStandIn : public HistoryTarget {
 public:
  InstrumentStandIn() {
    now.params.resize(kParameters);
    history.Reset();
  }
  int ParamCount() const override { return int(now.params.size()); }
  double ParamValue(int param) const override { return now.params[size_t(param)]; }
  SongTempo Tempo() const override { return tempo; }
  EditableState GetEditableState() const override { return now; }
  bool IsLoading() const override { return loading; }

  void SetSample(int o, const std::string& path) override { now.samplePaths[size_t(o)] = path; }
  void SetShape(int o, int lfo, const std::vector<ShapePoint>& points, bool mirror) override {
    now.shapes[size_t(o)][size_t(lfo + 1)] = {points, mirror};
  }
  void SetParam(int param, double value) override { now.params[size_t(param)] = value; }
  void SetLink(int source, int param, double depth) override {
    now.links.erase({source, param});
    if (depth != 0) now.links[{source, param}] = depth;
  }
  void SetExtras(int o, const SectionExtras& extras) override { now.extras[size_t(o)] = extras; }
  void SetSetup(const Setup& setup) override { now.setup = setup; }
  void SetTempo(const SongTempo& next) override { tempo = next; }
  void SetMacroName(int, const std::string&) override {}
  void SetProject(const ProjectSnapshot& target) override { project = target; }

  void OnGestureBegins(int) override {}
  void OnGestureEnds(int) override {
    const ProjectSnapshot before = project;
    project.length += 1;
    history.RecordProjectEdit(before, project, true);
  }
  void OnGestureSettled(bool) override {}
  void EndArrangementEdits() override {}
  void OnStepEnds() override {}
  void OnStepsChanged() override {}
  void OnEdited() override { edited = true; }
  void OnRestored() override {}

  EditableState now;
  SongTempo tempo;
  ProjectSnapshot project;
  bool loading = false, edited = false;
  History history{*this};
};

TEST(HistoryTarget, WhatTheArrangementRecordsOfAGestureIsTheSameStep) {
  InstrumentStandIn synth;
  const float length = synth.project.length;
  synth.history.OpenParamGroup(1);
  synth.now.params[1] = 5;
  synth.history.RecordParamChange(1, true);
  synth.history.CommitParamGroup();
  EXPECT_EQ(synth.history.UndoStack().size(), 1u);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(synth.now.params[1], 0);
  EXPECT_EQ(synth.project.length, length);
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_EQ(synth.now.params[1], 5);
  EXPECT_EQ(synth.project.length, length + 1);
}

TEST(HistoryTarget, OneStepBringsBackAllThatAnActionChanged) {
  InstrumentStandIn synth;
  synth.SetLink(2, 1, 0.5);
  synth.history.RecordCompoundEdit([&] {
    synth.now.params[2] = 7;
    synth.SetLink(2, 1, 0);
    synth.SetLink(3, 1, -1);
    synth.SetSample(4, "bell.wav");
    synth.SetExtras(6, {.noteHighlight = true});
  });
  EXPECT_TRUE(synth.edited);
  const auto links = synth.now.links;
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(synth.now.params[2], 0);
  EXPECT_EQ(synth.now.links, (std::map<std::pair<int, int>, double>{{{2, 1}, 0.5}}));
  EXPECT_EQ(synth.now.samplePaths[4], "");
  EXPECT_FALSE(synth.now.extras[6].noteHighlight);
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_EQ(synth.now.links, links);
  EXPECT_EQ(synth.now.samplePaths[4], "bell.wav");
}

TEST(HistoryTarget, ATempoIsAStepWithoutWhatAutomationMovesMeanwhile) {
  InstrumentStandIn synth;
  synth.history.RecordTempoEdit([&] {
    synth.tempo.bpm = 90;
    synth.now.params[1] = 5;
  });
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(synth.tempo.bpm, 120);
  EXPECT_EQ(synth.now.params[1], 5);
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_EQ(synth.tempo.bpm, 90);
}

TEST(HistoryTarget, WhatLoadsIsNoEditButWhatTheNextOneStartsFrom) {
  InstrumentStandIn synth;
  synth.loading = true;
  synth.now.params[0] = 3;
  synth.history.RecordParamChange(0, true);
  synth.loading = false;
  EXPECT_FALSE(synth.history.CanUndo());
  synth.now.params[0] = 4;
  synth.history.RecordParamChange(0, true);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(synth.now.params[0], 3);
}

}  // namespace
}  // namespace zarvine
