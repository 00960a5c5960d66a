#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "songedit/SeqModel.h"

namespace zarvine {

class ArrangementEditor;

// Tracks of oscillators that share their notes, because one modulates the other or because the user
// linked them, and the items on them that are copies of each other.
class TrackLinks {
 public:
  explicit TrackLinks(ArrangementEditor& edit) : mEdit(edit) {}

  bool TracksLinked(int a, int b) const;       // by how the oscillators are connected
  bool AreLinked(int a, int b) const;          // likewise, or in one group
  bool SharesArpeggiator(int a, int b) const;  // one follows the other's
  int Closure(int trackMask) const;            // with all tracks that are linked to them
  int ArpLeaders(int trackMask) const;    // who follows an arpeggiator plays its track, not his own
  int ArpFollowers(int trackMask) const;  // with all oscillators that play these tracks
  int ItemLinkTrackMask(int track, int item) const;  // those with copies of it or linked to its own
  std::vector<ItemRef> CollectLinkedItems(int track, int item) const;  // with the item itself

  // ---- After edits. These change the working copy only.
  // After changes of tracks or connections. What a track has comes to those that it is newly linked
  // to, and what was `added` to all that it is linked to, where there is room.
  void RepairLinkGroups(const std::vector<ItemRef>& added = {});
  void MergeLinkedTrackItems();
  void ClearOrphanItemLinks();
  void KeepCopiesApart(const SeqItem& deleted);  // else they would bring it back
  void SyncLinkedItemNotes();                    // the active item's notes go to its copies
  // Selects the tracks that belong to the selected items, unless they are chosen by hand or record.
  void SyncLinkedTracks();
  int NewItemLinkId() const;

  // Repairs the groups when oscillators were connected.
  void FollowConnections(bool recordUndo);

  // ---- Commands
  // All of the above.
  void ApplyTrackLinks(bool recordUndo, const std::vector<ItemRef>& added = {});
  void LinkSelectedTracks();
  void UnlinkTrackGroup(int group);
  void UnlinkActiveItem();

 private:
  using Groups = std::array<int, kGlobalTrack>;    // the first track of each track's group
  using Partners = std::array<int, kGlobalTrack>;  // a bit for each track of each track's group

  int GroupMembers(int group) const;  // a bit for each track
  bool ResolveOldGroups();
  Groups FindGroups() const;
  bool NumberGroups(const Groups& groupOf);
  bool SplitItemLinksByGroup(const Groups& groupOf);
  bool CopyItemsAcrossGroups(const std::vector<ItemRef>& added, const Partners& before);
  void FinishLinking();
  int NewLinkGroup() const;

  ArrangementEditor& mEdit;
  uint64_t mConnections = 0;  // a bit for each two oscillators, as the groups were made for
};

}  // namespace zarvine
