#pragma once

#include "sequencer/gestures/Gesture.h"
#include "songedit/ItemDrag.h"

namespace zarvine {

// An item that isn't selected: a tap selects it, a movement moves the view.
class ItemTap : public Gesture {
 public:
  ItemTap(MidiSeqOverlay& view, const SeqPress& press, ItemRef item, bool onLeftHalf)
      : Gesture(view, press), mItem(item), mOnLeftHalf(onLeftHalf) {}
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float x, float y, const IMouseMod& mod) override;

 private:
  const ItemRef mItem;
  const bool mOnLeftHalf;
};

// Moves all selected items in time, or to another track.
class ItemMove : public Gesture {
 public:
  ItemMove(MidiSeqOverlay& view, const SeqPress& press, ItemRef item);
  bool ScrollsInTime() const override { return true; }
  bool ScrollsTracks() const override { return true; }
  bool OutlivesWheel() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float x, float y, const IMouseMod& mod) override;
  void Cancel() override { Finish(); }

 private:
  void Finish();

  const ItemRef mItem;
  const ItemDrag mDrag;
  const float mAnchor, mStart;  // beats
  int mTarget;                  // track
};

// Moves an edge of all selected items.
class ItemResize : public Gesture {
 public:
  ItemResize(MidiSeqOverlay& view, const SeqPress& press, ItemRef item, ItemDrag::Edge edge,
             ItemDrag::Resize resize);
  bool ScrollsInTime() const override { return true; }
  bool ScrollsTracks() const override { return true; }
  bool OutlivesWheel() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float x, float y, const IMouseMod& mod) override;
  void Cancel() override;

 private:
  ItemDrag mDrag;
  const ItemDrag::Edge mEdge;
  const ItemDrag::Resize mResize;
  const float mAnchor;       // beat
  const SeqRange mItemTime;  // its start and length at the press
};

// Moves the sound inside the active clip.
class ClipSlide : public Gesture {
 public:
  ClipSlide(MidiSeqOverlay& view, const SeqPress& press);
  Next Drag(float x, float y, const IMouseMod& mod) override;
  void Release(float, float, const IMouseMod&) override { mEdit.Edited(); }
  void Cancel() override { mEdit.Edited(); }

 private:
  const ItemRef mClip;
  const float mBefore;   // beats
  float mLength = 1e6f;  // of the whole file in beats, where it is known
};

}  // namespace zarvine
