/*
 * Swaps the roles of two oscillators, of which one modulates the other, and checks that routes,
 * gain and links follow. SetUp makes oscillator 0 the modulator of 1 and links a macro to its gain
 * and an LFO to its blend. The tests then swap once and look at the parameters, at undo and redo,
 * or at the rendered sound.
 */
#include "ui/routing/CarrierSwap.h"

#include <gtest/gtest.h>

#include "persistence/History.h"
#include "plugin/ModLinks.h"
#include "plugin/PlayedInstrument.h"
#include "ui/routing/OscRoutingOverlay.h"

namespace zarvine {
namespace {

class CarrierSwapTest : public PlayedInstrument {
 protected:
  static constexpr int kGain0 = ParamIndex::Block(0, kSlotDfmGain),
                       kGain1 = ParamIndex::Block(1, kSlotDfmGain);

  void SetUp() override {
    // Bit n sends to oscillator n, so this is 2 | 16 = 18: targets 1 and 4.
    Set(0, kSlotSendTo, 1 << 1 | 1 << 4);
    Set(0, kSlotDfm, 1);
    Set(0, kSlotDfmGain, 80);
    SetLinkDepth(synth, kSourceMacro + 1, kGain0, 0.5);
    SetLinkDepth(synth, kSourceLfo, ParamIndex::Block(0, kSlotBlend), 0.25);
    // The history is emptied so that the swap is the first step in it, which the undo test relies
    // on.
    synth.history.Reset();
  }
  double Value(int oscillator, int slot) {
    return synth.ParamValue(ParamIndex::Block(oscillator, slot));
  }
  double Depth(int param) { return GetLinkDepth(synth, kSourceMacro + 1, param); }
};

TEST_F(CarrierSwapTest, RolesGainsAndLinksChangePlaces) {
  EXPECT_TRUE(HasSendLine(synth, 0, 1));
  SwapCarrierModulator(synth, 0, 1);
  EXPECT_FALSE(HasSendLine(synth, 0, 1));
  EXPECT_TRUE(HasSendLine(synth, 1, 0));
  // The route to 4 stays with oscillator 0; bit 1 is gone, and oscillator 1 has bit 0 instead.
  EXPECT_EQ(Value(0, kSlotSendTo), 1 << 4);
  EXPECT_EQ(Value(1, kSlotSendTo), 1);
  EXPECT_EQ(Value(0, kSlotDfm), 0);
  EXPECT_EQ(Value(1, kSlotOscOn), 1);
  EXPECT_NEAR(Value(1, kSlotDfmGain), 80, 1e-9);
  EXPECT_EQ(Value(0, kSlotDfmGain), 100);
  EXPECT_EQ(Depth(kGain1), 0.5);
  EXPECT_EQ(Depth(kGain0), 0);
  // The link to the blend stays where it was, unlike the one to the gain.
  EXPECT_EQ(GetLinkDepth(synth, kSourceLfo, ParamIndex::Block(0, kSlotBlend)), 0.25);
}

TEST_F(CarrierSwapTest, UndoGivesTheLinksBack) {
  const double before = Value(0, kSlotDfmGain);
  SwapCarrierModulator(synth, 0, 1);
  EXPECT_TRUE(synth.history.Undo());
  // Parameters and links are one step together, so a single Undo empties the history.
  EXPECT_FALSE(synth.history.CanUndo());
  EXPECT_EQ(Depth(kGain0), 0.5);
  EXPECT_EQ(Depth(kGain1), 0);
  EXPECT_EQ(Value(0, kSlotDfmGain), before);
  EXPECT_TRUE(HasSendLine(synth, 0, 1));
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_EQ(Depth(kGain1), 0.5);
}

// A macro that is linked to the strength of the modulation goes on moving the sound.
TEST_F(CarrierSwapTest, MovedLinksAreHeardAtOnce) {
  Set(0, kSlotSendTo, 1 << 1);
  Set(1, kSlotOscOn, 1);
  SetLinkDepth(synth, kSourceMacro + 1, kGain0, 1);
  SwapCarrierModulator(synth, 0, 1);
  // With its gain at 0 the new modulator can be heard through the macro alone.
  synth.EditParam(kGain1, 0);
  host.Note(69, 100);
  const auto sidebands = [&] {
    // The first 9600 frames are thrown away, so the start of the note and the change of the macro
    // are not measured. Note 69 is 440 Hz; dividing the level at 880 Hz by it makes the result
    // independent of loudness.
    host.Render(9600);
    const Sound sound = host.Render(9600);
    return sound.LevelAt(880) / sound.LevelAt(440);
  };
  const double without = sidebands();
  synth.EditParam(kParamMacro + 1, 1);
  EXPECT_GT(sidebands(), without + 0.1);
}

}  // namespace
}  // namespace zarvine
