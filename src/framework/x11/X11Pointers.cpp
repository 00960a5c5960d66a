/*
 * Turns the pointer events of the X server into X11PointerEvent, with XInput 2 where the server
 * has it and from core events otherwise. The constructor finds out what the server can do, Select
 * asks for just that on a window, and Read translates what arrives. Wheels report positions, not
 * steps, so mWheels keeps the last one of each and TurnWheels works out the difference. Both ways
 * fill the state in the same format, so a caller needn't know which was used.
 */
#include "framework/x11/X11Pointers.h"

#include <cmath>
#include <cstdlib>
#include <memory>

namespace iplug::igraphics {

namespace {

constexpr uint16_t kMajor = 2, kMinor = 4;  // of the extension: the first one with pinches

float FromFixed(xcb_input_fp1616_t value) { return float(value) / 65536; }
// The whole part is signed and the fraction is always added: -1.25 comes as -2 and 0.75.
double FromFixed(const xcb_input_fp3232_t& value) {
  return double(value.integral) + double(value.frac) / 4294967296.0;
}

enum Button { kWheelUp = 4, kWheelDown, kWheelLeft, kWheelRight };

// Up and left count as +1, down and right as -1. A wheel's release is of kind Wheel too but sets
// no notches, so one click of the wheel counts once.
X11PointerEvent ButtonEvent(int button, bool down) {
  X11PointerEvent event;
  event.button = button;
  const bool isWheel = button >= kWheelUp && button <= kWheelRight;
  event.kind = isWheel ? X11PointerEvent::Kind::Wheel
               : down  ? X11PointerEvent::Kind::Press
                       : X11PointerEvent::Kind::Release;
  event.isSideways = button == kWheelLeft || button == kWheelRight;
  if (isWheel && down) event.notches = button == kWheelUp || button == kWheelLeft ? 1 : -1;
  return event;
}

}  // namespace

X11Pointers::X11Pointers(xcb_connection_t* xcb) : mXcb(xcb) {
  const auto* extension = xcb_get_extension_data(xcb, &xcb_input_id);
  // Leaving before mExtension is set makes Select do nothing and Read fall back to core events.
  if (!extension || !extension->present) return;
  const std::unique_ptr<xcb_input_xi_query_version_reply_t, decltype(&free)> version(
      xcb_input_xi_query_version_reply(xcb, xcb_input_xi_query_version(xcb, kMajor, kMinor),
                                       nullptr),
      &free);
  if (!version || version->major_version < 2) return;
  mExtension = extension->major_opcode;
  // Touches came with 2.2 and pinches with 2.4, so a server with 2.3 gets fingers only.
  mHasFingers = version->major_version > 2 || version->minor_version >= 2;
  mHasPinches = version->major_version > 2 || version->minor_version >= 4;
  ReadWheels();
}

void X11Pointers::Select(xcb_window_t window) {
  if (mExtension < 0) return;
  uint32_t events = XCB_INPUT_XI_EVENT_MASK_BUTTON_PRESS | XCB_INPUT_XI_EVENT_MASK_BUTTON_RELEASE |
                    XCB_INPUT_XI_EVENT_MASK_MOTION;
  // The protocol wants begin, update and end of a touch selected together, and the same holds for
  // a pinch. A server that is too old for them may refuse the whole request, hence the flags.
  if (mHasFingers) {
    events |= XCB_INPUT_XI_EVENT_MASK_TOUCH_BEGIN | XCB_INPUT_XI_EVENT_MASK_TOUCH_UPDATE |
              XCB_INPUT_XI_EVENT_MASK_TOUCH_END;
  }
  if (mHasPinches) {
    events |= 1u << XCB_INPUT_GESTURE_PINCH_BEGIN | 1u << XCB_INPUT_GESTURE_PINCH_UPDATE |
              1u << XCB_INPUT_GESTURE_PINCH_END;
  }
  // The request expects the mask right behind its head, whose 1 counts the mask's 32-bit words.
  const struct {
    xcb_input_event_mask_t head;
    uint32_t events;
  } mask{{XCB_INPUT_DEVICE_ALL_MASTER, 1}, events};
  xcb_input_xi_select_events(mXcb, window, 1, &mask.head);
}

void X11Pointers::ReadWheels() {
  if (mExtension < 0) return;
  const std::unique_ptr<xcb_input_xi_query_device_reply_t, decltype(&free)> devices(
      xcb_input_xi_query_device_reply(mXcb, xcb_input_xi_query_device(mXcb, XCB_INPUT_DEVICE_ALL),
                                      nullptr),
      &free);
  // Without an answer the wheels known so far are kept.
  if (!devices) return;
  mWheels.clear();
  for (auto device = xcb_input_xi_query_device_infos_iterator(devices.get()); device.rem;
       xcb_input_xi_device_info_next(&device)) {
    // Makes an entry even for a device without wheels, so that TurnWheels doesn't ask the server
    // again at its every move.
    std::vector<Wheel>& wheels = mWheels[device.data->deviceid];
    for (auto part = xcb_input_xi_device_info_classes_iterator(device.data); part.rem;
         xcb_input_device_class_next(&part)) {
      if (part.data->type != XCB_INPUT_DEVICE_CLASS_TYPE_SCROLL) continue;
      const auto& scroll = reinterpret_cast<const xcb_input_scroll_class_t&>(*part.data);
      wheels.push_back({.axis = scroll.number,
                        .increment = FromFixed(scroll.increment),
                        .isSideways = scroll.scroll_type == XCB_INPUT_SCROLL_TYPE_HORIZONTAL});
    }
    // A second pass, as an axis may be listed before the scroll entry that makes it a wheel. The
    // position has to be known from the start, or the first turn would be measured from nowhere.
    for (auto part = xcb_input_xi_device_info_classes_iterator(device.data); part.rem;
         xcb_input_device_class_next(&part)) {
      if (part.data->type != XCB_INPUT_DEVICE_CLASS_TYPE_VALUATOR) continue;
      const auto& axis = reinterpret_cast<const xcb_input_valuator_class_t&>(*part.data);
      for (Wheel& wheel : wheels) {
        if (axis.number == wheel.axis) wheel.position = FromFixed(axis.value);
      }
    }
  }
}

// Fingers never move quite straight: where two wheels turn at once, the slower one stands still.
void X11Pointers::TurnWheels(const xcb_input_button_press_event_t& event, X11PointerEvent& read) {
  if (!mWheels.count(event.sourceid)) ReadWheels();  // it has just been plugged in
  const uint32_t* mask = xcb_input_button_press_valuator_mask(&event);
  // The mask's length is in words of 32 axes each.
  const int axes = 32 * xcb_input_button_press_valuator_mask_length(&event);
  const xcb_input_fp3232_t* values = xcb_input_button_press_axisvalues(&event);
  for (int axis = 0; axis < axes; ++axis) {
    if (!(mask[axis / 32] >> (axis % 32) & 1)) continue;
    // Has to step on for each axis in the mask, also those that are no wheel, or later axes would
    // get the wrong value.
    const double position = FromFixed(*values++);  // only those that changed are there
    for (Wheel& wheel : mWheels[event.sourceid]) {
      if (wheel.axis != axis || wheel.increment == 0) continue;
      // With an increment of 15, going from 30 to 45 gives -1, the sign that ButtonEvent uses for
      // down and right. Fine wheels give fractions.
      const float turned = float((wheel.position - position) / wheel.increment);
      // Kept for the slower wheel as well, or the movement held back now would come out in a later
      // event.
      wheel.position = position;
      if (std::abs(turned) <= std::abs(read.notches)) continue;
      read.notches = turned;
      read.isSideways = wheel.isSideways;
    }
  }
}

// Serves all three phases, whose events are laid out alike; pinchPhase keeps the event's number to
// tell them apart.
X11PointerEvent X11Pointers::ReadPinch(const xcb_input_gesture_pinch_begin_event_t& event) const {
  X11PointerEvent read;
  read.kind = X11PointerEvent::Kind::Pinch;
  read.at = {FromFixed(event.event_x), FromFixed(event.event_y)};
  read.time = event.time;
  read.scale = FromFixed(event.scale);
  read.pinchPhase = event.event_type;
  read.isCancelled = event.flags & XCB_INPUT_GESTURE_PINCH_EVENT_FLAGS_GESTURE_PINCH_CANCELLED;
  return read;
}

// Returns 0 for whatever isn't an event of the extension, which Read takes as the sign to try core
// events. The extension's opcode must match, since others send generic events too.
xcb_window_t X11Pointers::WindowOf(const xcb_generic_event_t& event) const {
  const auto& general = reinterpret_cast<const xcb_ge_generic_event_t&>(event);
  const bool isOurs = (event.response_type & 0x7F) == XCB_GE_GENERIC && mExtension >= 0 &&
                      general.extension == mExtension;
  // Pointer, touch and pinch events have their window at the same offset, so one layout does for
  // all.
  return isOurs ? reinterpret_cast<const xcb_input_button_press_event_t&>(event).event : 0;
}

std::optional<X11PointerEvent> X11Pointers::Read(const xcb_generic_event_t& event) {
  if (!WindowOf(event)) return ReadPlain(event);
  const auto& told = reinterpret_cast<const xcb_input_button_press_event_t&>(event);
  X11PointerEvent read;
  switch (told.event_type) {
    case XCB_INPUT_BUTTON_PRESS:
    case XCB_INPUT_BUTTON_RELEASE:
      read = ButtonEvent(int(told.detail), told.event_type == XCB_INPUT_BUTTON_PRESS);
      break;
    case XCB_INPUT_MOTION:
      // Wheels turn by way of motion events. One that turned a wheel becomes a Wheel event, and
      // the others stay plain moves.
      TurnWheels(told, read);
      if (read.notches != 0) read.kind = X11PointerEvent::Kind::Wheel;
      break;
    case XCB_INPUT_TOUCH_BEGIN:
      read.kind = X11PointerEvent::Kind::FingerDown;
      break;
    case XCB_INPUT_TOUCH_UPDATE:
      read.kind = X11PointerEvent::Kind::FingerMove;
      break;
    case XCB_INPUT_TOUCH_END:
      read.kind = X11PointerEvent::Kind::FingerUp;
      break;
    case XCB_INPUT_GESTURE_PINCH_BEGIN:
    case XCB_INPUT_GESTURE_PINCH_UPDATE:
    case XCB_INPUT_GESTURE_PINCH_END:
      return ReadPinch(reinterpret_cast<const xcb_input_gesture_pinch_begin_event_t&>(event));
    default:
      return std::nullopt;
  }
  // Touch events have the highest numbers left here, as pinches have returned already. The
  // distinction matters below: the bit that marks an emulated pointer event means something else
  // on a touch.
  const bool isFinger = told.event_type >= XCB_INPUT_TOUCH_BEGIN;
  // Wheels with fine steps also press buttons, and fingers move the pointer.
  if (!isFinger && told.flags & XCB_INPUT_POINTER_EVENT_FLAGS_POINTER_EMULATED) return std::nullopt;
  read.finger = isFinger ? told.detail : 0;
  read.at = {FromFixed(told.event_x), FromFixed(told.event_y)};
  // The window's corner on the screen: at 500 on the screen and 20 in the window, it is 480.
  read.origin = {FromFixed(told.root_x) - read.at.x, FromFixed(told.root_y) - read.at.y};
  read.time = told.time;
  read.state = uint16_t(told.mods.effective & 0xFF);
  // The button mask may have no words at all, and then there is nothing to read.
  if (told.buttons_len > 0) {
    const uint32_t held = xcb_input_button_press_button_mask(&told)[0];
    // Moves the buttons to where core events have them, from bit 8 on. Buttons 1 and 3 held are
    // 0b1010 here and become 0x500.
    read.state |= uint16_t((held >> 1 & 0x1F) << 8);  // button 1 is the first of its mask
  }
  return read;
}

// Core events give whole pixels and know no fingers, pinches or fine wheel steps. Whatever is
// neither a button nor a motion gives nullopt.
std::optional<X11PointerEvent> X11Pointers::ReadPlain(const xcb_generic_event_t& event) const {
  const int type = event.response_type & 0x7F;
  X11PointerEvent read;
  if (type == XCB_BUTTON_PRESS || type == XCB_BUTTON_RELEASE) {
    const auto& told = reinterpret_cast<const xcb_button_press_event_t&>(event);
    read = ButtonEvent(told.detail, type == XCB_BUTTON_PRESS);
  } else if (type != XCB_MOTION_NOTIFY) {
    return std::nullopt;
  }
  const auto& told = reinterpret_cast<const xcb_motion_notify_event_t&>(event);  // alike
  read.at = {float(told.event_x), float(told.event_y)};
  read.origin = {float(told.root_x - told.event_x), float(told.root_y - told.event_y)};
  read.state = told.state;
  read.time = told.time;
  return read;
}

}  // namespace iplug::igraphics
