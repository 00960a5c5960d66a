#include "songedit/SeqClipboard.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

constexpr float kTolerance = 1e-4f;  // beats
constexpr const char* kNoRoom =
    "There is no room for it here. Make the song longer: its number of bars stands beside the play "
    "button.";

float Round(float beat, float grid) { return std::round(beat / grid) * grid; }

}  // namespace

// ---- Copy

void SeqClipboard::CopySelection() {
  if (const AutomationLane* lane = mEdit.noteEditorOpen ? nullptr : mEdit.ActiveLane()) {
    mPoints.clear();
    for (const int point : mEdit.selectedPoints) mPoints.push_back(lane->points[size_t(point)]);
    std::sort(mPoints.begin(), mPoints.end(), IsEarlier);
    return;
  }
  if (!mEdit.BeforeEdit()) return;
  if (!mEdit.noteEditorOpen) return CopyItems();
  mNotes.clear();
  for (const int note : mEdit.NotesToEdit()) {
    mNotes.push_back(mEdit.ActiveItem()->notes[size_t(note)]);
    mNotes.back().sounding = false;
  }
}

void SeqClipboard::CopyItems() {
  mItems.clear();
  mActiveTrack = mEdit.activeTrack;
  mTempo = mEdit.Tempo();
  mHeardTempo = mEdit.HeardTempo();
  mIsOfOtherSong = false;
  const ItemDrag chosen(mEdit, {mEdit.activeTrack, mEdit.activeItem}, false);
  for (const ItemDrag::Item& item : chosen.Items()) {
    Item& copy = mItems.emplace_back(Item{item.place.track, item.before, {}, item.isCopy});
    copy.item.sounding = false;
    for (SeqNote& note : copy.item.notes) note.sounding = false;
    for (const AutomationLane& lane : mEdit.tracks[size_t(item.place.track)].lanes) {
      if (lane.points.empty()) continue;
      copy.lanes.push_back(lane.CopyRange(copy.item.start, copy.item.length));
    }
  }
}

// Clips play as fast here as where they were copied, so they take as many more beats as those are
// shorter. Each begins on its beat; parts of one that was split go on meeting.
void SeqClipboard::FitToSong() {
  // New to old:
  const double heard = mEdit.HeardTempo() / std::exchange(mHeardTempo, mEdit.HeardTempo());
  const double placed = mEdit.Tempo() / std::exchange(mTempo, mEdit.Tempo());
  std::vector<Item*> clips;
  for (Item& entry : mItems) {
    if (!entry.item.filePath.empty()) clips.push_back(&entry);
  }
  std::sort(clips.begin(), clips.end(),
            [](const Item* a, const Item* b) { return a->item.start < b->item.start; });
  std::vector<SeqItem> before;
  for (Item* clip : clips) {
    SeqItem& item = clip->item;
    before.push_back(item);
    for (size_t i = 0; i + 1 < before.size(); ++i) {
      const bool isNext = clips[i]->track == clip->track && before.back().IsNextPartOf(before[i]);
      if (isNext) item.start = clips[i]->item.End();
    }
    item.length = float(heard * item.length);
    item.offset = float(placed * item.offset);
    item.rate = float(placed / heard * item.Speed());
    for (AutomationLane& lane : clip->lanes) {
      for (AutomationPoint& point : lane.points) point.beat = float(heard * point.beat);
    }
  }
}

// ---- Paste

void SeqClipboard::PasteSelection() {
  if (!mEdit.BeforeEdit()) return;
  const ArrangementEditor::Group group(mEdit);
  if (mEdit.noteEditorOpen) {
    PasteNotes();
  } else if (mEdit.activeLaneTrack >= 0) {
    PastePoints();
  } else {
    PasteItems();
  }
}

void SeqClipboard::PastePoints() {
  if (mPoints.empty()) return;
  if (!mEdit.ActiveLane()) {
    if (!mEdit.AddAutomationLane(mEdit.activeLaneTrack, false)) return;
    mEdit.activeLaneIndex = mEdit.tracks[size_t(mEdit.activeLaneTrack)].selectedLane;
  }
  const float first = mPoints.front().beat, span = mPoints.back().beat - first;
  if (span > mEdit.lengthBeats) return mEdit.ShowMessage(kNoRoom);
  const float at = std::min(std::max(mEdit.editCursor, 0.0f), mEdit.lengthBeats - span);
  mEdit.selectedPoints.clear();
  for (AutomationPoint point : mPoints) {
    point.beat += at - first;
    mEdit.ReplaceOrInsertLanePoint(point);
  }
  mEdit.Edited();
}

void SeqClipboard::PasteNotes() {
  if (mNotes.empty() || !mEdit.BeforeEdit() || !mEdit.ActiveItem()) return;
  SeqItem& item = *mEdit.ActiveItem();
  float first = mNotes.front().start, last = 0;
  for (const SeqNote& note : mNotes) {
    first = std::min(first, note.start);
    last = std::max(last, note.start + note.length);
  }
  const float grid = mEdit.GridStep(), size = std::max(last - first, grid);
  float at = mEdit.noteCursor;
  if (at < 0) {
    const float inView = std::floor(mEdit.zoom.scrollBeat / grid) * grid;
    at = std::clamp(inView, 0.0f, std::max(item.length - size, 0.0f));
  }
  at = std::clamp(Round(at, grid), 0.0f, std::max(item.length - grid, 0.0f));
  mEdit.selectedNotes.clear();
  for (SeqNote note : mNotes) {
    note.start += at - first;
    if (note.start >= item.length) continue;
    note.length = std::min(note.length, item.length - note.start);
    mEdit.selectedNotes.push_back(int(item.notes.size()));
    item.notes.push_back(note);
  }
  mEdit.activeNote = mEdit.selectedNotes.empty() ? -1 : mEdit.selectedNotes.front();
  mEdit.noteCursor = mEdit.stepCursor = std::min(at + size, item.length);
  mEdit.ScrollToBeat(at);
  mEdit.links.SyncLinkedItemNotes();
  mEdit.Edited();
}

void SeqClipboard::PasteItems() {
  if (mItems.empty() || !mEdit.BeforeEdit()) return;
  if (std::exchange(mIsOfOtherSong, false)) FitToSong();
  float first = mItems.front().item.start, last = 0;
  for (const Item& entry : mItems) {
    first = std::min(first, entry.item.start);
    last = std::max(last, entry.item.start + entry.item.length);
  }
  const float span = last - first;
  const bool runs = mEdit.playing || mEdit.preCountPending;
  const float room = mEdit.lengthBeats - span;
  float at = std::max(mEdit.cursorBeat, 0.0f);
  if (runs) at = std::clamp(Round(at, mEdit.GridStep()), 0.0f, std::max(room, 0.0f));
  if (at > room + kTolerance) return mEdit.ShowMessage(kNoRoom);

  const std::vector<ItemRef> pasted = AddCopies(at - first);
  if (pasted.empty()) return;
  Select(pasted);
  mEdit.links.ApplyTrackLinks(true, pasted);
  if (!runs) mEdit.transport.Locate(at + span);
  mEdit.ScrollToBeat(at);
}

// Each on its own track, or as many tracks away as the active one is now. Copies of items that were
// linked are linked with one another. Returns those whose originals were selected.
std::vector<ItemRef> SeqClipboard::AddCopies(float beatsLater) {
  const bool hasTracks = mActiveTrack >= 0 && mEdit.activeTrack >= 0;
  const int shift = hasTracks ? mEdit.activeTrack - mActiveTrack : 0;
  std::map<int, int> linkIds;
  std::vector<ItemRef> added;
  for (const Item& entry : mItems) {
    const int track = entry.track + shift;
    const bool fits =
        SeqModel::IsOscTrack(entry.track) ? SeqModel::IsOscTrack(track) : mEdit.IsAudioTrack(track);
    if (!fits || (shift != 0 && entry.isCopy)) continue;
    SeqItem item = entry.item;
    item.start += beatsLater;
    item.FollowTempo(mEdit.Tempo() / mTempo);  // as the one that was copied did
    if (item.unlinked) item.linkId = 0;
    if (item.linkId != 0) {
      int& id = linkIds[item.linkId];
      if (id == 0) id = mEdit.links.NewItemLinkId();
      item.linkId = id;
    }
    PasteLanes(entry, track, item.start);
    std::vector<SeqItem>& items = mEdit.tracks[size_t(track)].items;
    if (!entry.isCopy) added.push_back({track, int(items.size())});
    items.push_back(std::move(item));
  }
  return added;
}

// One on the track that is active already becomes the active item, if there is one.
void SeqClipboard::Select(const std::vector<ItemRef>& pasted) {
  const auto onSameTrack = std::find_if(
      pasted.begin(), pasted.end(), [&](ItemRef ref) { return ref.track == mEdit.activeTrack; });
  const ItemRef active = onSameTrack == pasted.end() ? pasted.front() : *onSameTrack;
  mEdit.selectedItems = pasted;
  mEdit.activeTrack = active.track;
  mEdit.activeItem = active.item;
  if (SeqModel::IsOscTrack(active.track)) {
    mEdit.selectedTrackMask = mEdit.links.ItemLinkTrackMask(active.track, active.item);
  }
}

// What the automation does below an item comes with it, where the other track has the like. Before
// and after the item that one stays as it was.
void SeqClipboard::PasteLanes(const Item& source, int track, float start) {
  std::vector<AutomationLane>& lanes = mEdit.tracks[size_t(track)].lanes;
  for (const AutomationLane& copied : source.lanes) {
    const int target = MovedTarget(copied.target, source.track, track);
    if (target == kNoTarget) continue;
    auto lane = std::find_if(lanes.begin(), lanes.end(),
                             [&](const AutomationLane& known) { return known.target == target; });
    if (lane == lanes.end()) {
      const AutomationLane added{target, mEdit.AutomationTargetName(target), {}, copied.bypass};
      lane = lanes.insert(lanes.end(), added);
    }
    if (copied.bypass && !lane->bypass) continue;  // it moved nothing
    if (lane->points.empty()) lane->points = {{0, mEdit.LaneValueAt(track, *lane, 0)}};
    lane->PasteRange(copied, start, source.item.length, mEdit.lengthBeats);
  }
}

int SeqClipboard::MovedTarget(int target, int from, int to) const {
  if (from == to || mEdit.IsAudioTrack(to)) return target;
  const struct {
    int first, count;
  } perOscillator[] = {{ParamIndex::Block(0, 0), kBlockSlots},
                       {ParamIndex::PerOscArpRandom(0, 0), 4},
                       {ParamIndex::PerOscSpectralBlend(0), 1}};
  for (const auto& range : perOscillator) {
    const int place = target - range.first - from * range.count;
    if (place >= 0 && place < range.count) return target + (to - from) * range.count;
  }
  return kNoTarget;
}

}  // namespace zarvine
