#include "ui/oscillator/OscillatorDisplay.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "dsp/SampleSlot.h"
#include "engine/ZarvineDSP.h"
#include "media/OscillatorMedia.h"
#include "media/WaveformPeaks.h"
#include "persistence/History.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/kit/EditorStyles.h"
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
    synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(plain));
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
  const ScratchFolder folder;
  MakeMediaFile(folder / "a.ogg", "-f lavfi -i sine -af atrim=end_sample=0 -c:a libvorbis");
  synth.LoadOscillatorSample(0, folder / "a.ogg");
  window.Advance(40);
  EXPECT_TRUE(Says("No Sound")) << "it is there";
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

// ---- What is drawn is what sounds

class PictureTest : public OscillatorDisplayTest {
 protected:
  PictureTest() {
    window.Graphics().Resize(1740, 1154, 1);
    window.Advance(300);
  }
  // Whether the colour is in the column at that part of the picture, from its top to `down` of it.
  bool Shows(const IRECT& r, double across, const IColor& colour, double down = 0.5) {
    window.Advance(40);
    const TestImage image = window.Pixels();
    const uint32_t wanted = 0xff000000u | uint32_t(colour.R << 16 | colour.G << 8 | colour.B);
    const int x = int(r.L + r.Width() * float(across));
    for (int y = int(r.T) + 4; y < int(r.T + r.Height() * float(down)); ++y) {
      if (image.At(x, y) == wanted) return true;
    }
    return false;
  }
  void PlaySample(const std::vector<float>& data) {
    synth.SetOscillatorSample(0, {{},
                                  std::make_shared<const SampleBuffer>(
                                      data, 48000, std::make_shared<const WaveformPeaks>(data))});
    Set(kSlotWaveform, kWaveSample);
  }
  // Where the line stands that follows the sample, of the display's width. -1: there is none.
  double Line() {
    window.Advance(40);
    const TestImage image = window.Pixels();
    const int y = int(Place().T + 0.7f * Place().Height());  // between buttons and markers
    for (int x = int(Place().L) + 1; x < int(Place().R); ++x) {
      const uint32_t pixel = image.At(x, y);
      const bool isWhite =
          (pixel & 0xff) > 140 && (pixel >> 8 & 0xff) > 140 && (pixel >> 16 & 0xff) > 140;
      if (isWhite) return double((float(x) - Place().L) / Place().Width());
    }
    return -1;
  }
};

TEST_F(PictureTest, APulseIsHighWhereItSoundsHigh) {
  Set(kSlotWaveform, kWaveSquare);
  Set(kSlotPulseWidth, 25);
  host.Note(33, 100);
  host.Render(24000);
  const Sound sound = host.Render(4800);
  const double middle = (*std::max_element(sound.channels[0].begin(), sound.channels[0].end()) +
                         *std::min_element(sound.channels[0].begin(), sound.channels[0].end())) /
                        2;
  const auto high = std::count_if(sound.channels[0].begin(), sound.channels[0].end(),
                                  [=](double level) { return level > middle; });
  EXPECT_NEAR(double(high) / 4800, 0.75, 0.05);
  int shown = 0;
  for (int i = 1; i < 20; ++i) shown += Shows(Place(), i / 20.0, kAccentColour);
  EXPECT_NEAR(shown / 19.0, 0.75, 0.06);
}

TEST_F(PictureTest, ASampleThatStandsInItsLoopIsMarkedThere) {
  std::vector<float> data(48000);
  for (size_t i = 0; i < data.size(); ++i) data[i] = i % 96 < 48 ? -0.1f : 0.1f;
  PlaySample(data);
  Set(kSlotPulseWidth, 25);
  Set(kSlotSampleLoop, 1);
  Set(kSlotLoopStart, 0.7);
  Set(kSlotLoopEnd, 0.71);
  host.Note(60, 100);
  host.Render(96000);
  EXPECT_NEAR(Line(), 0.705, 0.015);
}

TEST_F(PictureTest, TheLineOfASamplesPlaceGoesWithItsSound) {
  PlaySample(std::vector<float>(96000, 0.1f));
  EXPECT_EQ(Line(), -1);
  for (const bool panic : {false, true}) {
    host.Note(60, 100, 0, panic ? 0 : 38401);
    host.Render(38400);
    EXPECT_NEAR(Line(), 0.4, 0.02) << panic;
    if (panic) synth.Panic();
    host.Render(48000);
    EXPECT_EQ(Line(), -1) << panic;
    const IControl* display = synth.editor->oscillatorDisplays[0];
    const int64_t drawn = window.DrawCalls(display);
    window.Advance(200);
    EXPECT_EQ(window.DrawCalls(display), drawn) << "nothing moves any more";
  }
}

TEST_F(PictureTest, TheLineOfASamplesPlaceGoesAtItsEndUnderAHeldKey) {
  PlaySample(std::vector<float>(48000, 0.1f));
  host.Note(60, 100);
  host.Render(24000);
  EXPECT_NEAR(Line(), 0.5, 0.02);
  host.Render(48000);
  EXPECT_EQ(Line(), -1);
}

// Files of floats know no full scale.
TEST_F(PictureTest, ASampleStaysInItsPlaceHoweverLoudItIs) {
  const auto paint = [&](float level) {
    std::vector<float> data(48000);
    for (size_t i = 0; i < data.size(); ++i) data[i] = i % 96 < 48 ? -level : level;
    PlaySample(data);
    window.Graphics().SetAllControlsDirty();
    window.Advance(40);
    return window.Pixels();
  };
  const TestImage usual = paint(0.5f), loud = paint(8);
  int inside = 0, outside = 0;  // pixels that differ
  for (int y = 0; y < loud.height; ++y) {
    for (int x = 0; x < loud.width; ++x) {
      if (usual.At(x, y) == loud.At(x, y)) continue;
      ++(Place().Contains(float(x), float(y)) ? inside : outside);
    }
  }
  EXPECT_GT(inside, 1000);
  EXPECT_EQ(outside, 0);
}

TEST_F(PictureTest, ASingleCycleIsALineWithoutGaps) {
  for (const int frames : {8, 100, 600}) {
    std::vector<float> data;
    for (int i = 0; i < frames; ++i) data.push_back(i * 2 < frames ? 0.2f : -0.9f);
    PlaySample(data);
    const TestImage image = window.Pixels();
    const IRECT& r = Place();
    const auto isLit = [&](int x, int y) { return (image.At(x, y) >> 8 & 255) > 90; };
    int crossing = 0;  // the tallest column
    for (int x = int(r.L) + 4; x < int(r.R) - 4; ++x) {
      int lit = 0;
      for (int y = int(r.T) + 4; y < int(r.B) - 4; ++y) lit += isLit(x, y);
      EXPECT_GT(lit, 0) << frames << " " << x;
      crossing = std::max(crossing, lit);
    }
    EXPECT_GT(float(crossing), 0.2f * r.Height()) << frames;
  }
}

TEST_F(PictureTest, AnLfoBeginsAtItsStartPhase) {
  const IColor purple = IColor::Opaque(153, 102, 204);
  const IRECT& r = synth.editor->envelopePreviews.lfoDisplays[0][0]->mRECT;
  Set(LfoSlot(0, kLfoWave), kWaveSquare);
  Set(LfoSlot(0, kLfoRate), 0.5);
  EXPECT_TRUE(Shows(r, 0.1, purple));
  Set(kSlotLfoStartPhase, 180);
  EXPECT_FALSE(Shows(r, 0.1, purple));  // at rest
  ToggleLink(synth, OwnSourceId(0, kOwnLfo), kSlotCutoff);
  host.Render(4800);
  synth.OnIdle();
  EXPECT_LT(GetSourceValue(synth, OwnSourceId(0, kOwnLfo)), 0);
  EXPECT_FALSE(Shows(r, 0.05, purple));  // and while it runs
}

}  // namespace
}  // namespace zarvine
