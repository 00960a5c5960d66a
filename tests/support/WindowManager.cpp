/*
 * Acts as a small window manager on the X display. The constructor has the requests of top-level
 * windows redirected to this connection, and a thread answers them until the destructor stops it.
 * Windows are shown when they ask. A wish for a size is kept within the window's hints and the
 * screen or, when `tiles` is set, refused by telling the window the size it has.
 */
#include "support/WindowManager.h"

#include <xcb/xcb.h>

#include <algorithm>
#include <chrono>
#include <memory>

WindowManager::WindowManager() : mX(xcb_connect(nullptr, nullptr)) {
  // With the redirect, the server passes on requests to show or resize children of the root
  // instead of carrying them out. Only one client at a time may have it.
  const uint32_t events = XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
  const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(mX)).data->root;
  xcb_change_window_attributes(mX, root, XCB_CW_EVENT_MASK, &events);
  // Only the round trip matters: once the reply is here, the server has handled the request before
  // it, so windows made after the constructor are managed.
  free(xcb_get_input_focus_reply(mX, xcb_get_input_focus(mX), nullptr));
  mThread = std::thread([this] { Run(); });
}

WindowManager::~WindowManager() {
  // The thread has to end before the connection closes, since it uses it. It looks at the flag
  // between events, at least about every 2 ms when idle.
  mEnds = true;
  mThread.join();
  xcb_disconnect(mX);
}

void WindowManager::Run() {
  const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(mX)).data;
  while (!mEnds) {
    // Polls instead of waiting, as a blocked wait wouldn't notice mEnds.
    const std::unique_ptr<xcb_generic_event_t, decltype(&free)> event(xcb_poll_for_event(mX),
                                                                      &free);
    if (!event) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      continue;
    }
    if (event->response_type == XCB_MAP_REQUEST) {
      xcb_map_window(mX, reinterpret_cast<const xcb_map_request_event_t&>(*event).window);
    } else if (event->response_type == XCB_CONFIGURE_REQUEST) {
      const auto& wish = reinterpret_cast<const xcb_configure_request_event_t&>(*event);
      if (tiles) {
        TellSize(wish.window);
        continue;
      }
      uint32_t smallest[2] = {1, 1};
      uint32_t largest[2] = {screen.width_in_pixels, screen.height_in_pixels};
      const std::unique_ptr<xcb_get_property_reply_t, decltype(&free)> hints(
          xcb_get_property_reply(mX,
                                 xcb_get_property(mX, 0, wish.window, XCB_ATOM_WM_NORMAL_HINTS,
                                                  XCB_ATOM_WM_SIZE_HINTS, 0, 18),
                                 nullptr),
          &free);
      // The property is 18 words of 4 bytes, 72 in all. Words 5 and 6 are the smallest width and
      // height, 7 and 8 the largest.
      if (hints && xcb_get_property_value_length(hints.get()) == 72) {
        const auto* limits = static_cast<const uint32_t*>(xcb_get_property_value(hints.get()));
        for (int i = 0; i < 2; ++i) {
          smallest[i] = std::max(limits[5 + i], 1u);
          largest[i] = std::min(limits[7 + i], largest[i]);
        }
      }
      // With limits of 200 and 800, a wish for 50 gives 200 and one for 1000 gives 800. The upper
      // limit is applied last, so it wins if the two contradict each other.
      const uint32_t size[] = {std::min(std::max<uint32_t>(wish.width, smallest[0]), largest[0]),
                               std::min(std::max<uint32_t>(wish.height, smallest[1]), largest[1])};
      xcb_configure_window(mX, wish.window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT,
                           size);
    }
    // Requests wait in a buffer of the connection until they are flushed.
    xcb_flush(mX);
  }
}

// What a program that isn't given the size it wants is told.
void WindowManager::TellSize(uint32_t window) {
  const std::unique_ptr<xcb_get_geometry_reply_t, decltype(&free)> place(
      xcb_get_geometry_reply(mX, xcb_get_geometry(mX, window), nullptr), &free);
  // There is no reply if the window has gone since it asked.
  if (!place) return;
  xcb_configure_notify_event_t told{};
  told.response_type = XCB_CONFIGURE_NOTIFY;
  told.event = told.window = window;
  told.width = place->width;
  told.height = place->height;
  xcb_send_event(mX, 0, window, XCB_EVENT_MASK_STRUCTURE_NOTIFY,
                 reinterpret_cast<const char*>(&told));
  // Needed here, because Run goes straight on to the next event after this call and skips its own
  // flush.
  xcb_flush(mX);
}
