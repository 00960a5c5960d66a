/*
 * Checks the edits that turn several items or notes into one, by comparing each item's notes as
 * text. Both edits keep to the bounds of the item: what lies behind its end is cut or left out.
 */
#include <gtest/gtest.h>

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {
namespace {

SeqItem Item(float start, float length, std::vector<SeqNote> notes) {
  SeqItem item;
  item.start = start;
  item.length = length;
  item.notes = std::move(notes);
  return item;
}

// "start+length:pitch/velocity" of every note.
std::string Text(const SeqItem& item) {
  std::string text;
  for (const SeqNote& note : item.notes) {
    char part[64];
    snprintf(part, sizeof part, "%g+%g:%d/%d ", double(note.start), double(note.length), note.pitch,
             note.velocity);
    text += part;
  }
  return text;
}

TEST(ItemEdits, MergedItemsSoundAsBefore) {
  const SeqItem merged = SeqItem::MergeItems(
      {Item(4, 2, {{0, 1, 62, 90}}), Item(0, 2, {{1.5f, 1, 60, 80}, {2.5f, 1, 61, 80}})});
  EXPECT_EQ(merged.start, 0);
  EXPECT_EQ(merged.length, 6);
  EXPECT_TRUE(merged.unlinked);
  EXPECT_EQ(Text(merged), "1.5+0.5:60/80 4+1:62/90 ");
  EXPECT_EQ(SeqItem::MergeItems({}).length, 1);
}

TEST(ItemEdits, KnowsWhatCanBeJoined) {
  const SeqItem item = Item(0, 8, {{0, 1, 60}, {1, 1, 62}, {2, 1, 64}, {3, 1, 60}});
  EXPECT_TRUE(item.CanJoinNotes({0, 1, 3}));
  EXPECT_FALSE(item.CanJoinNotes({0, 1, 2}));
  // One note named twice is no pair, and indices outside the list count for nothing.
  EXPECT_FALSE(item.CanJoinNotes({0, 0}));
  EXPECT_FALSE(item.CanJoinNotes({0, 4, -1}));
}

TEST(ItemEdits, JoinsNotesOfOnePitch) {
  SeqItem item = Item(0, 8, {{3, 1, 60, 70}, {2, 1, 65, 50}, {1, 1, 60, 90}, {0, 1, 60, 20}});
  std::vector<int> selected;
  EXPECT_TRUE(item.JoinNotes({0, 1, 2}, &selected));
  EXPECT_EQ(Text(item), "0+1:60/20 1+3:60/90 2+1:65/50 ");
  // The joined note keeps the velocity of its earliest part, and the indices are those after
  // sorting.
  EXPECT_EQ(selected, (std::vector<int>{1, 2}));

  SeqItem late = Item(0, 4, {{3, 0.5f, 60}, {3.5f, 3, 60}});
  EXPECT_TRUE(late.JoinNotes({0, 1}));
  EXPECT_EQ(Text(late), "3+1:60/100 ");

  SeqItem beyond = Item(0, 4, {{4, 1, 60}, {5, 1, 60}});
  EXPECT_TRUE(beyond.JoinNotes({0, 1}));
  // No room is left behind the item's end, so the least length applies.
  EXPECT_FLOAT_EQ(beyond.notes.at(0).length, 0.01f);
}

}  // namespace
}  // namespace zarvine
