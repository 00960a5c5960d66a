/*
 * Works the matrix of oscillators and pedals through what it writes on the screen. The fixture
 * opens it, and Find turns a drawn text into the point where the pointer presses, so a text that
 * is not drawn fails the test. Drags change routes and stages, menus and bars change parameters,
 * and the results are read from the plugin, its history and its sound. Before that, the layout of
 * the cards is tried by itself with as many routes as there can be.
 */
#include "ui/routing/RoutingMatrixOverlay.h"

#include <gtest/gtest.h>

#include <cmath>

#include "dsp/BlendModes.h"
#include "engine/fx/PedalBoard.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

using Point = TestEditor::Point;

TEST(OscChains, HoldsEveryCardOfTheDensestRouting) {
  OscRouteGraph::Routes all{};
  for (size_t o = 0; o < kOscillators; ++o) all[o] = uint8_t(0xFF & ~(1u << o));
  const OscChains chains(OscRouteGraph(all), {});
  // All oscillators are in one loop, so there is one root, and each way without a repeat gets a
  // card: 1 + 7 + 42 + 210 + 840 + 2520 + 5040 + 5040 = 13700.
  EXPECT_EQ(chains.cards.size(), 13700u);
  for (const OscChains::Card& card : chains.cards) EXPECT_LE(card.r.R, chains.width);
}

class RoutingMatrixTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor editor{synth};

  void SetUp() override {
    editor.Advance(100);
    synth.editor->ShowRoutingMatrix();
    editor.Advance(40);
  }
  double Value(int oscillator, int slot) {
    return synth.ParamValue(ParamIndex::Block(oscillator, slot));
  }
  // Where `text` is written.
  Point Find(const std::string& text) {
    // Listens to the texts of one full redraw and keeps the middle of the first that matches
    // exactly. Boxes come in pixels and are divided by the scale to give pointer coordinates. An x
    // of 0 means that nothing was found.
    IGraphics& graphics = editor.Graphics();
    Point found;
    graphics.onText = [&](std::string_view written, const PixelRect& box) {
      if (written != text || found.x != 0) return;
      const float scale = graphics.TotalScale();
      found = {float(box.left + box.right) / 2 / scale, float(box.top + box.bottom) / 2 / scale};
    };
    graphics.Invalidate();
    graphics.Frame();
    // The listener refers to local variables, so it must be gone before the function returns.
    graphics.onText = nullptr;
    EXPECT_NE(found.x, 0) << text;
    return found;
  }
  void Drag(Point from, Point to) {
    editor.Press(from);
    // The first short move begins the drag; the second goes to the target.
    editor.Drag({from.x + 10, from.y + 10});
    editor.Drag(to);
    editor.Release(to);
    editor.Advance(600);
  }
  FxChainStages Stages() { return synth.pedals.Stages(); }
};

TEST_F(RoutingMatrixTest, ACardThatIsDroppedOnAnotherModulatesIt) {
  host.Note(69, 100);
  const auto sidebands = [&] {
    host.Render(9600);
    const Sound sound = host.Render(9600);
    // 1320 Hz is the third harmonic of the note at 440 Hz. It has to grow against the fundamental
    // when oscillator 2 modulates oscillator 1.
    return sound.LevelAt(1320) / sound.LevelAt(440);
  };
  const double before = sidebands();
  Drag(Find("OSC 2"), Find("OSC 1"));
  EXPECT_EQ(Value(1, kSlotSendTo), 1);
  EXPECT_EQ(Value(1, kSlotDfm), 1);
  EXPECT_GT(sidebands(), before + 0.05);

  // On the left half it feeds both.
  const Point third = Find("OSC 3");
  // The point 40 below the name is on the left half of the third card. There the target is added
  // to the first: 1 | 4 = 5.
  Drag(Find("OSC 2"), {third.x, third.y + 40});
  EXPECT_EQ(Value(1, kSlotSendTo), 5);
  // No loops: the carrier can't modulate its modulator.
  const Point carrier = Find("OSC 1"), modulator = Find("OSC 2");
  editor.Press(carrier);
  editor.Drag({carrier.x + 10, carrier.y + 10});
  editor.Drag(modulator);
  editor.Advance(40);
  // The text is drawn while the card is held over the target, so it is looked for before the
  // release. Find itself reports when it is missing.
  Find("LOOP UNAVAILABLE");
  editor.Release(modulator);
  EXPECT_EQ(Value(0, kSlotSendTo), 0);
  EXPECT_EQ(Value(1, kSlotSendTo), 5);
  // The refused drop has left no step, so this Undo already takes back the second target, and the
  // next one the first route with its modulation.
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Value(1, kSlotSendTo), 1);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Value(1, kSlotSendTo) + Value(1, kSlotDfm), 0);
}

TEST_F(RoutingMatrixTest, LookingChangesNoWave) {
  synth.EditParam(ParamIndex::Block(0, kSlotWaveform), kWaveRandomSquare);
  editor.Advance(100);
  // Find redraws everything, and showing the name of the wave must not write the parameter.
  Find("RndSq");
  EXPECT_EQ(Value(0, kSlotWaveform), kWaveRandomSquare);
}

TEST_F(RoutingMatrixTest, PedalsMoveBetweenStages) {
  const FxChainStages before = Stages();
  const Point delay = Find("DELAY  v");
  // A short drag that ends on the same card changes no stage.
  Drag(delay, {delay.x + 10, delay.y + 3});
  EXPECT_EQ(Stages(), before);
  // Dropped on the equalizer, the delay joins its stage instead of getting its own.
  Drag(delay, Find("EQ  v"));
  EXPECT_EQ(Stages(), (FxChainStages{{0, 8}, {1}, {7}, {9}}));
  // The board follows.
  synth.editor->ShowOverlay(synth.editor->routingMatrixOverlay, false);
  synth.editor->ToggleFxBoard();
  editor.Advance(40);
  EXPECT_TRUE(synth.editor->fxOverlay->IsPlaced(8));
}

// What the pointer rests on is heard, and forgotten when the menu closes without a choice.
TEST_F(RoutingMatrixTest, BlendsAreHeardBeforeTheyAreChosen) {
  synth.editor->routingMatrixOverlay->ShowOscillator(0);
  synth.history.Reset();
  synth.stateModified = false;
  // The button bears the name of the present blend: BLD while it is off, Mult for multiply. The
  // caller therefore has to say which one to look for.
  const auto open = [&](const char* name = "BLD") {
    editor.Advance(600);
    editor.Click(Find(name));
    editor.Advance(600);
  };
  open();
  editor.Move(Find("Screen"));
  editor.Advance(100);
  // The parameter has the value that is tried, so it can be heard. Escape puts the old one back
  // and leaves neither a step nor a modified state.
  EXPECT_EQ(Value(0, kSlotBlend), kBlendScreen);
  editor.KeyDown(IKeyPress::kEscape);
  editor.Advance(100);
  EXPECT_EQ(Value(0, kSlotBlend), kBlendOff);
  EXPECT_FALSE(synth.stateModified);
  EXPECT_FALSE(synth.history.CanUndo());
  // A state that is loaded meanwhile stays.
  std::vector<uint8_t> state;
  // Saved while the blend is off. It is loaded again with the menu open on multiply, and Escape
  // must then keep the loaded value and not bring multiply back.
  synth.HostSaveState(state);
  synth.EditParam(ParamIndex::Block(0, kSlotBlend), kBlendMultiply);
  synth.history.Reset();
  open("Mult");
  synth.HostLoadState(state.data(), state.size());
  editor.Advance(100);
  editor.KeyDown(IKeyPress::kEscape);
  editor.Advance(100);
  EXPECT_EQ(Value(0, kSlotBlend), kBlendOff);
  open();
  editor.Click(Find("Screen"));
  editor.Advance(100);
  EXPECT_EQ(Value(0, kSlotBlend), kBlendScreen);
  EXPECT_TRUE(synth.history.Undo());
  // Undo goes to the value from before the menu, as if nothing had been tried in between.
  EXPECT_EQ(Value(0, kSlotBlend), kBlendOff);
  EXPECT_FALSE(synth.history.CanUndo());
}

TEST_F(RoutingMatrixTest, BarsAreDraggedAndResetByADoubleClick) {
  synth.editor->routingMatrixOverlay->ShowOscillator(0);
  editor.Advance(100);
  const Point tune = Find("0 st");
  editor.Press(tune);
  editor.Drag({tune.x + 130, tune.y});  // a quarter of the range and a bit
  editor.Release({tune.x + 130, tune.y});
  const double raised = Value(0, kSlotTune);
  EXPECT_GT(raised, 4);
  // The bar moves in whole semitones, wherever the pointer stops.
  EXPECT_EQ(raised, std::round(raised));
  editor.Advance(600);
  editor.DoubleClick(tune);
  EXPECT_EQ(Value(0, kSlotTune), 0);
  // The reset is a step of its own, so Undo gives the dragged value back.
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(Value(0, kSlotTune), raised);
}

TEST_F(RoutingMatrixTest, SendsWakeASilentPedal) {
  const Point chip = Find("EQ  v");
  const float z = 1.2f;
  // The distances are those without zoom, so they are multiplied by z: 61 * 1.2 = 73.2 to the
  // right of the middle of the name.
  const Point first{chip.x + (42 + 6 + 13) * z, chip.y};
  const int send = ParamIndex::RoutingMatrixParam(kPedalEq, 0), mix = 2218;
  synth.EditParam(send, 0);
  synth.EditParam(mix, 0);
  editor.Click(first);
  EXPECT_EQ(synth.ParamValue(send), 1);
  // With a mix of 0 an open send would stay silent, so the click raises it to 50 as well. Closing
  // the send later leaves the mix alone.
  EXPECT_EQ(synth.ParamValue(mix), 50);
  editor.Advance(600);
  editor.Click(first);
  EXPECT_EQ(synth.ParamValue(send), 0);
  EXPECT_EQ(synth.ParamValue(mix), 50);
}

TEST_F(RoutingMatrixTest, ZoomsAroundThePointer) {
  editor.Graphics().Resize(720, 640, 1);
  const Point chip = Find("DIST  v");
  for (int i = 0; i < 4; ++i) {
    // The pointer stays at the first place through all four steps with Ctrl held. Later places are
    // compared with that one, so small shifts may not add up to more than 2.
    editor.Graphics().Wheel(chip.x, chip.y, {.C = true}, 1);
    const Point now = Find("DIST  v");
    EXPECT_NEAR(now.x, chip.x, 2);
    EXPECT_NEAR(now.y, chip.y, 2);
  }
}

}  // namespace
}  // namespace zarvine
