// How items and notes follow from others.
#include <algorithm>
#include <array>
#include <cmath>

#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

namespace {

constexpr float kSameStart = 1e-4f;  // notes that start this close together start together
constexpr float kShortestJoin = 0.01f;
constexpr double kSamePlace = 0.001;  // beats: positions are rounded

// The indices that name a note, in order and once.
std::vector<int> ValidNotes(const SeqItem& item, std::vector<int> chosen) {
  std::sort(chosen.begin(), chosen.end());
  chosen.erase(std::unique(chosen.begin(), chosen.end()), chosen.end());
  std::erase_if(chosen, [&](int i) { return i < 0 || i >= int(item.notes.size()); });
  return chosen;
}

SeqNote Join(const std::vector<const SeqNote*>& notes, float itemLength) {
  const SeqNote* lead = notes[0];
  float start = lead->start, end = 0;
  for (const SeqNote* note : notes) {
    if (note->start < lead->start - kSameStart) lead = note;
    start = std::min(start, note->start);
    end = std::max(end, note->start + note->length);
  }
  SeqNote joined = *lead;
  joined.sounding = false;
  joined.start = std::max(start, 0.0f);
  joined.length = std::max(std::min(end, itemLength) - joined.start, kShortestJoin);
  return joined;
}

}  // namespace

bool SeqItem::PlaysOn(const SeqItem& before, double beat) const {
  const auto placeOf = [beat](const SeqItem& clip) {
    const double first = clip.reverse ? -clip.length * clip.Speed() - clip.offset : clip.offset;
    return (beat - clip.start) * clip.Speed() + first;
  };
  return beat >= start && beat < End() + kSamePlace && resample == before.resample &&
         reverse == before.reverse && std::abs(placeOf(*this) - placeOf(before)) < kSamePlace;
}

bool SeqItem::IsNextPartOf(const SeqItem& first) const {
  return std::abs(first.End() - start) < kSamePlace && filePath == first.filePath &&
         PlaysOn(first, start);
}

void SeqItem::FollowTempo(double ratio) {
  if (filePath.empty()) return;
  rate = float(std::clamp(ratio * Speed(), 0.01, 100.0));
  offset = float(ratio * offset);
}

SeqItem SeqItem::MergeItems(const std::vector<SeqItem>& items) {
  SeqItem merged;
  if (items.empty()) return merged;
  float start = items[0].start, end = 0;
  for (const SeqItem& item : items) {
    start = std::min(start, item.start);
    end = std::max(end, item.start + item.length);
  }
  merged.start = start;
  merged.length = end - start;
  merged.unlinked = true;
  for (const SeqItem& item : items) {
    for (SeqNote note : item.notes) {
      note.length = std::min(item.length - note.start, note.length);
      if (note.length <= 0) continue;  // it was never heard
      note.start += item.start - start;
      note.sounding = false;
      merged.notes.push_back(note);
    }
  }
  std::stable_sort(merged.notes.begin(), merged.notes.end(),
                   [](const SeqNote& a, const SeqNote& b) { return a.start < b.start; });
  return merged;
}

bool SeqItem::CanJoinNotes(const std::vector<int>& chosen) const {
  std::vector<int> pitches;
  for (int i : ValidNotes(*this, chosen)) pitches.push_back(notes[size_t(i)].pitch);
  std::sort(pitches.begin(), pitches.end());
  return std::adjacent_find(pitches.begin(), pitches.end()) != pitches.end();
}

bool SeqItem::JoinNotes(const std::vector<int>& chosen, std::vector<int>* selected) {
  if (!CanJoinNotes(chosen)) return false;
  struct Entry {
    SeqNote note;
    bool isSelected;
  };
  std::vector<Entry> entries;
  std::array<std::vector<const SeqNote*>, 128> groups;  // the chosen notes of each pitch
  const std::vector<int> valid = ValidNotes(*this, chosen);
  for (int i : valid) {
    const SeqNote& note = notes[size_t(i)];
    groups[size_t(note.pitch & 127)].push_back(&note);
  }
  for (size_t i = 0; i < notes.size(); ++i) {
    const bool isChosen = std::binary_search(valid.begin(), valid.end(), int(i));
    const bool isJoined = isChosen && groups[size_t(notes[i].pitch & 127)].size() > 1;
    if (!isJoined) entries.push_back({notes[i], isChosen});
  }
  for (const auto& group : groups) {
    if (group.size() > 1) entries.push_back({Join(group, length), true});
  }

  std::stable_sort(entries.begin(), entries.end(),
                   [](const Entry& a, const Entry& b) { return a.note.start < b.note.start; });
  for (auto first = entries.begin(); first != entries.end();) {
    const auto last = std::find_if(first, entries.end(), [&](const Entry& entry) {
      return entry.note.start > first->note.start + kSameStart;
    });
    std::stable_sort(first, last,
                     [](const Entry& a, const Entry& b) { return a.note.pitch < b.note.pitch; });
    first = last;
  }
  notes.clear();
  if (selected) selected->clear();
  for (const Entry& entry : entries) {
    if (selected && entry.isSelected) selected->push_back(int(notes.size()));
    notes.push_back(entry.note);
  }
  return true;
}

}  // namespace zarvine
