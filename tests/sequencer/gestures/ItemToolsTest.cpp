#include "sequencer/gestures/OpenArrangement.h"

namespace zarvine {
namespace {

using ItemTools = OpenArrangement;

TEST_F(ItemTools, LeaveAShortItemInSight) {
  view.feedback.hoverLeftEdge = true;  // of the item that was active before
  Tap(At(0, 0.1f));
  ASSERT_EQ(Items(0).size(), 1u);
  const SeqLayout& layout = view.Layout();
  EXPECT_FALSE(layout.lengthHandleRect.Intersects(layout.itemTargets.front().body));
  for (float beat : {0.1f, 0.9f}) {
    editor.Move(At(0, beat));
    editor.Advance(50);
    EXPECT_FALSE(layout.lengthHandleRect.Intersects(layout.itemTargets.front().body)) << beat;
  }
}

}  // namespace
}  // namespace zarvine
