#include "songedit/TrackLinks.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

#include "plugin/Reach.h"
#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr float kSamePlace = 0.001f;  // beats

template <typename F>
void ForEachOscItem(SeqModel& model, F&& use) {
  for (int t = 0; t < kGlobalTrack; ++t) {
    for (SeqItem& item : model.tracks[size_t(t)].items) use(t, item);
  }
}

bool IsSamePlace(const SeqItem& a, const SeqItem& b) {
  return std::fabs(a.start - b.start) <= kSamePlace && std::fabs(a.length - b.length) <= kSamePlace;
}

bool Overlap(const SeqItem& a, const SeqItem& b) {
  return std::min(a.start + a.length, b.start + b.length) - std::max(a.start, b.start) > kSamePlace;
}

bool HaveSameNotes(const SeqItem& a, const SeqItem& b) {
  return std::equal(a.notes.begin(), a.notes.end(), b.notes.begin(), b.notes.end(),
                    [](const SeqNote& x, const SeqNote& y) {
                      return x.pitch == y.pitch && x.velocity == y.velocity &&
                             std::fabs(x.start - y.start) <= kSamePlace &&
                             std::fabs(x.length - y.length) <= kSamePlace;
                    });
}

// Notes of copies come from the same played keys.
void CopySourcePitches(SeqItem& from, SeqItem& to) {
  for (size_t i = 0; i < from.notes.size(); ++i) {
    SeqNote& note = from.notes[i];
    if (note.sourcePitch < 0) note.sourcePitch = note.pitch;
    to.notes[i].sourcePitch = note.sourcePitch;
  }
}

// The first number above 0 that isn't among them.
int SmallestUnused(std::vector<int>& used) {
  std::sort(used.begin(), used.end());
  int next = 1;
  for (const int id : used) {
    if (id == next) ++next;
  }
  return next;
}

}  // namespace

// ---- Questions

bool TrackLinks::TracksLinked(int a, int b) const {
  if (!SeqModel::IsOscTrack(a) || !SeqModel::IsOscTrack(b) || a == b) return false;
  if (mEdit.tracks[size_t(a)].unlinkMask >> b & 1) return false;
  if (mEdit.tracks[size_t(b)].unlinkMask >> a & 1) return false;
  return mEdit.plugin.SendsTo(a, b) || mEdit.plugin.SendsTo(b, a);
}

bool TrackLinks::SharesArpeggiator(int a, int b) const {
  return mEdit.plugin.arpLink[size_t(a)] == b || mEdit.plugin.arpLink[size_t(b)] == a;
}

bool TrackLinks::AreLinked(int a, int b) const {
  const int group = mEdit.tracks[size_t(a)].linkGroup;
  return (group != 0 && group == mEdit.tracks[size_t(b)].linkGroup) || TracksLinked(a, b);
}

int TrackLinks::Closure(int trackMask) const {
  return ReachFrom(trackMask, kGlobalTrack, [this](int a, int b) { return AreLinked(a, b); });
}

int TrackLinks::ArpLeaders(int trackMask) const {
  int mask = 0;
  for (int t = 0; t < kGlobalTrack; ++t) {
    if (trackMask >> t & 1) mask |= 1 << mEdit.plugin.ResolveArpLinkRoot(t);
  }
  return mask;
}

int TrackLinks::ArpFollowers(int trackMask) const {
  int mask = 0;
  for (int t = 0; t < kGlobalTrack; ++t) {
    mask |= (trackMask >> mEdit.plugin.ResolveArpLinkRoot(t) & 1) << t;
  }
  return mask;
}

int TrackLinks::ItemLinkTrackMask(int track, int index) const {
  const SeqItem* item = mEdit.Find({track, index});
  if (!item) return 0;
  int mask = SeqModel::IsOscTrack(track) ? 1 << track : 0;
  if (item->linkId != 0 && !item->unlinked) {
    ForEachOscItem(mEdit, [&](int t, const SeqItem& other) {
      if (other.linkId == item->linkId && !other.unlinked) mask |= 1 << t;
    });
  }
  return SeqModel::IsOscTrack(track) ? mask | GroupMembers(mEdit.tracks[size_t(track)].linkGroup)
                                     : mask;
}

int TrackLinks::GroupMembers(int group) const {
  int mask = 0;
  for (int t = 0; t < kGlobalTrack && group != 0; ++t) {
    mask |= (mEdit.tracks[size_t(t)].linkGroup == group) << t;
  }
  return mask;
}

std::vector<ItemRef> TrackLinks::CollectLinkedItems(int track, int index) const {
  const SeqItem* item = mEdit.Find({track, index});
  std::vector<ItemRef> copies;
  if (!item || !SeqModel::IsOscTrack(track)) return copies;
  for (int t = 0; t < kGlobalTrack; ++t) {
    const std::vector<SeqItem>& items = mEdit.tracks[size_t(t)].items;
    for (int i = 0; i < int(items.size()); ++i) {
      const bool isCopy = item->linkId != 0 && items[size_t(i)].linkId == item->linkId;
      if (isCopy || &items[size_t(i)] == item) copies.push_back({t, i});
    }
  }
  return copies;
}

int TrackLinks::NewItemLinkId() const {
  std::vector<int> used;
  for (const SeqTrack& track : mEdit.tracks) {
    for (const SeqItem& item : track.items) used.push_back(item.linkId);
  }
  return SmallestUnused(used);
}

int TrackLinks::NewLinkGroup() const {
  std::vector<int> used;
  for (const SeqTrack& track : mEdit.tracks) {
    used.push_back(track.linkGroup);
    used.push_back(track.manualLinkGroup);
  }
  return SmallestUnused(used);
}

// ---- Groups of tracks

void TrackLinks::RepairLinkGroups(const std::vector<ItemRef>& added) {
  bool changed = ResolveOldGroups();
  const Groups groupOf = FindGroups();
  Partners before;
  for (size_t t = 0; t < before.size(); ++t) before[t] = GroupMembers(mEdit.tracks[t].linkGroup);
  changed |= NumberGroups(groupOf);
  changed |= SplitItemLinksByGroup(groupOf);
  changed |= CopyItemsAcrossGroups(added, before);
  if (!changed) return;
  MergeLinkedTrackItems();
  ClearOrphanItemLinks();
  SyncLinkedTracks();
}

// Older projects don't say which groups the user made: those that no connection explains.
bool TrackLinks::ResolveOldGroups() {
  bool changed = false;
  for (int i = 0; i < kGlobalTrack; ++i) {
    if (mEdit.tracks[size_t(i)].manualLinkGroup >= 0) continue;
    const int group = mEdit.tracks[size_t(i)].linkGroup;
    bool isExplained = false;
    for (int x = 0; x < kGlobalTrack && group != 0; ++x) {
      for (int y = x + 1; y < kGlobalTrack; ++y) {
        const bool areInside = mEdit.tracks[size_t(x)].linkGroup == group &&
                               mEdit.tracks[size_t(y)].linkGroup == group;
        isExplained |= areInside && (TracksLinked(x, y) || SharesArpeggiator(x, y));
      }
    }
    for (int t = i; t < kGlobalTrack; ++t) {
      SeqTrack& track = mEdit.tracks[size_t(t)];
      if (track.manualLinkGroup >= 0 || track.linkGroup != group) continue;
      track.manualLinkGroup = isExplained ? 0 : group;
      changed = true;
    }
  }
  return changed;
}

TrackLinks::Groups TrackLinks::FindGroups() const {
  const auto areLinked = [this](int a, int b) {
    const int group = mEdit.tracks[size_t(a)].manualLinkGroup;
    return TracksLinked(a, b) || (group > 0 && group == mEdit.tracks[size_t(b)].manualLinkGroup);
  };
  Groups groupOf;
  groupOf.fill(-1);
  const std::function<void(int, int)> join = [&](int track, int first) {
    groupOf[size_t(track)] = first;
    for (int t = 0; t < kGlobalTrack; ++t) {
      if (groupOf[size_t(t)] < 0 && areLinked(track, t)) join(t, first);
    }
  };
  for (int t = 0; t < kGlobalTrack; ++t) {
    if (groupOf[size_t(t)] < 0) join(t, t);
  }
  return groupOf;
}

// A group keeps its number where it can.
bool TrackLinks::NumberGroups(const Groups& groupOf) {
  bool changed = false;
  std::vector<int> taken;
  for (int first = 0; first < kGlobalTrack; ++first) {
    std::vector<SeqTrack*> members;
    for (size_t t = 0; t < kGlobalTrack; ++t) {
      if (groupOf[t] == first) members.push_back(&mEdit.tracks[t]);
    }
    if (members.empty()) continue;
    int number = 0;
    if (members.size() > 1) {
      const auto keeps = std::find_if(members.begin(), members.end(), [&](const SeqTrack* track) {
        return track->linkGroup != 0 &&
               std::find(taken.begin(), taken.end(), track->linkGroup) == taken.end();
      });
      number = keeps == members.end() ? NewLinkGroup() : (*keeps)->linkGroup;
      taken.push_back(number);
    }
    for (SeqTrack* track : members) {
      changed |= track->linkGroup != number;
      track->linkGroup = number;
    }
  }
  return changed;
}

// Copies belong together only within a group.
bool TrackLinks::SplitItemLinksByGroup(const Groups& groupOf) {
  std::map<std::pair<int, int>, std::vector<SeqItem*>> copies;  // by link and group
  ForEachOscItem(mEdit, [&](int track, SeqItem& item) {
    if (item.linkId != 0) copies[{item.linkId, groupOf[size_t(track)]}].push_back(&item);
  });
  bool changed = false;
  int last = 0;  // link whose number is taken already
  for (const auto& [key, items] : copies) {
    int id = 0;
    if (items.size() > 1) id = key.first == last ? NewItemLinkId() : key.first;
    if (id == key.first) last = id;
    for (SeqItem* item : items) {
      changed |= item->linkId != id;
      item->linkId = id;
    }
  }
  return changed;
}

// Copies lie behind the items that are there: who knows one of those by its index goes on doing so.
// They aren't copied on, as that would bring them to tracks that had no room for the item before.
bool TrackLinks::CopyItemsAcrossGroups(const std::vector<ItemRef>& added, const Partners& before) {
  std::array<int, kGlobalTrack> counts;
  for (size_t t = 0; t < counts.size(); ++t) counts[t] = int(mEdit.tracks[t].items.size());
  bool changed = false;
  const auto copy = [&](SeqItem& item, SeqTrack& to) {
    const auto isInTheWay = [&](const SeqItem& other) {
      return IsSamePlace(item, other) || Overlap(item, other);
    };
    if (std::any_of(to.items.begin(), to.items.end(), isInTheWay)) return;
    if (item.linkId == 0) item.linkId = NewItemLinkId();
    to.items.push_back(item);
    CopySourcePitches(item, to.items.back());
    changed = true;
  };
  for (int from = 0; from < kGlobalTrack; ++from) {
    SeqTrack& track = mEdit.tracks[size_t(from)];
    const int others = GroupMembers(track.linkGroup) & ~(1 << from);
    for (int i = 0; i < counts[size_t(from)]; ++i) {
      SeqItem& item = track.items[size_t(i)];
      const bool isAdded = std::find(added.begin(), added.end(), ItemRef{from, i}) != added.end();
      const int targets = isAdded ? others : others & ~before[size_t(from)];
      for (int to = 0; to < kGlobalTrack && !item.unlinked; ++to) {
        if (targets >> to & 1) copy(item, mEdit.tracks[size_t(to)]);
      }
    }
  }
  return changed;
}

// ---- Copies of items

void TrackLinks::MergeLinkedTrackItems() {
  const auto link = [this](SeqItem& a, SeqItem& b) {
    if (a.linkId == 0 && b.linkId == 0) {
      a.linkId = b.linkId = NewItemLinkId();
    } else if (a.linkId == 0) {
      a.linkId = b.linkId;
    } else if (b.linkId != a.linkId) {
      const int old = b.linkId;
      b.linkId = a.linkId;
      if (old == 0) return;
      ForEachOscItem(mEdit, [&](int, SeqItem& item) {
        if (item.linkId == old) item.linkId = a.linkId;
      });
    }
  };
  for (int t = 0; t < kGlobalTrack - 1; ++t) {
    const int linked = Closure(1 << t);
    for (int other = t + 1; other < kGlobalTrack; ++other) {
      if (!(linked >> other & 1)) continue;
      for (SeqItem& a : mEdit.tracks[size_t(t)].items) {
        for (SeqItem& b : mEdit.tracks[size_t(other)].items) {
          if (a.unlinked || b.unlinked || !IsSamePlace(a, b) || !HaveSameNotes(a, b)) continue;
          link(a, b);
          CopySourcePitches(a, b);
        }
      }
    }
  }
}

void TrackLinks::ClearOrphanItemLinks() {
  std::map<int, int> copies;
  for (const SeqTrack& track : mEdit.tracks) {
    for (const SeqItem& item : track.items) ++copies[item.linkId];
  }
  for (SeqTrack& track : mEdit.tracks) {
    for (SeqItem& item : track.items) {
      if (item.linkId == 0 || copies[item.linkId] > 1) continue;
      item.linkId = 0;
      item.unlinked = true;
    }
  }
}

void TrackLinks::KeepCopiesApart(const SeqItem& deleted) {
  const int link = deleted.linkId;
  for (SeqTrack& track : mEdit.tracks) {
    for (SeqItem& copy : track.items) copy.unlinked |= link != 0 && copy.linkId == link;
  }
}

void TrackLinks::SyncLinkedItemNotes() {
  const SeqItem* active = mEdit.ActiveItem();
  if (!active || active->linkId == 0) return;
  for (SeqTrack& track : mEdit.tracks) {
    for (SeqItem& item : track.items) {
      if (&item != active && item.linkId == active->linkId) item.notes = active->notes;
    }
  }
}

void TrackLinks::SyncLinkedTracks() {
  if (mEdit.selectingTracks || mEdit.recording) return;
  const int track = mEdit.activeTrack;
  int& mask = mEdit.selectedTrackMask;
  if (mEdit.editTool == kToolSelect) {
    if (SeqModel::IsOscTrack(track)) mask = 1 << track;
  } else if (!mEdit.selectedItems.empty()) {
    int wanted = SeqModel::IsOscTrack(track) ? 1 << track : 0;
    for (const ItemRef& item : mEdit.selectedItems) {
      if (SeqModel::IsOscTrack(item.track)) wanted |= 1 << item.track;
    }
    if (wanted) mask = Closure(wanted);
  } else if (mEdit.ActiveItem()) {
    mask = ItemLinkTrackMask(track, mEdit.activeItem);
  } else {
    if (!SeqModel::IsOscTrack(track)) mEdit.activeTrack = 0;
    mask = Closure(1 << mEdit.activeTrack);
  }
}

void TrackLinks::FollowConnections(bool recordUndo) {
  if (mEdit.IsDragging()) return;
  uint64_t now = 0;
  for (int a = 0; a < kGlobalTrack; ++a) {
    for (int b = 0; b < kGlobalTrack; ++b) now = now << 1 | uint64_t(mEdit.plugin.SendsTo(a, b));
  }
  if (std::exchange(mConnections, now) == now) return;
  ApplyTrackLinks(recordUndo);
  if (mEdit.plugin.HasFocusedOscillator()) mEdit.plugin.UpdateFocusGroup();
}

// ---- Commands

void TrackLinks::ApplyTrackLinks(bool recordUndo, const std::vector<ItemRef>& added) {
  RepairLinkGroups(added);
  MergeLinkedTrackItems();
  ClearOrphanItemLinks();
  SyncLinkedTracks();
  mEdit.recorder.SyncRecordArmToPlugin();
  mEdit.CommitProject(recordUndo);
  mEdit.TellWindow();
}

void TrackLinks::LinkSelectedTracks() {
  if (mEdit.SelectedOscTrackCount() < 2 || !mEdit.BeforeEdit()) return;
  int mask = mEdit.selectedTrackMask & 0xff;
  for (int t = 0; t < kGlobalTrack; ++t) {
    const int members = GroupMembers(mEdit.tracks[size_t(t)].linkGroup);
    if (members & mask) mask |= members;
  }
  const int group = NewLinkGroup();
  for (int t = 0; t < kGlobalTrack; ++t) {
    if (!(mask >> t & 1)) continue;
    mEdit.tracks[size_t(t)].manualLinkGroup = group;
    mEdit.tracks[size_t(t)].unlinkMask &= ~mask;
  }
  FinishLinking();
  mEdit.selectedTrackMask = Closure(mask);
  mEdit.recorder.SyncRecordArmToPlugin();
  mEdit.Edited();
}

void TrackLinks::UnlinkTrackGroup(int group) {
  if (group == 0 || !mEdit.BeforeEdit()) return;
  const int mask = GroupMembers(group);
  for (int t = 0; t < kGlobalTrack; ++t) {
    if (!(mask >> t & 1)) continue;
    mEdit.tracks[size_t(t)].manualLinkGroup = 0;
    mEdit.tracks[size_t(t)].unlinkMask |= mask & ~(1 << t);
  }
  FinishLinking();
  if (SeqModel::IsOscTrack(mEdit.activeTrack)) mEdit.selectedTrackMask = 1 << mEdit.activeTrack;
  mEdit.recorder.SyncRecordArmToPlugin();
  mEdit.Edited();
}

void TrackLinks::FinishLinking() {
  RepairLinkGroups();
  MergeLinkedTrackItems();
  ClearOrphanItemLinks();
  mEdit.selectingTracks = false;
}

void TrackLinks::UnlinkActiveItem() {
  if (!mEdit.BeforeEdit()) return;
  SeqItem* item = mEdit.ActiveItem();
  if (!item || item->linkId == 0) return;
  item->linkId = 0;
  item->unlinked = true;
  ClearOrphanItemLinks();
  if (SeqModel::IsOscTrack(mEdit.activeTrack)) mEdit.selectedTrackMask = 1 << mEdit.activeTrack;
  mEdit.recorder.SyncRecordArmToPlugin();
  mEdit.Edited();
}

}  // namespace zarvine
