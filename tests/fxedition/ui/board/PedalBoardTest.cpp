/*
 * Pedals are dragged over the board and into the tray here, and PedalStages tells what became of
 * it. Its outer list holds the columns from left to right, its inner ones the pedals from top to
 * bottom. Cards gives the shown pedals in that same order, so an index into it can be matched with
 * the stages. Since cards move as soon as a drag begins, targets are looked up during the drag.
 * The last tests turn to the controls on the cards and to scrolling.
 */
#include "fxedition/ui/board/PedalBoard.h"

#include "engine/ParamIndex.h"
#include "fxedition/ui/EffectWindow.h"
#include "fxedition/ui/board/FXOverlay.h"
#include "fxedition/ui/board/FXPedalBody.h"
#include "fxedition/ui/links/ModulatableKnob.h"

namespace fxedition {
namespace {

using Stages = FxChainStages;
using zarvine::kPedalChorus, zarvine::kPedalReverb;

class PedalBoardTest : public EffectWindow {
 protected:
  std::vector<IRECT> Cards() {  // from the left
    std::vector<IRECT> found;
    for (int i = 0; i < editor.Graphics().ControlCount(); ++i) {
      const auto* card = dynamic_cast<FXPedalBody*>(editor.Graphics().GetControl(i));
      if (card && !card->IsHidden()) found.push_back(card->mRECT);
    }
    // Sorted by column and then by height, for the order of the controls in the graphics needn't
    // be that of the board.
    std::sort(found.begin(), found.end(), [](const IRECT& a, const IRECT& b) {
      return a.L < b.L || (a.L == b.L && a.T < b.T);
    });
    return found;
  }
  // Throws if the name isn't shown, which ends the test there instead of pressing at a wrong
  // place.
  Point Title(const std::string& name) { return editor.FindText(name).value(); }
};

TEST_F(PedalBoardTest, AFreshOneHasFiveColumnsAndFivePedalsInTheTray) {
  const std::vector<IRECT> cards = Cards();
  ASSERT_EQ(cards.size(), 5u);
  for (size_t i = 1; i < 5; ++i) {
    EXPECT_EQ(cards[i].L, cards[i - 1].R + 20);
    EXPECT_EQ(cards[i].T, cards[0].T);
  }
  for (const char* name : {"Bitcrusher", "Compressor", "Phaser", "Flanger", "Chorus"}) {
    // The other five names stand below the cards, so they are in the tray.
    EXPECT_GT(Title(name).y, cards[0].B) << name;
  }
}

TEST_F(PedalBoardTest, APedalIsHeardWhereItIsDropped) {
  played.Set(2247, 100);  // the chorus' mix
  const Sound tone = Tone(440, 9600);
  const auto isChanged = [&] {
    played.host.Input(tone);
    const Sound out = played.host.Render(9600);
    // Sample 9000 lies late in the 9600, when the effect has had time to set in.
    return std::abs(out.channels[0][9000] - tone.channels[0][9000]) > 1e-3;
  };
  // The mix is at 100 already, but a pedal in the tray changes nothing.
  EXPECT_FALSE(isChanged());
  // The cards make room for one more column when the drag begins.
  editor.Press(Title("Chorus"));
  editor.Drag({700, 900});
  editor.Advance(500);
  const IRECT distortion = Cards()[1];
  editor.Drag({distortion.R + 10, 600});
  editor.Advance(500);
  // Cards stand 20 units apart otherwise, so this gap has room for a whole column. Moving 2 units
  // further must not close it before the release.
  EXPECT_GT(Cards()[2].L - distortion.R, 225);  // a gap opens under the pointer, and stays
  editor.Drag({distortion.R + 12, 600});
  editor.Release({distortion.R + 12, 600});
  EXPECT_EQ(fx.PedalStages(), (Stages{{0}, {1}, {kPedalChorus}, {7}, {8}, {9}}));
  EXPECT_TRUE(isChanged());

  editor.Advance(500);
  Carry(Title("Chorus"), [this] {
    const IRECT filter = Cards()[3];
    // 60 units under a card means the same column, so the chorus joins pedal 7 and its own column
    // disappears.
    return Point{filter.CentreX(), filter.B + 60};
  });
  EXPECT_EQ(fx.PedalStages(), (Stages{{0}, {1}, {7, kPedalChorus}, {8}, {9}}));
}

TEST_F(PedalBoardTest, APedalThatIsDroppedNowhereComesBack) {
  const Stages before = fx.PedalStages();
  const Point eq = Title("EQ");
  editor.Press(eq);
  // A move of 6 units is too little to change the order.
  editor.Drag({eq.x + 6, eq.y});
  editor.Release({eq.x + 6, eq.y});
  EXPECT_EQ(fx.PedalStages(), before);
  // The middle of another card is no place to drop on either, nor is the tray for a pedal that
  // lies there already.
  Carry(eq, [this] { return Point{Cards()[3].CentreX(), Cards()[3].CentreY()}; });
  EXPECT_EQ(fx.PedalStages(), before);
  Carry(Title("Phaser"), Title("Flanger"));
  EXPECT_EQ(fx.PedalStages(), before);
}

// There is room for that, too, while all pedals are on the board.
TEST_F(PedalBoardTest, APedalIsPutAwayByDraggingItToTheBottom) {
  const Point bottom{700, float(editor.Graphics().Height()) - 20};
  Carry(Title("Delay"), bottom);
  EXPECT_EQ(fx.PedalStages(), (Stages{{0}, {1}, {7}, {9}}));
  Carry(Title("Phaser"), bottom);
  EXPECT_EQ(fx.PedalStages(), (Stages{{0}, {1}, {7}, {9}}));

  fx.ArrangePedals({{0, 1}, {2, 3}, {4, 5}, {6, 7}, {8, 9}});
  // The order was changed past the editor. The flag has it take the new one over before the drag.
  fx.stateLoaded = true;
  editor.Advance(50);
  Carry(Title("EQ"), bottom);
  // The EQ is pedal 0, so its column keeps only pedal 1.
  EXPECT_EQ(fx.PedalStages()[0], std::vector{1});
}

TEST_F(PedalBoardTest, FollowsALoadedStateInTheMiddleOfADrag) {
  iplug::ByteChunk state;
  // An order that dragging wouldn't make: an empty column, pedal 9 twice, and 77, which is no
  // pedal. It has to stay as it was loaded until the user changes something.
  const Stages stored = {{9, 0}, {}, {5, 9, 77}};
  fx.ArrangePedals(stored);
  fx.SerializeState(state);
  fx.ResetToInitPreset();
  editor.Advance(50);
  EXPECT_EQ(Cards().size(), 5u);

  editor.Press(Title("EQ"));
  editor.Drag({900, 400});
  fx.UnserializeState(state, 0);
  editor.Advance(50);
  editor.Release({900, 400});
  // The release belongs to a drag from before the load, so it must not move anything in the loaded
  // order.
  EXPECT_EQ(fx.PedalStages(), stored);
  // Cards for 9, 0 and 5 only: the second 9 and 77 get none.
  ASSERT_EQ(Cards().size(), 3u);
  EXPECT_EQ(Cards()[0].L, Cards()[1].L);
  editor.Click({Cards()[2].L + 13, Cards()[2].T + 13});  // into the tray
  // The first change by the user tidies up: with pedal 5 gone, the empty column, the double and
  // the unknown number go as well.
  EXPECT_EQ(fx.PedalStages(), (Stages{{9, 0}}));
}

TEST_F(PedalBoardTest, TheReverbShowsOneOfTwoPages) {
  constexpr int kDecay = 2259, kSize = 2260, kWidth = 2268;
  EXPECT_TRUE(Find<ModulatableKnob>(kSize) && !Find<ModulatableKnob>(kDecay));
  editor.Click(editor.FindText("BASIC").value());
  EXPECT_TRUE(!Find<ModulatableKnob>(kSize) && Find<ModulatableKnob>(kDecay));
  EXPECT_TRUE(Find<ModulatableKnob>(kWidth));
  // The page is a parameter, so it also turns when the host sets it.
  played.Set(kParamReverbPage, 0);
  played.host.Render(256);
  editor.Advance(50);
  EXPECT_TRUE(Find<ModulatableKnob>(kSize) && !Find<ModulatableKnob>(kDecay));
}

TEST_F(PedalBoardTest, DrawsDelayTimesAnewWhenSyncTurnsThemIntoNotes) {
  ModulatableKnob* const time = Find<ModulatableKnob>(zarvine::kParamDelayTime1);
  editor.Advance(50);
  EXPECT_FALSE(time->IsDirty());
  fx.SendParameterValueFromUI(zarvine::kParamDelaySync, 1);
  // No time passes after the change, so the knob has to be marked at once. The check above makes
  // sure that it wasn't marked before.
  EXPECT_TRUE(time->IsDirty());
}

// What fits scrolls nowhere; else the tallest column ends above the tray.
TEST_F(PedalBoardTest, TheWheelScrollsTheBoardAndTurnsNoKnob) {
  const auto scroll = [&] {
    const ModulatableKnob* knob = Find<ModulatableKnob>(2215);
    // The pointer rests on a knob on purpose, since the wheel could turn that instead.
    for (int i = 0; i < 40; ++i) editor.Wheel(editor.CentreOf(knob), -1);
    editor.Advance(1000);
  };
  const float top = Cards()[0].T;
  scroll();
  EXPECT_EQ(Cards()[0].T, top);
  editor.Graphics().Resize(1000, 600, 1);
  scroll();
  // At a height of 600 the lower edge of the first card comes to rest at 506.
  EXPECT_NEAR(Cards()[0].B, 600 - 60 - 14 - 20, 1);
  EXPECT_EQ(fx.ParamValue(2215), fx.GetParam(2215)->Default());
}

}  // namespace
}  // namespace fxedition
