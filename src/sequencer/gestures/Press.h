#pragma once

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// What a press does: it acts at once, or starts a gesture. Null: nothing goes on.
Gesture::Next StartGesture(MidiSeqOverlay& view, const SeqPress& press);

// Offers the press to one part of the window after the other. Each is true when it takes the press;
// then it has acted, or made the gesture.
class PressReader {
 public:
  PressReader(MidiSeqOverlay& view, const SeqPress& press);

  // ---- Around the timeline: BarPress.cpp
  bool TakeToolbar();
  bool TakeBottomBar();
  bool TakeScrollBar();
  bool IsOutside() const;

  // ---- Tracks and time: Press.cpp
  bool TakeTrackCommand();  // buttons between the tracks
  bool TakeItemTool();
  bool TakePlayhead();
  bool TakeRuler();
  bool TakeLevel();
  bool TakeHeaderButton();
  bool TakeHeader();
  bool TakeCurve();  // that is edited
  bool TakePan();    // with Shift
  bool TakeRowButton();
  bool TakeItem();
  bool TakeLane();
  void StartOnEmptySpace();

  // ---- The note editor: NotePress.cpp
  bool TakeNoteEditor();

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
