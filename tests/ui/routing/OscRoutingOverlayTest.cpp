/*
 * Checks the lines that the editor draws from a modulator to its carrier and the swap button on
 * them. A route is made, the button is found from the places of the two blend buttons, and one
 * click must exchange the roles in one undoable step.
 */
#include "ui/routing/OscRoutingOverlay.h"

#include <gtest/gtest.h>

#include "persistence/History.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/oscillator/BlendModeButton.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

TEST(OscRoutingOverlay, AClickOnALineSwapsOnce) {
  TestHost host;
  auto& synth = host.Make<Zarvine>();
  TestEditor editor(synth);
  const int sendTo = ParamIndex::Block(0, kSlotSendTo);
  const auto drawn = [&] { return editor.DrawCalls(synth.editor->oscRoutingOverlay); };
  editor.Advance(100);
  const int64_t before = drawn();
  synth.EditParam(sendTo, 1 << 1);
  synth.EditParam(ParamIndex::Block(0, kSlotDfm), 1);
  editor.Advance(100);
  // The new route must lead to a redraw without any touch of the overlay.
  EXPECT_GT(drawn(), before);

  const IRECT& from = synth.editor->blendModeButtons[0]->mRECT;
  const IRECT& to = synth.editor->blendModeButtons[1]->mRECT;
  const TestEditor::Point swap{(from.CentreX() + to.L - 30) / 2, from.B + 14};
  const OscRoutingOverlay& lines = *synth.editor->oscRoutingOverlay;
  // The button reaches at least 16 to the side, but not 18.
  EXPECT_TRUE(lines.IsHit(swap.x + 16, swap.y));
  EXPECT_FALSE(lines.IsHit(swap.x + 18, swap.y));
  EXPECT_EQ(lines.HintTextAt(swap.x, swap.y),
            "Swap Carrier/Modulator: Exchange routing & modulation between OSC 1 and OSC 2.");
  editor.Press(swap);
  // A shift of 5 during the press is still a click. It must swap once, as a second swap would put
  // the route back.
  editor.Drag({swap.x + 5, swap.y});
  editor.Release(swap);
  EXPECT_EQ(synth.ParamValue(sendTo), 0);
  EXPECT_EQ(synth.ParamValue(ParamIndex::Block(1, kSlotSendTo)), 1);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(synth.ParamValue(sendTo), 2);

  synth.settings.showSendLines = false;
  EXPECT_FALSE(lines.IsHit(swap.x, swap.y));
}

}  // namespace
}  // namespace zarvine
