/*
 * Declares the gestures that scroll by dragging, each holding the scroll position from which its
 * Drag reckons.
 */
#pragma once

#include "sequencer/gestures/Gesture.h"

namespace zarvine {

// Gestures that move the view.

class Pan : public Gesture {
 public:
  // The base is constructed first, so mEdit can already be read here.
  Pan(MidiSeqOverlay& view, const SeqPress& press) : Gesture(view, press), mBefore(mEdit.zoom) {}
  bool OutlivesWheel() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;

 private:
  // A copy, since Drag writes to mEdit.zoom while it reckons from this.
  const SeqZoom mBefore;
};

class TimeScroll : public Gesture {  // the horizontal bar
 public:
  TimeScroll(MidiSeqOverlay& view, const SeqPress& press);
  bool OutlivesWheel() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;

 private:
  // Read at the end of the constructor, after a jump to the pressed place, so the drag goes on
  // from there.
  float mBefore;  // beat
};

class TrackScroll : public Gesture {  // the vertical bar
 public:
  TrackScroll(MidiSeqOverlay& view, const SeqPress& press);
  bool OutlivesWheel() const override { return true; }
  Next Drag(float x, float y, const IMouseMod& mod) override;

 private:
  float mBefore;  // pixels
};

}  // namespace zarvine
