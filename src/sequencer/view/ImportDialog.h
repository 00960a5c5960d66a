#pragma once

#include <array>

#include "songedit/midifile/ImportAssignment.h"
#include "songedit/midifile/MidiFile.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// Asks which tracks of a MIDI file go to which oscillators: its places, and what the pointer does
// there. While it is open it takes all that comes to the sequencer.
class ImportDialog {
 public:
  void Open(MidiFileData data);
  void Close() { mIsOpen = false; }
  bool IsOpen() const { return mIsOpen; }

  void Layout(const IRECT& area, float scale);  // before anything below, and before drawing

  // What a press asks of the sequencer: menus open at `place`.
  struct Request {
    enum What { kNothing, kClose, kImport, kRowMenu, kSlotMenu } what = kNothing;
    int index = -1;  // of the row or slot
    IRECT place;
  };
  Request Press(float x, float y);
  void Drag(float y);
  void Release() { mDrag = DragKind::kNone; }
  void CancelDrag();  // the press changed nothing
  void Wheel(float notches) { ScrollTo(scroll - notches * 28); }
  void FillRowMenu(IPopupMenu& menu, int row);  // the menus carry their choices out themselves
  void FillSlotMenu(IPopupMenu& menu, int slot);

  // ---- For drawing
  MidiFileData file;
  ImportAssignment assignment;
  float scroll = 0;
  IRECT dialog, title, subtitle;
  IRECT selectFirst, selectSecond, clearButton;  // "1-8" or "SELECT ALL", "9-16", "CLEAR"
  std::array<IRECT, ImportAssignment::kSlots> slots, slotBoxes;
  IRECT list, scrollTrack, scrollThumb;  // the last two are empty where all rows fit
  IRECT cancelButton, importButton;
  IRECT RowRect(int row) const;
  IRECT RowButtonRect(int row) const;
  bool IsThumbDragged() const { return mDrag == DragKind::kThumb; }

 private:
  enum class DragKind { kNone, kThumb, kList, kScrollingList };

  float MaxScroll() const;
  void ScrollTo(float position);
  void ScrollToRow(int row);
  void PressList(float y);

  bool mIsOpen = false;
  float mScale = 1;
  DragKind mDrag = DragKind::kNone;
  float mPressY = 0, mPressScroll = 0;
  ImportAssignment mBeforePress;
};

}  // namespace zarvine
