/*
 * Checks edits that reach across the whole effect: going back to the initial preset while sound
 * runs through, copying settings and shapes between blocks, and looking up hint texts. The first
 * test renders before and after the reset and then reads parameters, pedal order and links. The
 * copy tests write to one block and read from another, also with numbers that name nothing. The
 * hints need no instance.
 */
#include <gtest/gtest.h>

#include "fxedition/PlayedEffect.h"
#include "fxedition/engine/PedalRack.h"
#include "fxedition/engine/ZarvineFXDSP.h"

namespace fxedition {
namespace {

using FxParamLayout::Block;

TEST(FxEdits, InitGivesBackTheFirstSoundWithoutAGap) {
  PlayedEffect played;
  ZarvineFX& fx = played.fx;
  // Longer than the 48000 and 24000 frames rendered below, so a quiet stretch can't come from the
  // input running out.
  played.host.Input(Tone(440, 96000));
  played.Set(2256, 50);
  played.Set(2261, 50);
  fx.links.macroGlobalLinks[0][56] = 1;
  fx.engines[0]->links.macroLinks[0][3] = 1;
  fx.ArrangePedals({{8}, {2}});
  played.host.Render(48000);
  fx.ResetToInitPreset();
  const Sound out = played.host.Render(24000);
  // Looks at 100 windows of 240 frames each, since one peak over the whole render would hide a
  // short gap.
  for (int at = 0; at < 24000; at += 240) EXPECT_GT(out.Peak(0, at, at + 240), 0.1) << at;
  // The level is held to 0.5 only from frame 20000 on, which leaves the reset time to settle.
  EXPECT_NEAR(out.Peak(0, 20000), 0.5, 1e-3);
  EXPECT_EQ(fx.ParamValue(2256), 0);
  EXPECT_EQ(fx.PedalStages(), InitialStages());
  EXPECT_EQ(fx.links.macroGlobalLinks[0][56], 0);
  EXPECT_EQ(fx.engines[0]->links.macroLinks[0][3], 1);  // a block keeps its links
}

TEST(FxEdits, CopiesTakeSettingsAndShapes) {
  PlayedEffect played;
  ZarvineFX& fx = played.fx;
  const int rate = Block(0, LfoSlot(1, kLfoRate));
  fx.GetParam(rate)->Set(7);
  fx.engines[0]->lfoShapes[1].SetPoints({{0, 1, 0}, {1, -1, 0}});
  fx.CopyLfo(0, 1, 3, 9);  // no such LFO: the same one
  EXPECT_EQ(fx.ParamValue(Block(3, LfoSlot(1, kLfoRate))), 7);
  EXPECT_EQ(fx.engines[3]->lfoShapes[1].points, fx.engines[0]->lfoShapes[1].points);
  // With -1 as the target the shape goes to the block's custom wave instead of one of its LFOs.
  fx.CopyCustomShape(0, 1, 2, -1);
  EXPECT_EQ(fx.engines[2]->customWave.points, fx.engines[0]->lfoShapes[1].points);

  fx.GetParam(Block(0, kSlotStepPitch + 15))->Set(5);
  fx.GetParam(Block(0, kSlotNoteTuning))->Set(0.5);
  fx.CopyArpSettings(0, 1);
  fx.CopyNoteTunings(0, 1);
  EXPECT_EQ(fx.ParamValue(Block(1, kSlotStepPitch + 15)), 5);
  EXPECT_EQ(fx.ParamValue(Block(1, kSlotNoteTuning)), 0.5);
  // Nothing is expected of these two calls but that they return.
  fx.CopyArpSettings(0, 8);
  fx.CopyLfo(-1, 0, 0, 0);
}

TEST(FxEdits, HintsAreFoundByParameterAndTag) {
  EXPECT_EQ(ZarvineFX::GetHint(2256, 0), "FX Delay Mix: Dry/Wet balance.");
  EXPECT_EQ(ZarvineFX::GetHint(Block(7, LfoSlot(3, kLfoRate)), 0),
            "LFO Rate: Speed of modulation.");
  EXPECT_EQ(ZarvineFX::GetHint(-1, 9999), "Resize Handle: Drag to resize the window.");
  // Given both, the tag selects the text of a single filter style.
  EXPECT_EQ(ZarvineFX::GetHint(Block(1, kSlotFilterStyle), 1455),
            "Diode Ladder: Rubbery, squelchy (Acid & Techno)");
  EXPECT_EQ(ZarvineFX::GetHint(-1, 3), "");
}

}  // namespace
}  // namespace fxedition
