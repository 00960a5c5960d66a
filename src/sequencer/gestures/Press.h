#pragma once

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// What a press does: it acts at once, or starts a gesture. Null: nothing goes on.
Gesture::Next StartGesture(MidiSeqOverlay& view, const SeqPress& press);

// Looks at one part of the window after the other. Each question is true when the press belongs
// there; then it has acted, or made the gesture.
class PressReader {
 public:
  PressReader(MidiSeqOverlay& view, const SeqPress& press);

  // ---- Around the timeline: BarPress.cpp
  bool IsOnToolbar();
  bool IsOnBottomBar();
  bool IsOnScrollBar();
  bool IsOutside();

  // ---- Tracks and time: Press.cpp
  bool IsOnTrackCommand();  // buttons between the tracks
  bool IsOnItemTool();
  bool IsOnPlayhead();
  bool IsOnRuler();
  bool IsOnLevel();
  bool IsOnHeaderButton();
  bool IsOnHeader();
  bool IsOnCurve();  // that is edited
  bool IsPan();      // with Shift
  bool IsOnItem();
  bool IsOnLane();
  void StartOnEmptySpace();

  // ---- The note editor: NotePress.cpp
  bool IsInNoteEditor();

  Gesture::Next gesture;

 private:
  template <typename Kind, typename... Arguments>
  bool Start(Arguments&&... arguments) {
    gesture = std::make_unique<Kind>(mView, mPress, std::forward<Arguments>(arguments)...);
    return true;
  }
  bool IsOn(const IRECT& r) const { return r.Contains(mPress.x, mPress.y); }
  bool IsBelowRuler() const;
  void PressHeaderButton(int track, int kind, int lane, const IRECT& button);
  void PressSelectedItem(ItemRef item, ItemDrag::Edge edge, bool onEdge);
  void PressNote(int note, bool onEdge);
  void PressNoteRuler();

  MidiSeqOverlay& mView;
  ArrangementEditor& mEdit;
  const SeqLayout& mLayout;
  const SeqPress mPress;
};

}  // namespace zarvine
