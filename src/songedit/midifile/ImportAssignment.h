#pragma once

#include <string>
#include <vector>

namespace zarvine {

struct MidiFileData;

// Which track of a MIDI file goes to which of the eight oscillators' tracks: each to one at most.
class ImportAssignment {
 public:
  static constexpr int kSlots = 8;

  struct Row {  // a track of the file
    std::string label;
    int notes = 0;
    int channel = -1;  // 0..15, -1 several
    int oscSlot = -1;  // -1: not imported
  };

  ImportAssignment() = default;                         // nothing to assign
  explicit ImportAssignment(const MidiFileData& file);  // the first eight in order

  void Assign(int row, int slot);  // -1: not imported
  void AssignFrom(int first);      // eight rows in order, and no others
  void Clear();
  void ToggleRow(int row);
  int ToggleSlot(int slot);  // returns the row that came or went, -1 none

  const std::vector<Row>& Rows() const { return mRows; }
  int RowOf(int slot) const;  // -1 none
  int Count() const;          // of rows to import
  std::vector<int> Slots() const;

  int armedSlot = -1;  // that the next row goes to, -1: the first free one

 private:
  std::vector<Row> mRows;
  int mNextSlot = 0;  // that the next row goes to when none is free
};

}  // namespace zarvine
