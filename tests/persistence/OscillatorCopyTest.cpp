#include <gtest/gtest.h>

#include "engine/ZarvineDSP.h"
#include "media/OscillatorMedia.h"
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

class OscillatorCopy : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();

  OscillatorCopy() {
    for (int o : {0, 4}) synth.engines[size_t(o)].sample.Set(Sample(100 + o));
    synth.media[0].Set({.samplePath = "/a.wav"});
  }
  static std::shared_ptr<const SampleBuffer> Sample(int frames) {
    return std::make_shared<SampleBuffer>(std::vector<float>(size_t(frames), 0.5f), 44100);
  }
  double Value(int oscillator, int slot) const {
    return synth.ParamValue(ParamIndex::Block(oscillator, slot));
  }
  // Every parameter of oscillator 1 leaves its default.
  void MoveAll() {
    const auto move = [&](int param) {
      const iplug::IParam& known = *synth.GetParam(param);
      const double far = known.Default() == known.Max() ? known.Min() : known.Max();
      synth.SendParameterValueFromUI(param, known.Normalize(far));
    };
    for (int slot = 0; slot < kBlockSlots; ++slot) move(slot);
    for (int i = 0; i < 4; ++i) move(ParamIndex::PerOscArpRandom(0, i));
    move(ParamIndex::PerOscSpectralBlend(0));
    move(ParamIndex::PerOscSampleResample(0));
    move(ParamIndex::PerOscStepTrigger(0));
  }
};

TEST_F(OscillatorCopy, AWholeBlockKeepsItsOwnSample) {
  MoveAll();
  ZarvineDSP& source = synth.engines[0];
  ZarvineDSP& target = synth.engines[4];
  source.Shape(-1).points = {{0, -1}, {1, -0.25}};
  source.Shape(-1).RebuildTable();
  source.Shape(2).points = {{0, 0.75}, {1, 0.75}};
  source.Shape(2).RebuildTable();
  source.Mirror(2) = true;
  source.lfos[2].perNoteRandom = true;
  source.modulation.depths.own[kOwnLfo + 2][kSlotCutoff] = 0.5;
  source.modulation.depths.shared[kSharedMacro + 7][kSlotArpRandomNote] = -0.25;
  synth.panels.noteHighlight[0] = true;

  synth.CopyWholeOscillator(0, 4);
  host.Render(256);
  for (int slot = 0; slot < kBlockSlots; ++slot) {
    EXPECT_EQ(Value(4, slot), Value(0, slot)) << slot;
    EXPECT_EQ(target.params[slot], source.params[slot]) << slot;
  }
  EXPECT_EQ(synth.ParamValue(ParamIndex::PerOscArpRandom(4, 3)), 1);
  EXPECT_EQ(target.arpeggiator.velocityRandom, source.arpeggiator.velocityRandom);
  EXPECT_FALSE(target.resampleSample);
  EXPECT_EQ(target.drawnWave.Lookup(1), -0.25);
  EXPECT_EQ(target.lfoShapes[2].Lookup(0.5), 0.75);
  EXPECT_TRUE(target.Mirror(2) && target.lfos[2].perNoteRandom && target.lfoUsedInside[2]);
  EXPECT_EQ(target.modulation.routes.own[kOwnLfo + 2].count, 1);
  EXPECT_EQ(target.modulation.depths.shared[kSharedMacro + 7][kSlotArpRandomNote], -0.25);
  EXPECT_TRUE(synth.panels.noteHighlight[4]);
  EXPECT_EQ(target.sample.Get()->Frames(), 104);
  EXPECT_EQ(synth.media[4].Get()->samplePath, "");
  EXPECT_EQ(Value(5, kSlotVolume), synth.GetParam(kSlotVolume)->Default());
}

TEST_F(OscillatorCopy, AnOscillatorPageSharesItsSample) {
  MoveAll();
  synth.PasteParam(kSlotWaveform, kWaveSample);
  synth.CopyOscillatorParams(0, 4);
  EXPECT_EQ(Value(4, kSlotKeyTrackPitch), 0) << "all keys play a drum as it is";
  EXPECT_EQ(Value(4, kSlotSampleBaseNote), Value(0, kSlotSampleBaseNote));
  EXPECT_EQ(Value(4, kSlotLoopStart), Value(0, kSlotLoopStart));
  EXPECT_EQ(synth.engines[4].sample.Get(), synth.engines[0].sample.Get());
  EXPECT_EQ(synth.media[4].Get()->samplePath, "/a.wav");
  EXPECT_EQ(Value(4, kSlotLegato), Value(0, kSlotLegato));
  EXPECT_NE(Value(4, kSlotDfm), Value(0, kSlotDfm));
  synth.engines[4].sample.Set(Sample(7));
  EXPECT_EQ(synth.engines[0].sample.Get()->Frames(), 100);
}

TEST_F(OscillatorCopy, LfosAndShapesGoAnywhere) {
  const int gain = LfoSlot(1, kLfoGain);
  synth.PasteParam(gain, 70);
  synth.engines[0].Shape(1).points = {{0, 0.5}, {1, 0.5}};
  synth.engines[0].Shape(1).RebuildTable();
  synth.CopyLfo(0, 1, 0, 3);
  EXPECT_EQ(Value(0, LfoSlot(3, kLfoGain)), 70);
  synth.CopyLfo(0, -1, 2, -1);
  EXPECT_EQ(Value(2, gain), 70);
  EXPECT_EQ(Value(2, LfoSlot(3, kLfoGain)), 70);
  synth.PasteParam(LfoSlot(1, kLfoWave), kLfoCustom);
  synth.CopyCustomShape(0, 1, 5, -1);
  EXPECT_EQ(Value(5, kSlotWaveform), kWaveCustom);
  EXPECT_EQ(synth.engines[5].drawnWave.Lookup(0.5), 0.5);
}

TEST_F(OscillatorCopy, OntoItselfOrNowhereChangesNothing) {
  MoveAll();
  std::vector<uint8_t> before, after;
  host.Plugin().HostSaveState(before);
  for (int to : {0, -1, 8}) {
    synth.CopyOscillatorParams(0, to);
    synth.CopyLfo(0, -1, to, -1);
    synth.CopyLfo(0, 2, to, 2);
    synth.CopyArpSettings(0, to);
    synth.CopyNoteMask(0, to);
    synth.CopyNoteTunings(0, to);
    synth.CopyCustomShape(0, -1, to, -1);
    synth.CopyWholeOscillator(0, to);
  }
  host.Plugin().HostSaveState(after);
  EXPECT_EQ(before, after);
}

}  // namespace
}  // namespace zarvine
