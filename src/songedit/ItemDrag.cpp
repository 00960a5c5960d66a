#include "songedit/ItemDrag.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "songedit/DragRoom.h"

namespace zarvine {

namespace {

constexpr float kSameBeat = 1e-5f;
constexpr float kSameStart = 0.001f;     // beats: copies may be rounded
constexpr float kShortestNote = 0.001f;  // beats
constexpr float kLeastRate = 0.001f;

// On linked tracks. Others of a link follow one another, as a loop does.
bool AreCopies(const SeqItem& a, const SeqItem& b) {
  return a.linkId != 0 && a.linkId == b.linkId && std::fabs(a.start - b.start) < kSameStart;
}

// The notes that begin or go on inside the new place, cut to it.
std::vector<SeqNote> CutNotes(const SeqItem& before, float start, float length) {
  std::vector<SeqNote> notes;
  for (SeqNote note : before.notes) {
    const float first = before.start + note.start - start, end = first + note.length;
    note.start = std::max(first, 0.0f);
    note.length = std::min(end, length) - note.start;
    if (note.length > kShortestNote) notes.push_back(note);
  }
  return notes;
}

SeqItem Stretched(const SeqItem& before, float start, float length) {
  SeqItem item = before;
  const float factor = length / std::max(before.length, kShortestNote);
  item.start = start;
  item.length = length;
  if (!before.filePath.empty()) item.rate = before.rate / std::max(factor, kLeastRate);
  for (SeqNote& note : item.notes) {
    note.start *= factor;
    note.length = std::max(note.length * factor, kShortestNote);
  }
  return item;
}

// A clip that plays backwards ends where its file's part begins.
SeqItem Cut(const SeqItem& before, float start, float length, ItemDrag::Edge edge) {
  SeqItem item = before;
  item.start = start;
  item.length = length;
  const bool cutsStart = edge == ItemDrag::Edge::kLeft;
  const bool movesOffset = cutsStart != before.reverse;
  const float cut = cutsStart ? start - before.start : before.length - length;
  if (movesOffset) item.offset = before.offset + cut * before.rate;
  if (!before.reverse) item.offset = std::max(item.offset, 0.0f);
  if (cutsStart) item.notes = CutNotes(before, start, length);
  return item;
}

}  // namespace

ItemDrag::ItemDrag(const SeqModel& model, ItemRef pressed, bool withLanes) {
  std::vector<ItemRef> wanted = model.selectedItems;
  wanted.push_back(pressed);
  std::set<int> links;                       // of those
  std::set<std::pair<int, int>> trackLinks;  // with their tracks
  for (const ItemRef ref : wanted) {
    const SeqItem* item = model.Find(ref);
    if (!item || item->linkId == 0) continue;
    links.insert(item->linkId);
    trackLinks.insert({ref.track, item->linkId});
  }
  for (int t = 0; t < int(model.tracks.size()); ++t) {
    const std::vector<SeqItem>& list = model.tracks[size_t(t)].items;
    for (int i = 0; i < int(list.size()); ++i) {
      const SeqItem& item = list[size_t(i)];
      const bool isWanted = std::find(wanted.begin(), wanted.end(), ItemRef{t, i}) != wanted.end();
      if (!isWanted && !links.contains(item.linkId)) continue;
      const bool isOnOtherTrack = !isWanted && !trackLinks.contains({t, item.linkId});
      items.push_back({{t, i}, item, item.notes.size(), isOnOtherTrack});
    }
  }
  for (Item& item : items) {
    item.isCopy = item.isCopy && std::any_of(items.begin(), items.end(), [&](const Item& other) {
                    return !other.isCopy && AreCopies(item.before, other.before);
                  });
  }
  for (int t = 0; t < int(model.tracks.size()) && withLanes; ++t) {
    const std::vector<AutomationLane>& list = model.tracks[size_t(t)].lanes;
    for (int l = 0; l < int(list.size()); ++l) {
      Lane lane{t, l, list[size_t(l)].points, {}, {}};
      for (const AutomationPoint& point : lane.all) {
        const bool isInside = std::any_of(items.begin(), items.end(), [&](const Item& item) {
          return item.place.track == t && point.beat >= item.before.start &&
                 point.beat <= item.before.start + item.before.length;
        });
        (isInside ? lane.inside : lane.outside).push_back(point);
      }
      if (!lane.inside.empty()) lanes.push_back(std::move(lane));
    }
  }
}

bool ItemDrag::HasCopyOn(int track, const Item& item) const {
  return std::any_of(items.begin(), items.end(), [&](const Item& other) {
    return other.place.track == track && AreCopies(item.before, other.before);
  });
}

void ItemDrag::Move(SeqModel& model, float beats) const {
  DragRoom room;
  for (const Item& item : items) {
    room.Add(item.before.start, model.lengthBeats - item.before.start - item.before.length);
  }
  beats = room.Limit(beats);
  for (const Item& item : items) {
    if (SeqItem* now = model.Find(item.place)) now->start = item.before.start + beats;
  }
  if (beats == 0) return RestoreLanes(model);
  for (const Lane& lane : lanes) {
    std::vector<AutomationPoint> moved = lane.inside;
    for (AutomationPoint& point : moved) point.beat += beats;
    // Where both have a point, the moved one stays.
    std::vector<AutomationPoint> points;
    points.reserve(lane.all.size());
    auto next = moved.begin();
    for (const AutomationPoint& point : lane.outside) {
      while (next != moved.end() && next->beat < point.beat - kSameBeat) points.push_back(*next++);
      const bool isTaken = next != moved.end() && next->beat <= point.beat + kSameBeat;
      if (!isTaken) points.push_back(point);
    }
    points.insert(points.end(), next, moved.end());
    model.tracks[size_t(lane.track)].lanes[size_t(lane.lane)].points = std::move(points);
  }
}

void ItemDrag::RestoreLanes(SeqModel& model) const {
  for (const Lane& lane : lanes) {
    model.tracks[size_t(lane.track)].lanes[size_t(lane.lane)].points = lane.all;
  }
}

void ItemDrag::MoveEdge(SeqModel& model, float beats, Edge edge, Resize resize, float shortest) {
  const bool isLeft = edge == Edge::kLeft;
  DragRoom room;
  for (const Item& item : items) {
    const SeqItem& before = item.before;
    const float spare = before.length - shortest;
    isLeft ? room.Add(before.start, spare)
           : room.Add(spare, model.lengthBeats - before.start - before.length);
  }
  beats = room.Limit(beats);
  for (Item& item : items) {
    SeqItem* now = model.Find(item.place);
    if (!now) continue;
    const SeqItem& before = item.before;
    const float start = before.start + (isLeft ? beats : 0);
    const float length = std::max(before.length + (isLeft ? -beats : beats), kShortestNote);
    SeqItem next = resize == Resize::kStretch ? Stretched(before, start, length)
                                              : Cut(before, start, length, edge);
    const size_t own = std::exchange(item.noteCount, next.notes.size());
    for (size_t i = own; i < now->notes.size(); ++i) {
      SeqNote& note = next.notes.emplace_back(now->notes[i]);
      note.start = std::max(now->start + note.start - start, 0.0f);
    }
    *now = std::move(next);
  }
}

}  // namespace zarvine
