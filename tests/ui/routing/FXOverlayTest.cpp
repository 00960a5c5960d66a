/*
 * Works the board of effect pedals with the pointer: cards are moved between stages, taken from
 * the drawer and removed, sends are opened, and link depths and pages are changed. The fixture
 * opens the board, finds controls among those in the window and turns their rectangles into points
 * to press. Results are read back from the chain's stages, the parameters, the history or the
 * drawn pixels. Time has to be advanced after most gestures, because cards move to their new
 * places.
 */
#include "ui/routing/FXOverlay.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/fx/PedalBoard.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/routing/FXRoutingMatrixSlot.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

using Point = TestEditor::Point;

class PedalViewsTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor editor{synth};

  void OpenBoard() {
    editor.Advance(100);
    synth.editor->ToggleFxBoard();
    editor.Advance(40);
  }
  // Goes through all controls of the window and keeps the visible ones of the wanted type, in the
  // window's order. The pointers are good for the moment, so callers ask again after a change.
  template <typename Control>
  std::vector<Control*> Shown() {
    std::vector<Control*> found;
    for (int i = 0; i < editor.Graphics().ControlCount(); ++i) {
      auto* control = dynamic_cast<Control*>(editor.Graphics().GetControl(i));
      if (control && !control->IsHidden()) found.push_back(control);
    }
    return found;
  }
  FXPedalBody* Body(FxNodeId node) {
    for (FXPedalBody* body : Shown<FXPedalBody>()) {
      if (body->Node() == node) return body;
    }
    return nullptr;
  }
  // The point lies in the strip at the top of the card by which it is dragged. The pedal must be
  // shown, as Body gives null for others.
  Point Head(FxNodeId node) {
    const IRECT& r = Body(node)->mRECT;
    return {r.CentreX(), r.T + 12};
  }
  // The cards make room for one more when a drag begins; only then `to` is asked where to.
  void Drag(Point from, const std::function<Point()>& to) {
    editor.Press(from);
    // A move of 6 is enough to begin the drag. The time after it lets the cards slide, so that
    // `to` measures their new places.
    editor.Drag({from.x + 6, from.y});
    editor.Advance(600);
    const Point end = to();
    editor.Drag(end);
    editor.Release(end);
    editor.Advance(600);
  }
  FxChainStages Stages() { return synth.pedals.Stages(); }
};

using FXOverlayTest = PedalViewsTest;

TEST_F(FXOverlayTest, ShowsTheDefaultChainAndAChipOfEachType) {
  // Opened and closed again, the board must leave none of its cards or slots visible.
  synth.editor->ToggleFxBoard();
  synth.editor->ToggleFxBoard();
  EXPECT_TRUE(Shown<FXPedalBody>().empty());
  EXPECT_TRUE(Shown<FXRoutingMatrixSlot>().empty());
  OpenBoard();
  std::vector<FxNodeId> nodes;
  for (const FxNodeId node :
       {kPedalEq, kPedalDistortion, kPedalFilter, kPedalDelay, kPedalReverb}) {
    ASSERT_NE(Body(node), nullptr);
    nodes.push_back(node);
  }
  EXPECT_EQ(Shown<FXPedalBody>().size(), nodes.size());
  // Five pedals with a slot for each of the eight oscillators make 40.
  EXPECT_EQ(Shown<FXRoutingMatrixSlot>().size(), nodes.size() * kOscillators);
  const FXOverlay& board = *synth.editor->fxOverlay;
  std::vector<const FXPedalBody*> chips;
  // A chip is wider than the step of 10, so it is met several times in a row; it is counted when
  // it differs from the one before.
  for (float x = board.mRECT.L; x < board.mRECT.R; x += 10) {
    const FXPedalBody* chip = board.ChipAt(x, board.mRECT.B - 50);
    if (chip && (chips.empty() || chips.back() != chip)) chips.push_back(chip);
  }
  ASSERT_EQ(chips.size(), 11u);
  // A chip stands for the next free pedal of its type. Delay and reverb are in the chain already,
  // so their chips give the second one, index 1, while volume still gives index 0.
  EXPECT_EQ(chips[0]->Node(), GetFxNodeId(kPedalDelay, 1));
  EXPECT_EQ(chips[1]->Node(), GetFxNodeId(kPedalReverb, 1));
  EXPECT_EQ(chips[10]->Node(), GetFxNodeId(kPedalVolume, 0));
}

TEST_F(FXOverlayTest, TheNamesOfOpenSendsCanBeRead) {
  for (int o = 0; o < kOscillators; ++o) synth.EditParam(ParamIndex::RoutingMatrixParam(0, o), 1);
  // At scale 1 a unit of the layout is one pixel, so rectangles can be used directly as places in
  // the image.
  ASSERT_TRUE(editor.Graphics().Resize(1740, 1156, 1));
  OpenBoard();
  TestImage image;
  const auto brightness = [&](float x, float y) {  // as an eye sees it, 0..1
    const uint32_t argb = image.At(int(x), int(y));
    // The colour parts are made linear with a power of 2.2 and then weighted. The weights add up
    // to 1, so white gives 1 and black 0.
    const auto part = [&](int shift) { return std::pow(double(argb >> shift & 255) / 255, 2.2); };
    return 0.21 * part(16) + 0.72 * part(8) + 0.07 * part(0);
  };
  // Compares the ground, taken 5 from the left edge, with the pixels in the middle of the slot and
  // keeps the strongest contrast. White on black would give 1.05 / 0.05 = 21, and no difference
  // gives 1.
  const auto contrastOf = [&](const IRECT& r) {
    editor.Advance(40);
    image = editor.Pixels();
    const double ground = brightness(r.L + 5, r.CentreY());
    double contrast = 1;
    for (float y = r.CentreY() - 5; y < r.CentreY() + 5; ++y) {
      for (float x = r.CentreX() - 15; x < r.CentreX() + 15; ++x) {
        const double ink = brightness(x, y);
        contrast =
            std::max(contrast, (std::max(ink, ground) + 0.05) / (std::min(ink, ground) + 0.05));
      }
    }
    return contrast;
  };
  for (const FXRoutingMatrixSlot* slot : Shown<FXRoutingMatrixSlot>()) {
    // The sends of the first pedal were opened above; slots from the second pedal on are passed
    // over.
    if (slot->GetParamIdx() >= ParamIndex::RoutingMatrixParam(1, 0)) continue;
    EXPECT_GT(contrastOf(slot->mRECT), 3) << slot->GetParamIdx();
    editor.Move(OpenedEditor::CentreOf(slot));
    EXPECT_GT(contrastOf(slot->mRECT), 3) << slot->GetParamIdx() << " under the pointer";
  }
}

TEST_F(FXOverlayTest, CardsAreMovedRemovedAndTakenFromTheDrawer) {
  OpenBoard();
  const FxChainStages before = Stages();
  // Lifted and put back.
  const Point delay = Head(kPedalDelay);
  // The head is looked up again inside the callback, because the card's place may have moved since
  // the drag began.
  Drag(delay, [&] { return Head(kPedalDelay); });
  EXPECT_EQ(Stages(), before);
  // Into the gap before the distortion.
  Drag(delay, [&] { return Point{Body(kPedalDistortion)->mRECT.L - 7, delay.y}; });
  // Inner braces are one stage, and its pedals stand below each other. The numbers are nodes: 0
  // equalizer, 8 delay, 1 distortion, 7 filter, 9 reverb.
  EXPECT_EQ(Stages(), (FxChainStages{{0}, {8}, {1}, {7}, {9}}));
  // Below the equalizer.
  Drag(Head(kPedalReverb), [&] {
    const IRECT& eq = Body(kPedalEq)->mRECT;
    return Point{eq.CentreX(), eq.B + 7};
  });
  EXPECT_EQ(Stages(), (FxChainStages{{0, 9}, {8}, {1}, {7}}));
  // A copy, since the card goes away with the click near its upper left corner.
  const IRECT filter = Body(kPedalFilter)->mRECT;
  editor.Click({filter.L + 13, filter.T + 13});
  EXPECT_EQ(Stages(), (FxChainStages{{0, 9}, {8}, {1}}));
  editor.Advance(1000);
  const IRECT board = synth.editor->fxOverlay->mRECT;
  const Point drawer{board.L + 40, board.B - 50};
  // The node is read before the drag, because the drawer offers another one as soon as this one is
  // in the chain.
  const FxNodeId chip = synth.editor->fxOverlay->ChipAt(drawer.x, drawer.y)->Node();
  // A chip that is dropped on the drawer again adds nothing.
  Drag(drawer, [&] { return drawer; });
  EXPECT_EQ(Stages(), (FxChainStages{{0, 9}, {8}, {1}}));
  Drag(drawer, [&] { return Point{Body(kPedalDistortion)->mRECT.R + 7, delay.y}; });
  EXPECT_EQ(Stages(), (FxChainStages{{0, 9}, {8}, {1}, {chip}}));
  editor.Click({board.R - 30, board.T + 26});
  EXPECT_TRUE(synth.editor->fxOverlay->IsHidden());
}

TEST_F(FXOverlayTest, TakingAChipOutOfTheDrawerScrollsNothing) {
  synth.ArrangePedals({{0}, {1, 2, 3, 4, 5, 6, 7, 9}});  // higher than any window
  OpenBoard();
  const IRECT board = synth.editor->fxOverlay->mRECT;
  const float top = Body(kPedalEq)->mRECT.T;
  editor.Press({board.L + 40, board.B - 50});
  // The pointer is near the lower edge but has not left the drawer, so the board must stand still
  // however long it is held.
  editor.Drag({board.L + 40, board.B - 70});
  editor.Advance(600);
  EXPECT_EQ(Body(kPedalEq)->mRECT.T, top);
  // The chip has to leave the drawer first. When it then comes back to the lower edge, the board
  // scrolls and the equalizer moves up.
  editor.Drag({board.CentreX(), board.B - 200});
  editor.Drag({board.CentreX(), board.B - 20});
  editor.Advance(600);
  EXPECT_LT(Body(kPedalEq)->mRECT.T, top);
}

TEST_F(FXOverlayTest, ShowsWhatMovesAPedalBesideItsKnobs) {
  constexpr int kFilterCutoff = 2248;
  const auto ring = [&](int param) {
    for (ModMultiplierKnob* companion : Shown<ModMultiplierKnob>()) {
      if (companion->LinkedParam() == param) return companion;
    }
    // The cast gives both returns the same type, without which the lambda's return type could not
    // be deduced.
    return static_cast<ModMultiplierKnob*>(nullptr);
  };
  ToggleLink(synth, kSourceMacro + 1, kFilterCutoff);
  OpenBoard();
  ASSERT_NE(ring(kFilterCutoff), nullptr);
  const IRECT& place = ring(kFilterCutoff)->mRECT;
  const Point middle{place.L + 12, place.CentreY()};
  editor.Move(middle);
  editor.Advance(500);
  editor.Press(middle);
  editor.Drag({middle.x, middle.y + 240});
  editor.Release({middle.x, middle.y + 240});
  EXPECT_NEAR(GetLinkDepth(synth, kSourceMacro + 1, kFilterCutoff), 0.5, 0.01);
  // Nothing of it lies over the drawer.
  const IRECT board = synth.editor->fxOverlay->mRECT;
  ASSERT_NE(synth.editor->fxOverlay->ChipAt(board.L + 40, board.B - 50), nullptr);
  // The control's rectangle alone does not settle this: what counts is the part that is left after
  // clipping, and it must not cover the chip.
  EXPECT_FALSE(ring(kFilterCutoff)->VisiblePart().Contains(board.L + 40, board.B - 50));
}

TEST_F(FXOverlayTest, CellsAndButtonsOpenThePedal) {
  OpenBoard();
  const auto send = [&](int o) {
    return synth.ParamValue(ParamIndex::RoutingMatrixParam(kPedalEq, o));
  };
  const IRECT card = Body(kPedalEq)->mRECT;
  const auto cell = [&](int o) {
    for (FXRoutingMatrixSlot* slot : Shown<FXRoutingMatrixSlot>()) {
      if (slot->GetParamIdx() == ParamIndex::RoutingMatrixParam(kPedalEq, o)) {
        return TestEditor::CentreOf(slot);
      }
    }
    return Point{};
  };
  editor.Click(cell(5));
  EXPECT_EQ(send(5), 1);
  editor.Click(cell(5));
  EXPECT_EQ(send(5), 0);
  editor.Press(cell(6));
  editor.Drag({cell(6).x, cell(6).y - 60});
  editor.Release({cell(6).x, cell(6).y - 60});
  // A drag of 60 upwards gives a quarter, so the whole range takes 240.
  EXPECT_NEAR(send(6), 0.25, 0.01);

  const Point all{card.L + 20, card.B - 73};
  // The clicks on single cells are forgotten here, so that just the two clicks on the button can
  // be undone.
  synth.history.Reset();
  editor.Click(all);
  // One send is still open at 0.25, so the first click closes all of them; the second finds them
  // closed and opens all.
  for (int o = 0; o < kOscillators; ++o) EXPECT_EQ(send(o), 0);
  editor.Advance(600);
  editor.Click(all);
  for (int o = 0; o < kOscillators; ++o) EXPECT_EQ(send(o), 1);
  // Each click is one step for all eight sends. The second Undo must bring back 0.25, not just an
  // open or closed send.
  EXPECT_TRUE(synth.history.Undo());
  for (int o = 0; o < kOscillators; ++o) EXPECT_EQ(send(o), 0);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_NEAR(send(6), 0.25, 0.01);
  EXPECT_FALSE(synth.history.CanUndo());
}

TEST_F(FXOverlayTest, AReverbHasTwoPages) {
  OpenBoard();
  const auto shows = [&](int param) {
    for (ModulatableKnob* knob : Shown<ModulatableKnob>()) {
      if (knob->GetParamIdx() == param) return true;
    }
    return false;
  };
  // The numbers are parameters: 2260 has its knob on the first page, 2259 and 2261 on the second.
  EXPECT_TRUE(shows(2260));
  EXPECT_FALSE(shows(2259));
  const IRECT card = Body(kPedalReverb)->mRECT;
  editor.Click({card.R - 20, card.T + 12});
  EXPECT_FALSE(shows(2260));
  EXPECT_TRUE(shows(2259));
  EXPECT_TRUE(shows(2261));
  // Turning the page is a step in the history, so Undo turns it back.
  EXPECT_TRUE(synth.history.Undo());
  editor.Advance(40);
  EXPECT_TRUE(shows(2260));
}

}  // namespace
}  // namespace zarvine
