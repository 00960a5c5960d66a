#pragma once

#include <memory>

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MidiSeqOverlay;

// What drawing has to know of a gesture.
enum class GestureKind { kOther, kItemMove, kItemResize, kMarquee, kPointMarquee, kRulerLoop };

// One press with all that follows until its release: a pan, a dragged item, a tap that waits to be
// held. Positions are layout units.
//
// Drag and Idle may return the gesture that takes over: a press that moves becomes a pan, one that
// is held a marquee. While the view scrolls below the pointer, Drag is called again.
class Gesture {
 public:
  using Next = std::unique_ptr<Gesture>;  // null: this one goes on

  explicit Gesture(MidiSeqOverlay& view) : mView(view) {}
  virtual ~Gesture() = default;

  virtual GestureKind Kind() const { return GestureKind::kOther; }
  virtual Next Drag(float /*x*/, float /*y*/, const IMouseMod&) { return nullptr; }
  virtual Next Idle() { return nullptr; }
  virtual void Wheel(float /*notches*/, const IMouseMod&) {}
  virtual void Release(float /*x*/, float /*y*/, const IMouseMod&) {}
  virtual void Cancel() {}  // in place of the release; puts back what isn't an edit

 protected:
  MidiSeqOverlay& mView;
};

}  // namespace zarvine
