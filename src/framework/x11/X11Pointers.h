#pragma once

#include <xcb/xcb.h>
#include <xcb/xinput.h>

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "framework/graphics/PixelRect.h"

namespace iplug::igraphics {

// What a mouse, a touchpad or a finger did, in pixels of the window.
struct X11PointerEvent {
  enum class Kind { Press, Release, Motion, Wheel, FingerDown, FingerMove, FingerUp, Pinch };
  Kind kind = Kind::Motion;
  int button = 0;         // of presses and releases
  PixelPoint at, origin;  // in the window; of the window on the screen
  uint16_t state = 0;     // modifier keys and held buttons, as in XCB_BUTTON_MASK_1 ...
  xcb_timestamp_t time = XCB_CURRENT_TIME;
  float notches = 0;        // of the wheel, away from the user, or to the left
  bool isSideways = false;  // a wheel that tilts, or a swipe to the side
  uint32_t finger = 0;      // the same from down to up
  float scale = 1;          // of a pinch
  uint16_t pinchPhase = 0;  // XCB_INPUT_GESTURE_PINCH_BEGIN, ..._UPDATE, ..._END
  bool isCancelled = false;
};

// Reads the events of the XInput extension, where fingers, pinches and fine wheel steps come from,
// and those of servers without it. UI thread.
class X11Pointers {
 public:
  explicit X11Pointers(xcb_connection_t* xcb);

  void Select(xcb_window_t window);  // its pointer events come from the extension then
  // None: it isn't about the pointer, or it repeats what another event tells.
  std::optional<X11PointerEvent> Read(const xcb_generic_event_t& event);
  // The window of an event of the extension, 0 for all others.
  xcb_window_t WindowOf(const xcb_generic_event_t& event) const;

  // Wheels count on while the pointer is elsewhere: called whenever it comes back.
  void ReadWheels();
  struct Wheel {
    int axis = 0;
    double increment = 1;  // of the axis for a notch; positive values come towards the user
    double position = 0;
    bool isSideways = false;
  };
  void SetWheels(uint16_t device, std::vector<Wheel> wheels) { mWheels[device] = wheels; }

 private:
  std::optional<X11PointerEvent> ReadPlain(const xcb_generic_event_t& event) const;
  X11PointerEvent ReadPinch(const xcb_input_gesture_pinch_begin_event_t& event) const;
  void TurnWheels(const xcb_input_button_press_event_t& event, X11PointerEvent& read);

  xcb_connection_t* const mXcb;
  int mExtension = -1;  // its number; -1: the server lacks it
  bool mHasFingers = false, mHasPinches = false;
  std::map<uint16_t, std::vector<Wheel>> mWheels;  // by device
};

}  // namespace iplug::igraphics
