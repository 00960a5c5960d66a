#include "ui/oscillator/CustomWaveEditor.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

class CustomWaveEditorTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
  const int wave = ParamIndex::Block(0, kSlotWaveform);
  CustomWaveEditor& editor = *synth.editor->customWaveEditor;

  CustomWaveEditorTest() {
    synth.SendParameterValueFromUI(wave, synth.GetParam(wave)->Normalize(kWaveCustom));
    synth.history.Reset();
    window.Click(TestEditor::CentreOf(window.Find(kTagWavePencil)));
  }
  TestEditor::Point At(double position, double value) const {
    WaveEditorView view;
    const IRECT& r = editor.mRECT;
    view.plot = {r.L + 45, r.T + 50, r.R - 65, r.B - 65};
    return {view.ToX(position), view.ToY(value)};
  }
  TestEditor::Point Button(float x) const { return {editor.mRECT.L + x, editor.mRECT.T + 20}; }
  void Drag(TestEditor::Point from, TestEditor::Point to, IMouseMod mod = {.L = true}) {
    window.Press(from, mod);
    window.Drag({(from.x + to.x) / 2, (from.y + to.y) / 2}, mod);
    window.Drag(to, mod);
    window.Release(to, mod);
  }
  const ShapePoints& Points() { return synth.engines[0].drawnWave.points; }
  const float line = 114, pencil = 50;  // the tools
};

TEST_F(CustomWaveEditorTest, LinesSnapAndTakeThePlaceOfWhatWasThere) {
  ASSERT_FALSE(editor.IsHidden());
  window.Click(Button(line));
  Drag(At(0.30, 0.4), At(0.70, -0.4));
  const ShapePoints expected = {{0, 0},           {0.25, 1},  {0.3125, 0.375},
                                {0.6875, -0.375}, {0.75, -1}, {1, 0}};
  EXPECT_EQ(Points(), expected);
  EXPECT_EQ(synth.history.UndoStack().size(), 1u);

  Drag(At(0.30, 0.45), At(0.70, 0.45), {.L = true, .C = true});  // exactly there
  EXPECT_TRUE(std::any_of(Points().begin(), Points().end(), [](const ShapePoint& point) {
    return std::fabs(point.x - 0.30) < 1e-3 && std::fabs(point.y - 0.45) < 1e-2;
  }));
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Points(), expected);
}

TEST_F(CustomWaveEditorTest, ResetAndDoneAreOneStep) {
  const ShapePoints plain = Points();
  Drag(At(0.25, 1), At(0.25, 0.5));
  const ShapePoints drawn = Points();
  EXPECT_NE(drawn, plain);
  const IRECT& r = editor.mRECT;
  window.Click({r.R - 125, r.B - 20});
  EXPECT_EQ(Points(), plain);
  window.Click({r.R - 40, r.B - 20});
  EXPECT_TRUE(editor.IsHidden());
  EXPECT_EQ(synth.history.UndoStack().size(), 2u);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Points(), drawn);
}

TEST_F(CustomWaveEditorTest, TheEndsStayAndOtherPointsGo) {
  for (const double position : {0.0, 1.0, 0.25}) {
    window.Click(At(position, position == 0.25 ? 1 : 0), {.R = true});
  }
  EXPECT_EQ(Points(), (ShapePoints{{0, 0}, {0.5, 0}, {0.75, -1}, {1, 0}}));
  window.DoubleClick(At(0.5, 0));
  EXPECT_EQ(Points(), (ShapePoints{{0, 0}, {0.75, -1}, {1, 0}}));
}

TEST_F(CustomWaveEditorTest, AQuickPencilLeavesNoGapsAndTheNoteSoundsAsDrawn) {
  window.Click(Button(pencil));
  window.Press(At(0, 0.8));
  for (const double position : {0.1, 0.3, 0.45, 0.5}) window.Drag(At(position, 0.8));
  for (const double position : {0.51, 0.7, 0.9, 1.0}) window.Drag(At(position, -0.6));
  window.Release(At(1, -0.6));
  const CustomShape& shape = synth.engines[0].drawnWave;
  for (double x = 0.04; x < 0.97; x += 0.01) {
    if (std::fabs(x - 0.5) < 0.04) continue;
    EXPECT_NEAR(shape.Lookup(x), x < 0.5 ? 0.75 : -0.625, 1e-6) << x;  // on the grid
  }

  synth.engines[0].dcBlocker = false;  // it bends long levels
  host.Note(57, 127);                  // 220 Hz
  host.Render(24000);
  const Sound sound = host.Render(4800);
  const double period = 48000 / 220.0;
  double best = 0;  // how alike a period of the sound and the shape are, at the best start
  for (int start = 0; start < int(period); ++start) {
    double both = 0, heard = 0, drawn = 0;
    for (int i = 0; i < int(period); ++i) {
      const double x = sound.channels[0][size_t(start + i)], y = shape.Lookup(i / period);
      both += x * y;
      heard += x * x;
      drawn += y * y;
    }
    best = std::max(best, both / std::sqrt(heard * drawn));
  }
  EXPECT_GT(best, 0.98);
}

// Else it would go on drawing what nobody hears.
TEST_F(CustomWaveEditorTest, ClosesWhenAnUndoTakesItsWaveAway) {
  for (const int lfo : {-1, 1}) {
    const int param = lfo < 0 ? wave : ParamIndex::Block(0, LfoSlot(lfo, kLfoWave));
    const auto set = [&](int to) {
      synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(to));
    };
    set(kWaveSine);
    synth.history.Reset();
    set(kWaveCustom);
    synth.editor->ShowWaveEditor(0, lfo);
    const ShapePoints plain = synth.engines[0].Shape(lfo).points;
    Drag(At(0.25, 1), At(0.25, 0.5));
    const ShapePoints drawn = synth.engines[0].Shape(lfo).points;
    EXPECT_TRUE(synth.history.Undo());
    EXPECT_FALSE(editor.IsHidden()) << "only the line has gone";
    EXPECT_TRUE(synth.history.Undo());
    EXPECT_TRUE(editor.IsHidden());
    EXPECT_EQ(int(synth.ParamValue(param)), kWaveSine);
    EXPECT_EQ(synth.engines[0].Shape(lfo).points, plain);
    EXPECT_TRUE(synth.history.Redo() && synth.history.Redo());
    EXPECT_EQ(synth.engines[0].Shape(lfo).points, drawn);
  }
}

TEST_F(CustomWaveEditorTest, ZoomStaysWhereThePointerIs) {
  const TestEditor::Point place = At(0.25, 1);
  for (int i = 0; i < 3; ++i) {
    editor.OnMouseWheel(place.x, place.y, {.C = true}, 1);
  }
  EXPECT_EQ(editor.HintIdAt(place.x, place.y), 50008);  // the point is still there
}

TEST(ShapeEdits, AMirroredWaveRunsBackwards) {
  const ShapePoints points = {
      {0, 0.1, 0.5}, {0.2, 1, -0.3, true}, {0.2, -1}, {0.7, 0.4, 1}, {1, 0}};
  CustomShape before, after;
  before.points = points;
  after.points = Mirrored(points);
  for (const double x : {0.05, 0.3, 0.5, 0.9}) {
    EXPECT_NEAR(after.Evaluate(1 - x), before.Evaluate(x), 1e-9) << x;
  }
}

}  // namespace
}  // namespace zarvine
