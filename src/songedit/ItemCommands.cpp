// Adds, deletes and moves items and notes.
#include <algorithm>
#include <cmath>

#include "songedit/ArrangementEditor.h"

namespace zarvine {

void ArrangementEditor::PlaceMidiItem(int track, float beat) {
  if (!IsOscTrack(track) || !BeforeEdit()) return;
  ClearPointState();
  const int mask = links.Closure(1 << track);
  SeqItem item;
  item.start = GridBeatAt(beat);
  item.length = std::min(lengthBeats - item.start, 1.0f);
  recorder.editedItems.clear();
  for (int t = 0; t < kGlobalTrack; ++t) {
    if (!(mask >> t & 1)) continue;
    std::vector<SeqItem>& items = tracks[size_t(t)].items;
    items.push_back(item);
    recorder.editedItems.push_back({t, int(items.size()) - 1});
  }
  selectedItems.clear();
  SelectItem(track, int(tracks[size_t(track)].items.size()) - 1);
  links.MergeLinkedTrackItems();
  if (!recording) selectedTrackMask = mask;
  recorder.SyncRecordArmToPlugin();
  Edited();
}

void ArrangementEditor::DeleteItem(int track, int index) {
  if (!BeforeEdit() || !Find({track, index})) return;
  std::vector<SeqItem>& items = tracks[size_t(track)].items;
  links.KeepCopiesApart(items[size_t(index)]);
  items.erase(items.begin() + index);
  const auto isGone = [&](ItemRef ref) { return ref == ItemRef{track, index}; };
  if (isGone({activeTrack, activeItem})) activeItem = -1;
  if (activeTrack == track) activeItem -= activeItem > index;
  std::erase_if(selectedItems, isGone);
  for (ItemRef& ref : selectedItems) ref.item -= ref.track == track && ref.item > index;
  links.ClearOrphanItemLinks();
  Edited();
}

void ArrangementEditor::DeleteNote(int index) {
  if (!BeforeEdit()) return;
  SeqItem* item = ActiveItem();
  if (!item || index < 0 || index >= int(item->notes.size())) return;
  item->notes.erase(item->notes.begin() + index);
  std::erase(selectedNotes, index);
  for (int& note : selectedNotes) note -= note > index;
  const int next = selectedNotes.empty() ? -1 : selectedNotes.front();
  activeNote = activeNote == index ? next : activeNote - (activeNote > index);
  FinishNoteEdit();
  recorder.editedItems = links.CollectLinkedItems(activeTrack, activeItem);
}

void ArrangementEditor::FinishNoteEdit() {
  links.SyncLinkedItemNotes();
  Edited();
}

void ArrangementEditor::DeleteSelection(SeqRange visible) {
  if (!noteEditorOpen && ActiveLane()) return DeleteSelectedPoints(visible);
  if (!BeforeEdit()) return;
  if (noteEditorOpen) {
    const std::vector<int> notes = NotesToEdit();
    if (notes.empty()) return;
    std::vector<SeqNote>& list = ActiveItem()->notes;
    for (auto note = notes.rbegin(); note != notes.rend(); ++note) list.erase(list.begin() + *note);
    activeNote = -1;
    selectedNotes.clear();
    FinishNoteEdit();
    recorder.editedItems = links.CollectLinkedItems(activeTrack, activeItem);
    return;
  }

  const std::vector<ItemRef> chosen = ItemsToEdit();
  if (chosen.empty()) return;
  std::set<int> linkIds;
  for (const ItemRef& ref : chosen) linkIds.insert(Find(ref)->linkId);
  linkIds.erase(0);
  for (int t = 0; t < int(tracks.size()); ++t) {
    int index = 0;
    std::erase_if(tracks[size_t(t)].items, [&](const SeqItem& item) {
      const bool isChosen = std::binary_search(chosen.begin(), chosen.end(), ItemRef{t, index++});
      return isChosen || linkIds.contains(item.linkId);
    });
  }
  activeItem = -1;
  selectedItems.clear();
  links.ClearOrphanItemLinks();
  recorder.SyncRecordArmToPlugin();
  Edited();
}

bool ArrangementEditor::CanMoveToTrack(const ItemDrag& drag, int from, int to) const {
  if (from == to || !IsTrack(from) || !IsTrack(to) || drag.IsEmpty()) return false;
  return std::all_of(drag.Items().begin(), drag.Items().end(), [&](const ItemDrag::Item& item) {
    const int target = item.place.track + to - from;
    if (!Find(item.place)) return false;
    return item.isCopy ||
           (!drag.HasCopyOn(target, item) &&  // else it is there
            (IsAudioTrack(from) ? IsAudioTrack(target) : IsOscTrack(from) && IsOscTrack(target)));
  });
}

void ArrangementEditor::MoveDraggedItemsToTrack(const ItemDrag& drag, int from, int to) {
  if (!CanMoveToTrack(drag, from, to)) return;
  if (!BeforeEdit()) return;
  struct Moved {
    int track;
    SeqItem item;
  };
  std::vector<Moved> moved;
  for (auto item = drag.Items().rbegin(); item != drag.Items().rend(); ++item) {
    std::vector<SeqItem>& items = tracks[size_t(item->place.track)].items;
    if (!item->isCopy) {
      moved.push_back({item->place.track + to - from, items[size_t(item->place.item)]});
    }
    items.erase(items.begin() + item->place.item);
  }
  drag.RestoreLanes(*this);
  selectedItems.clear();
  for (Moved& entry : moved) {
    std::vector<SeqItem>& items = tracks[size_t(entry.track)].items;
    const auto place = std::find_if(items.begin(), items.end(), [&](const SeqItem& item) {
      return item.start >= entry.item.start;
    });
    const int index = int(place - items.begin());
    items.insert(place, std::move(entry.item));
    for (ItemRef& ref : selectedItems) ref.item += ref.track == entry.track && ref.item >= index;
    selectedItems.push_back({entry.track, index});
  }
  const auto onTarget = std::find_if(selectedItems.begin(), selectedItems.end(),
                                     [&](ItemRef ref) { return ref.track == to; });
  const ItemRef active = onTarget == selectedItems.end() ? selectedItems.front() : *onTarget;
  activeTrack = active.track;
  activeItem = active.item;
  links.ApplyTrackLinks(true, selectedItems);
}

}  // namespace zarvine
