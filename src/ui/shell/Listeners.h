#pragma once

namespace zarvine {

class SourceMotion;

// A control with work of its own on every idle tick (20 ms) derives from this beside IControl, and
// enters itself into Editor::idleListeners when it is attached. Keep it cheap while nothing
// changes.
class IdleListener {
 public:
  virtual ~IdleListener() = default;
  virtual void OnIdleTick() = 0;
};

// The same for controls that show what modulation sources do; only called when one has moved.
class MotionListener {
 public:
  virtual ~MotionListener() = default;
  virtual void OnSourcesMoved(const SourceMotion& motion) = 0;
};

// A control whose open menu lets its entries be heard, and takes them back when it is dismissed.
class PreviewingMenu {
 public:
  virtual ~PreviewingMenu() = default;
  virtual void OnStateLoaded() = 0;  // meanwhile: what it holds now is to stay
};

}  // namespace zarvine
