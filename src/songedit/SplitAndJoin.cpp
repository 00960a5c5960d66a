// Makes one of several, several of one, and turns around.
#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr float kEdge = 0.001f;  // beats: nearer to an end nothing is split

template <typename T>
bool IsInside(const T& span, float beat) {
  return span.start + kEdge < beat && beat < span.start + span.length - kEdge;
}

// From the first start to the last end.
template <typename T>
SeqRange SpanOf(const std::vector<const T*>& list) {
  SeqRange span{list.front()->start, 0};
  for (const T* entry : list) {
    span.start = std::min(span.start, entry->start);
    span.end = std::max(span.end, entry->start + entry->length);
  }
  return span;
}

// Returns where each note has gone.
std::vector<int> SortNotes(SeqItem& item) {
  std::vector<int> order(item.notes.size()), places(item.notes.size());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
    return item.notes[size_t(a)].start < item.notes[size_t(b)].start;
  });
  std::vector<SeqNote> sorted;
  for (const int index : order) {
    places[size_t(index)] = int(sorted.size());
    sorted.push_back(item.notes[size_t(index)]);
  }
  item.notes = std::move(sorted);
  return places;
}

// As it is heard: what lies behind the item's end stays there.
void MirrorInside(SeqItem& item) {
  for (SeqNote& note : item.notes) {
    if (note.start >= item.length) continue;
    note.length = std::min(note.length, item.length - note.start);
    note.start = std::max(item.length - (note.start + note.length), 0.0f);
  }
  SortNotes(item);
}

// Shortens the item to what comes before the beat, and returns the rest.
SeqItem SplitItem(SeqItem& item, float beat) {
  SeqItem right = item;
  const float at = beat - item.start;
  right.start = beat;
  right.length = item.length - at;
  right.linkId = 0;
  right.unlinked = false;
  // A clip that plays backwards begins with the end of its part.
  if (item.reverse) {
    item.offset += right.length * item.rate;
  } else {
    right.offset += at * item.rate;
  }
  item.length = at;
  right.notes.clear();
  std::vector<SeqNote> left;
  for (const SeqNote& note : item.notes) {
    const float end = note.start + note.length;
    if (note.start < at) {
      left.push_back(note);
      left.back().length = std::min(end, at) - note.start;
    }
    if (end > at) {
      right.notes.push_back(note);
      right.notes.back().start = std::max(note.start - at, 0.0f);
      right.notes.back().length = std::min(note.length, end - at);
    }
  }
  item.notes = std::move(left);
  return right;
}

}  // namespace

// ---- Join

bool ArrangementEditor::CanJoin() const {
  if (noteEditorOpen) return ActiveItem() && ActiveItem()->CanJoinNotes(NotesToEdit());
  if (ActiveLane()) return false;
  std::array<int, kGlobalTrack + 1> count{};
  for (const ItemRef& ref : ItemsToEdit()) {
    if (ref.track <= kGlobalTrack && ++count[size_t(ref.track)] > 1) return true;
  }
  return false;
}

void ArrangementEditor::JoinSelection() {
  if (!CanJoin() || !BeforeEdit() || !CanJoin()) return;
  if (noteEditorOpen) {
    std::vector<int> joined;
    ActiveItem()->JoinNotes(NotesToEdit(), &joined);
    selectedNotes = joined;
    activeNote = joined.empty() ? -1 : joined.front();
    return FinishNoteEdit();
  }
  std::map<int, std::vector<int>> chosen;  // by track
  for (const ItemRef& ref : ItemsToEdit()) {
    if (ref.track <= kGlobalTrack) chosen[ref.track].push_back(ref.item);
  }
  selectedItems.clear();
  for (const auto& [track, indices] : chosen) {
    if (indices.size() < 2) continue;
    std::vector<SeqItem>& items = tracks[size_t(track)].items;
    std::vector<SeqItem> parts;
    for (const int index : indices) parts.push_back(items[size_t(index)]);
    for (auto index = indices.rbegin(); index != indices.rend(); ++index) {
      items.erase(items.begin() + *index);
    }
    items.push_back(SeqItem::MergeItems(parts));
    selectedItems.push_back({track, int(items.size()) - 1});
  }
  activeTrack = selectedItems.front().track;
  activeItem = selectedItems.front().item;
  links.ClearOrphanItemLinks();
  Edited();
}

// ---- Mirror

void ArrangementEditor::MirrorNotes() {
  if (!BeforeEdit()) return;
  SeqItem* item = ActiveItem();
  if (!item || item->notes.empty()) return;
  const std::vector<int> chosen = NotesToEdit();
  if (chosen.empty()) {
    MirrorInside(*item);
  } else {
    std::vector<const SeqNote*> notes;
    for (const int index : chosen) notes.push_back(&item->notes[size_t(index)]);
    const SeqRange span = SpanOf(notes);
    for (const int index : chosen) {
      SeqNote& note = item->notes[size_t(index)];
      note.start = std::max(span.end - (note.start + note.length) + span.start, 0.0f);
    }
    const std::vector<int> places = SortNotes(*item);
    selectedNotes.clear();
    for (const int index : chosen) selectedNotes.push_back(places[size_t(index)]);
    activeNote = selectedNotes.front();
  }
  FinishNoteEdit();
}

void ArrangementEditor::MirrorItems() {
  if (!BeforeEdit()) return;
  const std::vector<ItemRef> chosen = ItemsToEdit();
  if (chosen.empty()) return;
  std::vector<const SeqItem*> items;
  for (const ItemRef& ref : chosen) items.push_back(Find(ref));
  const SeqRange span = SpanOf(items);
  std::set<int> mirrored;  // links whose copies are mirrored already
  for (const ItemRef& ref : chosen) {
    SeqItem& item = *Find(ref);
    if (item.linkId != 0 && !mirrored.insert(item.linkId).second) continue;
    const float before = item.start;
    const float mirror = std::max(span.end - (before + item.length) + span.start, 0.0f);
    const float start = chosen.size() > 1 ? mirror : before;
    MirrorInside(item);
    for (SeqTrack& track : tracks) {
      for (SeqItem& copy : track.items) {
        if (&copy != &item && (item.linkId == 0 || copy.linkId != item.linkId)) continue;
        copy.start = std::max(start + (copy.start - before), 0.0f);
        copy.notes = item.notes;
      }
    }
  }
  links.ClearOrphanItemLinks();
  Edited();
}

// ---- Split

void ArrangementEditor::SplitAtCursor() {
  if (!BeforeEdit()) return;
  if (noteEditorOpen) {
    SplitNotes();
  } else {
    SplitItems();
  }
}

void ArrangementEditor::SplitNotes() {
  SeqItem* item = ActiveItem();
  if (!item) return;
  const float cut = noteCursor >= 0 ? noteCursor : cursorBeat - item->start;
  const std::vector<int> chosen = NotesToEdit();
  int added = 0;
  std::vector<int> selected;  // their left parts
  for (const int index : chosen) {
    selected.push_back(index + added);
    const auto left = item->notes.begin() + selected.back();
    if (!IsInside(*left, cut)) continue;
    SeqNote right = *left;
    right.start = cut;
    right.length = left->start + left->length - cut;
    left->length = cut - left->start;
    item->notes.insert(left + 1, right);
    ++added;
  }
  if (added == 0) return;
  selectedNotes = selected;
  activeNote = selected.front();
  FinishNoteEdit();
}

// Copies are split together, and their right parts are copies of each other.
void ArrangementEditor::SplitItems() {
  const std::vector<ItemRef> chosen = ItemsToEdit();
  std::set<int> linkIds;
  for (const ItemRef& ref : chosen) {
    if (IsInside(*Find(ref), cursorBeat)) linkIds.insert(Find(ref)->linkId);
  }
  linkIds.erase(0);
  std::map<int, int> rightIds;
  bool changed = false;
  for (int t = 0; t < int(tracks.size()); ++t) {
    std::vector<SeqItem>& items = tracks[size_t(t)].items;
    for (int i = int(items.size()) - 1; i >= 0; --i) {
      SeqItem& item = items[size_t(i)];
      const bool isChosen = std::binary_search(chosen.begin(), chosen.end(), ItemRef{t, i});
      const bool isCopy = linkIds.contains(item.linkId);
      if (!(isChosen || isCopy) || !IsInside(item, cursorBeat)) continue;
      SeqItem right = SplitItem(item, cursorBeat);
      if (isCopy) {
        int& id = rightIds[item.linkId];
        if (id == 0) id = links.NewItemLinkId();
        right.linkId = id;
      }
      items.insert(items.begin() + i + 1, std::move(right));
      for (ItemRef& ref : selectedItems) ref.item += ref.track == t && ref.item > i;
      if (activeTrack == t) activeItem += activeItem > i;
      changed = true;
    }
  }
  if (!changed) return;
  links.ClearOrphanItemLinks();
  recorder.SyncRecordArmToPlugin();
  Edited();
}

}  // namespace zarvine
