#include "plugin/Metronome.h"
#include "sequencer/gestures/OpenArrangement.h"
#include "ui/kit/IPopupMenuControl.h"

namespace zarvine {
namespace {

using SeqMenusTest = OpenArrangement;

// Entries that open further ones can be chosen themselves.
TEST_F(SeqMenusTest, TheSnapMenusEntriesWithSubMenusCanBeChosen) {
  const auto choose = [this](int entry) {
    editor.Click(MiddleOf(view.Layout().recButtonRect), {.R = true});
    editor.Advance(500);
    ASSERT_TRUE(
        dynamic_cast<IPopupMenuControl&>(*editor.Graphics().GetPopupPresenter()).Choose({entry}));
    editor.Advance(500);
  };
  choose(6);
  EXPECT_EQ(edit.snapKind, 1);
  EXPECT_EQ(edit.snapBeats, 0.375f);
  choose(7);
  EXPECT_EQ(edit.snapKind, 2);
  EXPECT_NEAR(edit.snapBeats, 1 / 6.0f, 1e-6);
  for (bool on : {false, true}) {
    choose(10);
    EXPECT_EQ(synth.metronome.enabled, on);
    choose(11);
    EXPECT_EQ(synth.metronome.preCountEnabled, on);
  }
  choose(8);
  EXPECT_EQ(edit.snapBeats, 0);
}

}  // namespace
}  // namespace zarvine
