#pragma once

#include <vector>

#include "songedit/SeqModel.h"

namespace zarvine {

class ArrangementEditor;

// Points, notes or items, whatever is edited when COPY or PASTE is pressed.
class SeqClipboard {
 public:
  explicit SeqClipboard(ArrangementEditor& edit) : mEdit(edit) {}

  void CopySelection();
  void PasteSelection();
  void EnterOtherSong() { mIsOfOtherSong = true; }  // when it has been loaded

 private:
  struct Item {
    int track;
    SeqItem item;
    std::vector<AutomationLane> lanes;  // what they do below the item
    bool isCopy;                        // of another one here
  };

  void CopyItems();
  void FitToSong();
  void PastePoints();
  void PasteNotes();
  void PasteItems();
  std::vector<ItemRef> AddCopies(float beatsLater);
  void Select(const std::vector<ItemRef>& pasted);
  void PasteLanes(const Item& source, int track, float start);
  int MovedTarget(int target, int from, int to) const;

  ArrangementEditor& mEdit;
  std::vector<AutomationPoint> mPoints;
  std::vector<SeqNote> mNotes;
  std::vector<Item> mItems;
  int mActiveTrack = -1;  // when the items were copied
  // BPM, for which the clips among them are placed, and at which they were heard.
  double mTempo = 120, mHeardTempo = 120;
  bool mIsOfOtherSong = false;
};

}  // namespace zarvine
