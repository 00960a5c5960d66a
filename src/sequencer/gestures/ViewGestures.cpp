/*
 * Scrolls the view while the pointer is dragged. Each gesture keeps the scroll position it started
 * from and works out the new one from the whole distance to the press, so single events don't add
 * up errors. The bars move the view with the pointer, panning moves it against the pointer.
 */
#include "sequencer/gestures/ViewGestures.h"

#include <algorithm>

#include "sequencer/MidiSeqOverlay.h"

namespace zarvine {

Gesture::Next Pan::Drag(float x, float y, const IMouseMod&) {
  // The content follows the pointer: at 40 pixels per beat, 80 pixels to the right lower the
  // scroll by 2 beats.
  mEdit.zoom.scrollBeat = mBefore.scrollBeat - (x - mPress.x) / Layout().PixelsPerBeat();
  mEdit.zoom.scrollY = mBefore.scrollY - (y - mPress.y);
  mEdit.TellWindow();
  return nullptr;
}

// Beside the thumb, the view goes there first.
TimeScroll::TimeScroll(MidiSeqOverlay& view, const SeqPress& press) : Gesture(view, press) {
  const IRECT& bar = Layout().hScrollTrackRect;
  if (!Layout().hScrollThumbRect.Contains(press.x, press.y)) {
    const float share = (press.x - bar.L) / std::max(bar.Width(), 1.0f);
    // Puts the pressed beat in the middle: a quarter along the bar of 64 beats is beat 16, and
    // with 8 beats visible the view starts at 12.
    mEdit.zoom.scrollBeat = share * mEdit.ShownLength() - mEdit.VisibleBeatSpan() / 2;
    mEdit.TellWindow();
    Layout();
  }
  mBefore = mEdit.zoom.scrollBeat;
}

Gesture::Next TimeScroll::Drag(float x, float, const IMouseMod&) {
  const float width = std::max(Layout().hScrollTrackRect.Width(), 1.0f);
  mEdit.zoom.scrollBeat = mBefore + (x - mPress.x) / width * mEdit.ShownLength();
  mEdit.TellWindow();
  return nullptr;
}

TrackScroll::TrackScroll(MidiSeqOverlay& view, const SeqPress& press) : Gesture(view, press) {
  const IRECT& bar = Layout().vScrollTrackRect;
  if (!Layout().vScrollThumbRect.Contains(press.x, press.y)) {
    const float share = (press.y - bar.T) / std::max(bar.Height(), 1.0f);
    mEdit.zoom.scrollY = share * Layout().scrollYMax;
    mEdit.TellWindow();
    Layout();
  }
  mBefore = mEdit.zoom.scrollY;
}

Gesture::Next TrackScroll::Drag(float, float y, const IMouseMod&) {
  // The thumb can only travel the part of the bar it doesn't fill. With a bar of 300 and a thumb
  // of 100, 50 pixels are a quarter of the way.
  const float room = Layout().vScrollTrackRect.Height() - Layout().vScrollThumbRect.Height();
  mEdit.zoom.scrollY = mBefore + (y - mPress.y) / std::max(room, 1.0f) * Layout().scrollYMax;
  mEdit.TellWindow();
  return nullptr;
}

}  // namespace zarvine
