#include "ui/oscillator/WaveformMarkerControl.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "dsp/SampleSlot.h"
#include "engine/ZarvineDSP.h"
#include "media/OscillatorMedia.h"
#include "persistence/History.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

class WaveformMarkerTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};

  WaveformMarkerTest() {
    std::vector<float> data(4800);
    for (size_t i = 0; i < data.size(); ++i) data[i] = i % 96 < 48 ? -0.5f : 0.5f;
    synth.SetOscillatorSample(0, {{}, std::make_shared<const SampleBuffer>(data, 48000)});
    Set(kSlotWaveform, kWaveSample);
    Set(kSlotSampleLoop, 1);
    Set(kSlotLoopStart, 0.3);
    Set(kSlotLoopEnd, 0.7);
    synth.history.Reset();
    window.Advance(40);
  }
  void Set(int slot, double plain) {
    synth.SendParameterValueFromUI(ParamIndex::Block(0, slot),
                                   synth.GetParam(ParamIndex::Block(0, slot))->Normalize(plain));
  }
  double Value(int slot) const { return synth.ParamValue(ParamIndex::Block(0, slot)); }
  // Drags by a part of the display: at the usual gearing a marker goes 0.4 of the way.
  void Drag(double place, float below, double way) {
    const IRECT& r = synth.editor->oscillatorDisplays[0]->mRECT;
    const TestEditor::Point from{r.L + r.Width() * float(place), r.B + below};
    window.Press(from);
    for (int i = 1; i <= 10; ++i) {
      window.Drag({from.x + r.Width() * float(way) * float(i) / 10, from.y});
    }
    window.Release({from.x + r.Width() * float(way), from.y});
  }
};

TEST_F(WaveformMarkerTest, MarkersMoveTheLoopInOneStep) {
  Drag(0.3, -3, 0.25);
  EXPECT_NEAR(Value(kSlotLoopStart), 0.4, 0.001);
  Drag(0.7, -3, 0.25);
  EXPECT_NEAR(Value(kSlotLoopEnd), 0.8, 0.001);
  EXPECT_EQ(synth.history.UndoStack().size(), 2u);

  Set(kSlotSampleReverse, 1);  // mirrored, and so is the way
  Drag(0.2, -3, 0.25);
  EXPECT_NEAR(Value(kSlotLoopEnd), 0.7, 0.001);
}

TEST_F(WaveformMarkerTest, BackwardsTheStartStandsWhereAOneShotBegins) {
  Set(kSlotSampleLoop, 0);
  Set(kSlotSampleReverse, 1);
  Drag(0, -3, 0.25);
  EXPECT_NEAR(Value(kSlotPhase), 0.9 * 360, 0.5);
  Drag(0.1, -3, 10);
  EXPECT_GT(Value(kSlotPhase), 0) << "where it would begin at the other end";
}

TEST_F(WaveformMarkerTest, AShiftGoesIntoTheEndsBeforeTheyMove) {
  Set(kSlotLoopShift, 0.1);
  Drag(0.4, -3, 0.25);
  EXPECT_NEAR(Value(kSlotLoopShift), 0, 1e-9);
  EXPECT_NEAR(Value(kSlotLoopStart), 0.5, 0.001);
  EXPECT_NEAR(Value(kSlotLoopEnd), 0.8, 0.001);
  synth.history.Undo();
  EXPECT_NEAR(Value(kSlotLoopShift), 0.1, 1e-9);
  EXPECT_NEAR(Value(kSlotLoopStart), 0.3, 1e-9);
}

TEST_F(WaveformMarkerTest, TheRegionStaysInsideTheSampleAndFollowsTheHandOnZeroCrossingsToo) {
  Drag(0.5, 10, 0.125);  // twice as fast: its range is twice the sample
  EXPECT_NEAR(Value(kSlotLoopShift), 0.1, 0.001);
  Drag(0.6, 10, 5);
  EXPECT_NEAR(Value(kSlotLoopEnd) + Value(kSlotLoopShift), 1, 0.001);
  Set(kSlotZeroCrossSnap, 1);
  Set(kSlotLoopShift, 0);
  const double start = Value(kSlotLoopStart) + Value(kSlotLoopShift);
  const double end = Value(kSlotLoopEnd) + Value(kSlotLoopShift);
  Drag((start + end) / 2, 10, -0.25);
  EXPECT_NEAR(Value(kSlotLoopStart) + Value(kSlotLoopShift), start - 0.2, 0.02);
}

TEST_F(WaveformMarkerTest, APickedSourceIsLinkedByAPress) {
  const int param = ParamIndex::Block(0, kSlotLoopStart);
  synth.editor->linkMode.source = kSourceVelocity;
  Drag(0.3, -3, 0.25);
  EXPECT_EQ(GetLinkDepth(synth, kSourceVelocity, param), 1);
  EXPECT_NEAR(Value(kSlotLoopStart), 0.3, 1e-9);
}

TEST_F(WaveformMarkerTest, AFaderRidesOnItsMarker) {
  const IRECT& r = synth.editor->oscillatorDisplays[0]->mRECT;
  const float x = r.L + 0.3f * r.Width(), y = r.B - 22, way = (y - r.T - 28) * 4.5f;
  window.Press({x, y});
  window.Drag({x, y - way / 2});
  window.Release({x, y - way / 2});
  EXPECT_NEAR(Value(kSlotSampleFadeIn), 0.5 * synth.GetParam(kSlotSampleFadeIn)->Max(), 0.01);
}

TEST_F(WaveformMarkerTest, TheRegionFollowsTheLoopThatIsHeard) {
  const auto& children = synth.editor->panelChildren;
  const auto region = std::find_if(children.begin(), children.end(), [](const PanelChild& child) {
    return child.control->GetParamIdx() == kSlotLoopShift;
  });
  ASSERT_NE(region, children.end());
  const int64_t drawn = window.DrawCalls(region->control);
  synth.engines[0].loopStart = 0.35;  // modulated
  window.Advance(40);
  const int64_t redrawn = window.DrawCalls(region->control);
  EXPECT_GT(redrawn, drawn);
  window.Advance(40);
  EXPECT_EQ(window.DrawCalls(region->control), redrawn);
}

}  // namespace
}  // namespace zarvine
