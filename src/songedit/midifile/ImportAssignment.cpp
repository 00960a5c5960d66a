#include "songedit/midifile/ImportAssignment.h"

#include <algorithm>

#include "songedit/midifile/MidiFile.h"

namespace zarvine {

ImportAssignment::ImportAssignment(const MidiFileData& file) {
  for (const MidiFileTrack& track : file.tracks) {
    mRows.push_back({track.name, int(track.notes.size()), track.channel, -1});
  }
  AssignFrom(0);
}

void ImportAssignment::Assign(int row, int slot) {
  if (row < 0 || row >= int(mRows.size())) return;
  if (slot < 0 || slot >= kSlots) {
    mRows[size_t(row)].oscSlot = -1;
    return;
  }
  if (const int before = RowOf(slot); before >= 0) mRows[size_t(before)].oscSlot = -1;
  mRows[size_t(row)].oscSlot = slot;
  mNextSlot = (slot + 1) % kSlots;
}

void ImportAssignment::AssignFrom(int first) {
  Clear();
  for (int slot = 0; slot < kSlots; ++slot) Assign(first + slot, slot);
  mNextSlot = 0;
}

void ImportAssignment::Clear() {
  for (Row& row : mRows) row.oscSlot = -1;
  mNextSlot = 0;
  armedSlot = -1;
}

void ImportAssignment::ToggleRow(int index) {
  if (index < 0 || index >= int(mRows.size())) return;
  Row& row = mRows[size_t(index)];
  if (row.oscSlot >= 0) {
    mNextSlot = row.oscSlot;
    row.oscSlot = -1;
  } else if (armedSlot >= 0) {
    Assign(index, armedSlot);
    armedSlot = (armedSlot + 1) % kSlots;
  } else {
    int free = 0;
    while (free < kSlots && RowOf(free) >= 0) ++free;
    Assign(index, free < kSlots ? free : mNextSlot);
  }
}

int ImportAssignment::ToggleSlot(int slot) {
  if (const int row = RowOf(slot); row >= 0) {
    mRows[size_t(row)].oscSlot = -1;
    armedSlot = slot;
    return row;
  }
  const auto isFree = [](const Row& row) { return row.oscSlot < 0; };
  const bool hasOwnRow = slot < int(mRows.size()) && isFree(mRows[size_t(slot)]);
  const auto first = std::find_if(mRows.begin(), mRows.end(), isFree);
  if (!hasOwnRow && first == mRows.end()) return -1;
  const int row = hasOwnRow ? slot : int(first - mRows.begin());
  Assign(row, slot);
  return row;
}

int ImportAssignment::RowOf(int slot) const {
  for (size_t i = 0; i < mRows.size(); ++i) {
    if (mRows[i].oscSlot == slot) return int(i);
  }
  return -1;
}

int ImportAssignment::Count() const {
  return int(
      std::count_if(mRows.begin(), mRows.end(), [](const Row& row) { return row.oscSlot >= 0; }));
}

std::vector<int> ImportAssignment::Slots() const {
  std::vector<int> slots;
  for (const Row& row : mRows) slots.push_back(row.oscSlot);
  return slots;
}

}  // namespace zarvine
