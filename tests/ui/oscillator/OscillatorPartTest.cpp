#include "persistence/CopyOrPaste.h"

#include <gtest/gtest.h>

#include "engine/ZarvineDSP.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/Zarvine.h"
#include "support/ScratchFolder.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"
#include "ui/shell/ControlTags.h"

namespace zarvine {
namespace {

class OscillatorPartTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};

  void Set(int o, int slot, double value) { synth.PasteParam(ParamIndex::Block(o, slot), value); }
  double Get(int o, int slot) const { return synth.ParamValue(ParamIndex::Block(o, slot)); }
  void Click(int tag) { window.Click(TestEditor::CentreOf(window.Find(tag))); }
  std::string LabelOf(int tag) {
    window.Advance(40);
    return window.TextsAt(TestEditor::CentreOf(window.Find(tag))).back();
  }
};

TEST_F(OscillatorPartTest, AFilterIsPastedInOneStep) {
  const double cutoff = Get(2, kSlotCutoff), mask = Get(2, kSlotMidiMap);
  Set(0, kSlotFilterType, 2);
  Set(0, kSlotCutoff, 440);
  Set(0, kSlotFilterRelease, 77);
  Set(0, kSlotMidiMap, 5);
  Click(kTagCopyFilter);
  EXPECT_EQ(LabelOf(kTagCopyFilter + 2), "P");
  EXPECT_EQ(LabelOf(kTagCopyFilter), "C");
  EXPECT_EQ(LabelOf(kTagCopyOscillator + 2), "C");

  Click(kTagCopyFilter + 2);
  EXPECT_EQ(Get(2, kSlotFilterType), 2);
  EXPECT_NEAR(Get(2, kSlotCutoff), 440, 1e-6);
  EXPECT_NEAR(Get(2, kSlotFilterRelease), 77, 1e-6);
  EXPECT_EQ(Get(2, kSlotMidiMap), mask) << "belongs to another part";
  EXPECT_EQ(LabelOf(kTagCopyFilter + 2), "C") << "pasted once";

  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Get(2, kSlotFilterType), 0);
  EXPECT_EQ(Get(2, kSlotCutoff), cutoff);
  EXPECT_FALSE(synth.history.CanUndo());
}

TEST_F(OscillatorPartTest, ALoadedStateEndsTheCopy) {
  iplug::ByteChunk state;
  ASSERT_TRUE(synth.SerializeState(state));
  const OscillatorPart other{OscillatorPart::kFilter, 2};
  Click(kTagCopyFilter);
  EXPECT_TRUE(other.Takes(synth.panels.copied));
  ASSERT_GT(synth.UnserializeState(state, 0), 0);
  EXPECT_FALSE(other.Takes(synth.panels.copied)) << "another sound is there now";
  Click(kTagCopyFilter);
  synth.ResetToInitPreset();
  EXPECT_FALSE(other.Takes(synth.panels.copied));
}

TEST_F(OscillatorPartTest, ASecondClickForgetsWhatWasCopied) {
  Click(kTagCopyBlock);
  EXPECT_EQ(LabelOf(kTagCopyBlock + 1), "PA");
  window.Advance(600);
  Click(kTagCopyBlock);
  EXPECT_EQ(LabelOf(kTagCopyBlock + 1), "CA");
  EXPECT_FALSE(synth.history.CanUndo());
}

TEST_F(OscillatorPartTest, AnLfosShapeBecomesAWave) {
  const OscillatorPart shape{OscillatorPart::kShape, 1, 2}, wave{OscillatorPart::kShape, 1, -1};
  const std::vector<ShapePoint> drawn = {{0, 0.5}, {0.3, -1}, {1, 0.5}};
  synth.SetShape(1, 2, drawn, false);
  Set(1, LfoSlot(2, kLfoWave), kWaveCustom);
  CopyOrPaste(synth, shape);
  EXPECT_TRUE(wave.Takes(synth.panels.copied));
  CopyOrPaste(synth, wave);
  EXPECT_EQ(synth.engines[1].Shape(-1).points, drawn);
  EXPECT_EQ(Get(1, kSlotWaveform), kWaveCustom);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_NE(synth.engines[1].Shape(-1).points, drawn);
}

// A paste and its undo reach all that is saved, down to links, drawn shapes and samples.
TEST(OscillatorPartHistory, UndoAndRedoOfAPasteBringEverythingBack) {
  const ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  UseEverything(synth, folder.Path());
  synth.waveforms.oscillatorSpeed[4] = 2;
  synth.history.Reset();
  const auto saved = [&] {
    std::vector<uint8_t> state;
    EXPECT_TRUE(synth.HostSaveState(state));
    return state;
  };
  for (int kind = OscillatorPart::kOscillator; kind <= OscillatorPart::kWholeOscillator; ++kind) {
    const auto before = saved();
    CopyOrPaste(synth, {kind, 5});
    CopyOrPaste(synth, {kind, 4});
    const auto after = saved();
    EXPECT_TRUE(before != after) << kind;
    EXPECT_TRUE(synth.history.Undo());
    EXPECT_TRUE(saved() == before) << kind;
    EXPECT_FALSE(synth.history.CanUndo());
    EXPECT_TRUE(synth.history.Redo());
    EXPECT_TRUE(saved() == after) << kind;
    synth.history.Undo();
  }
}

}  // namespace
}  // namespace zarvine
