#pragma once

#include <xcb/xcb.h>

#include <memory>
#include <string>

#include "framework/core/EditorLink.h"

struct xkb_compose_state;
struct xkb_context;
struct xkb_keymap;
struct xkb_state;

namespace iplug::igraphics {

// Turns the keys of the X server into codes and text, following the user's layout. UI thread.
class X11Keyboard {
 public:
  // Asks the server to repeat a held key as presses only, without releases between them.
  explicit X11Keyboard(xcb_connection_t* xcb);

  // `modifiers` as the key's event tells them. A press also types: an accent waits for its letter.
  IKeyPress Translate(xcb_keycode_t key, uint16_t modifiers, bool isPress);
  bool TakeEvent(const xcb_generic_event_t& event);  // true: it was about the layout

 private:
  void ReadLayout();
  uint32_t SymbolOf(xcb_keycode_t key, uint32_t layout, uint32_t level) const;
  int CodeOf(xcb_keycode_t key) const;
  std::string Type(xcb_keycode_t key);

  struct Free {
    void operator()(xkb_context* context) const;
    void operator()(xkb_keymap* layout) const;
    void operator()(xkb_state* state) const;
    void operator()(xkb_compose_state* state) const;
  };
  xcb_connection_t* const mXcb;
  int mFirstEvent = -1;  // of the keyboard extension; -1: the server lacks it
  int mDevice = -1;
  std::unique_ptr<xkb_context, Free> mContext;
  std::unique_ptr<xkb_keymap, Free> mLayout;
  std::unique_ptr<xkb_state, Free> mState;
  std::unique_ptr<xkb_compose_state, Free> mAccents;  // null: the locale has none
};

}  // namespace iplug::igraphics
