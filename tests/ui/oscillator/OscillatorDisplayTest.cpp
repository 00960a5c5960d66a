#include "ui/oscillator/OscillatorDisplay.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/ZarvineDSP.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

class OscillatorDisplayTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};

  void Set(int slot, double plain) {
    const int param = ParamIndex::Block(0, slot);
    synth.SetParameterValue(param, synth.GetParam(param)->Normalize(plain));
    window.Advance(40);
  }
  const IRECT& Place() const { return synth.editor->oscillatorDisplays[0]->mRECT; }
  bool Says(const std::string& text) {
    for (float y = Place().T + 9; y < Place().B; y += 11) {
      for (const float x : {Place().L + 30, Place().CentreX(), Place().R - 20}) {
        const auto texts = window.TextsAt({x, y});
        if (std::find(texts.begin(), texts.end(), text) != texts.end()) return true;
      }
    }
    return false;
  }
};

TEST_F(OscillatorDisplayTest, ShowsWhatIsTurnedUntilItIsClickedOrLeftAlone) {
  Set(kSlotAttack, 1500);
  EXPECT_TRUE(Says("OSC ADSR") && Says("A: 1.50 s"));
  window.Advance(1100);
  EXPECT_TRUE(Says("OSC ADSR"));
  window.Advance(120);
  EXPECT_FALSE(Says("OSC ADSR"));

  Set(kSlotCutoff, 500);
  EXPECT_TRUE(Says("VCF Off / LDDR"));
  window.Click(TestEditor::CentreOf(synth.editor->oscillatorDisplays[0]));
  window.Advance(40);
  EXPECT_FALSE(Says("VCF Off / LDDR"));
}

TEST_F(OscillatorDisplayTest, SaysWhatItMisses) {
  Set(kSlotWaveform, kWaveSample);
  EXPECT_TRUE(Says("Drop file here"));
  synth.LoadOscillatorSample(0,
                             "/gone/with a name that is longer than the display/\xC3\xA4rger.wav");
  window.Advance(40);
  EXPECT_TRUE(Says("Missing File"));
  EXPECT_TRUE(Says("...than the display/\xC3\xA4rger.wav"));
}

TEST_F(OscillatorDisplayTest, MirroredSawsFallAndAreUndoneInOneStep) {
  Set(kSlotWaveform, kWaveSawUp);
  synth.history.Reset();
  const auto wave = [&] { return int(synth.ParamValue(ParamIndex::Block(0, kSlotWaveform))); };
  const auto button = TestEditor::CentreOf(window.Find(kTagWaveMirror));
  window.Click(button);
  EXPECT_EQ(wave(), kWaveSawDown);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(wave(), kWaveSawUp);

  Set(kSlotWaveform, kWaveSine);
  window.Click(button);
  EXPECT_TRUE(synth.engines[0].mirrorWave);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_FALSE(synth.engines[0].mirrorWave);
}

}  // namespace
}  // namespace zarvine
