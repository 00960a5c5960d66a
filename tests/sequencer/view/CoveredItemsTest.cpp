#include "sequencer/gestures/OpenArrangement.h"

namespace zarvine {
namespace {

class CoveredItemsTest : public OpenArrangement {
 protected:
  void Put(int track, std::vector<SeqRange> places) {
    std::vector<SeqItem>& items = edit.tracks[size_t(track)].items;
    items.clear();
    for (const SeqRange& place : places) {
      SeqItem& item = items.emplace_back();
      item.start = place.start;
      item.length = place.Length();
    }
    edit.Edited();
  }
  std::vector<int> Covered() const {
    const std::vector<CoveredTarget>& targets = view.Layout().coveredTargets;
    return targets.empty() ? std::vector<int>() : targets.front().items;
  }
  Point Button() const { return MiddleOf(view.Layout().coveredTargets.at(0).rect); }
};

TEST_F(CoveredItemsTest, FindsThoseOfWhichNothingIsSeen) {
  struct Case {
    const char* what;
    std::vector<SeqRange> places;
    std::vector<int> covered;
  } const cases[] = {
      {"side by side", {{0, 1}, {1, 2}, {2, 2.02f}, {2.02f, 2.04f}}, {}},
      {"a copy on itself", {{4, 5}, {4, 5}}, {0}},
      {"all passes of a loop", {{0, 4}, {0, 4}, {0, 4}}, {1, 0}},
      {"within another", {{6, 7}, {4, 8}}, {0}},
      {"upon another", {{4, 8}, {6, 7}}, {}},
      {"partly", {{4, 8}, {6, 10}}, {}},
      {"below two", {{4, 8}, {4, 6}, {6, 8}}, {0}},
  };
  for (const int track : {0, int(kMicTrack)}) {
    for (const Case& c : cases) {
      Put(track, c.places);
      if (track == kMicTrack) ScrollDown();
      EXPECT_EQ(Covered(), c.covered) << c.what << ", track " << track;
    }
    Put(track, {});
  }
}

TEST_F(CoveredItemsTest, BringsUpOneAfterTheOther) {
  Put(0, {{0, 16}, {0, 16}, {0, 16}});
  EXPECT_EQ(view.Layout().ItemAt(At(0, 8).x, At(0, 8).y)->item, 2);
  for (const int next : {1, 0, 2, 1}) {
    for (const float beat : {1.0f, 15.0f}) {  // its handles stand at that end
      editor.Move(At(0, beat));
      editor.Advance(20);
      EXPECT_FALSE(view.Layout().IsOnItemTool(Button().x, Button().y)) << beat;
    }
    EXPECT_EQ(view.HintIdAt(Button().x, Button().y), 52079);
    editor.Click(Button());  // quickly, which is no double click
    EXPECT_FALSE(edit.noteEditorOpen);
    EXPECT_EQ(edit.activeItem, next);
    EXPECT_EQ(edit.ItemsToEdit().size(), 1u);
    EXPECT_EQ(view.Layout().ItemAt(At(0, 8).x, At(0, 8).y)->item, next);
  }
  editor.Advance(500);
  Drag(At(0, 8), At(1, 8));
  EXPECT_EQ(Items(0).size(), 2u);
  EXPECT_EQ(Items(1).size(), 1u);
}

TEST_F(CoveredItemsTest, LeavesTheHandlesOfTheChosenItemInReach) {
  Put(0, {{8, 9}, {8, 9}, {7, 8}});
  Tap(At(0, 7.5f));
  const IRECT& length = view.Layout().lengthHandleRect;
  ASSERT_TRUE(length.Intersects(view.Layout().coveredTargets.at(0).rect));
  Drag(MiddleOf(length), {length.CentreX() + 2 * view.Layout().PixelsPerBeat(), length.CentreY()});
  EXPECT_EQ(Items(0)[2].length, 3);
}

}  // namespace
}  // namespace zarvine
