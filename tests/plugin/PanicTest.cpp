#include <gtest/gtest.h>

#include "plugin/HeldKeys.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

class PanicTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();

  double LoudestOfAll() {
    const Sound sound = host.Render(48000);
    double peak = 0;
    for (int c = 0; c < int(sound.channels.size()); ++c) peak = std::max(peak, sound.Peak(c));
    return peak;
  }
};

TEST_F(PanicTest, EndsEverySoundAndKeepsPatchChordAndScale) {
  for (int o : {0, 1}) {
    synth.PasteParam(ParamIndex::Block(o, kSlotOscOn), 1);
    synth.PasteParam(ParamIndex::Block(o, kSlotRelease), 5000);
    synth.PasteParam(ParamIndex::RoutingMatrixParam(kPedalDelay, o), 1);
    synth.PasteParam(ParamIndex::RoutingMatrixParam(kPedalReverb, o), 1);
  }
  synth.PasteParam(kParamDelayFeedback, 80);
  synth.PasteParam(kParamDelayMix, 50);
  synth.PasteParam(kParamReverbMix, 50);
  synth.PasteParam(ParamIndex::Block(1, kSlotArpOn), 1);
  synth.RestoreChord({0, 4, 7}, true);
  synth.SetScale(2, 1);
  synth.SetHold(true);
  for (int key : {60, 62}) host.Note(key, 100, 0, 4800);
  host.Render(24000);
  synth.StartChordRecording();
  host.Note(65, 100);
  synth.SetSequencerPlaying(true, 2);
  ASSERT_GT(LoudestOfAll(), 0.1);
  synth.StartCountIn(0);
  host.Render(256);

  for (int twice = 0; twice < 2; ++twice) {
    synth.Panic();
    host.Render(256);  // what sounds fades for 2 ms
    EXPECT_EQ(LoudestOfAll(), 0);
    EXPECT_FALSE(synth.heldKeys.Any() || synth.heldKeys.holdOn || synth.heldKeys.chordRecording);
    EXPECT_TRUE(synth.heldKeys.IsBalanced());
    EXPECT_EQ(synth.SoundingVoices(), 0);
    EXPECT_FALSE(synth.transport.playing || synth.transport.countingIn);
  }
  EXPECT_EQ(synth.heldKeys.Chord(), (std::vector{0, 4, 7}));
  EXPECT_TRUE(synth.heldKeys.chordPlayback);
  EXPECT_EQ(synth.heldKeys.scaleIndex, 1);
  EXPECT_EQ(synth.ParamValue(kParamDelayFeedback), 80);
  host.Note(60, 100, 0, 2400);
  EXPECT_GT(LoudestOfAll(), 0.1);
}

TEST_F(PanicTest, DoesNotClick) {
  for (int i = 0; i < 5; ++i) {  // at different places of the wave
    host.Note(33, 100);
    const double last = host.Render(4800 + 100 * i).channels[0].back();
    synth.Panic();
    EXPECT_NEAR(host.Render(256).channels[0][0], last, 0.02) << i;
  }
}

}  // namespace
}  // namespace zarvine
