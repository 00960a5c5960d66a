#pragma once

#include <xcb/xcb.h>

#include <array>
#include <cstdlib>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "framework/core/UiLoop.h"
#include "framework/graphics/PlatformWindow.h"
#include "framework/x11/X11Keyboard.h"
#include "framework/x11/X11Pointers.h"

namespace iplug::igraphics {

struct FreeReply {
  void operator()(void* reply) const { free(reply); }
};
template <typename Reply>
using X11Reply = std::unique_ptr<Reply, FreeReply>;

enum class X11Atom {
  WM_PROTOCOLS,
  WM_DELETE_WINDOW,
  WM_STATE,
  UTF8_STRING,
  _NET_WM_NAME,
  _NET_WM_PID,
  _NET_SUPPORTED,
  _NET_CLIENT_LIST,
  _NET_ACTIVE_WINDOW,
  _NET_FRAME_EXTENTS,
  _NET_WM_STATE,
  _NET_WM_STATE_FULLSCREEN,
  XdndAware,
  XdndProxy,
  XdndTypeList,
  XdndEnter,
  XdndPosition,
  XdndStatus,
  XdndLeave,
  XdndDrop,
  XdndFinished,
  XdndSelection,
  XdndActionCopy,
  INCR,
  DropData,
  XembedInfo,
  TextUriList,
  TextMozUrl,
  TextHtml,
  TextUtf8,
  TextPlain,
  _NET_WM_ICON,
  kCount
};

// What a window gets from the server. No handler may delete the window it is called on.
class X11Events {
 public:
  virtual void OnEvent(const xcb_generic_event_t& event) = 0;
  virtual void OnEventsDone() = 0;  // all that had arrived have been told
  virtual void OnHidden() {}        // or the top-level window around it
  virtual void OnServerLost() = 0;

 protected:
  ~X11Events() = default;
};

// The connection to the X server that all windows of the process share. Requests about windows that
// are gone cost an ignored error, never the process. UI thread.
class X11Connection : public std::enable_shared_from_this<X11Connection> {
 public:
  static std::shared_ptr<X11Connection> Get();  // null: there is no display
  ~X11Connection();
  X11Connection(const X11Connection&) = delete;
  X11Connection& operator=(const X11Connection&) = delete;

  xcb_connection_t* Xcb() const { return mXcb; }
  const xcb_screen_t& Screen() const { return *mScreen; }
  xcb_atom_t Atom(X11Atom atom) const { return mAtoms[size_t(atom)]; }
  X11Keyboard& Keyboard() { return mKeyboard; }
  X11Pointers& Pointers() { return mPointers; }
  xcb_cursor_t CursorFor(Cursor cursor);
  xcb_cursor_t EmptyCursor() const { return mEmptyCursor; }
  float ScreenScale() const { return mScreenScale; }

  // The visual whose pixels look like ours: 32-bit words of red, green, blue. 0: there is none.
  xcb_visualid_t Visual() const { return mVisual; }
  int Depth() const { return mDepth; }
  xcb_colormap_t Colours() const { return mColours; }

  void Add(xcb_window_t window, X11Events* events) { mWindows[window] = events; }
  void Remove(xcb_window_t window) { mWindows.erase(window); }
  bool IsOurs(xcb_window_t window) const { return mWindows.count(window) > 0; }
  // Messages to a top-level window, maybe a host's, about what is dragged over it.
  void AddDrops(xcb_window_t topLevel, X11Events* events) { mDrops[topLevel] = events; }
  void RemoveDrops(xcb_window_t topLevel) { mDrops.erase(topLevel); }

  // Waits for the answer to a request: Ask(xcb_get_geometry_reply, xcb_get_geometry(...)).
  template <typename Reply, typename Cookie>
  X11Reply<Reply> Ask(Reply* (*take)(xcb_connection_t*, Cookie, xcb_generic_error_t**),
                      Cookie cookie) {
    X11Reply<Reply> reply(take(mXcb, cookie, nullptr));
    DispatchSoon();
    return reply;
  }
  bool Succeeds(xcb_void_cookie_t cookie);
  // A property of 32-bit values; empty when the window lacks it.
  std::vector<uint32_t> Property(xcb_window_t window, xcb_atom_t name, xcb_atom_t type);
  std::string TextProperty(xcb_window_t window, xcb_atom_t name, xcb_atom_t type);
  void SendToRoot(xcb_window_t window, X11Atom message, std::array<uint32_t, 5> data);

 private:
  X11Connection(xcb_connection_t* xcb, int screen);
  void ReadAtoms();
  void ReadScreenScale();
  void FindVisual();
  void MakeEmptyCursor();
  void Dispatch();
  void DispatchSoon();
  void Deliver(const xcb_generic_event_t& event);
  bool IsDrag(const xcb_generic_event_t& event) const;

  static std::weak_ptr<X11Connection> shared;

  xcb_connection_t* const mXcb;
  const xcb_screen_t* mScreen = nullptr;
  std::array<xcb_atom_t, size_t(X11Atom::kCount)> mAtoms{};
  std::array<xcb_cursor_t, 4> mCursors{};  // by Cursor, made when first needed
  xcb_cursor_t mEmptyCursor = 0;
  float mScreenScale = 1;
  xcb_visualid_t mVisual = 0;
  int mDepth = 0;
  xcb_colormap_t mColours = 0;
  X11Keyboard mKeyboard;
  X11Pointers mPointers;
  std::unordered_map<xcb_window_t, X11Events*> mWindows, mDrops;
  // Waiting for an answer also reads events, which the socket then doesn't announce any more.
  int mQueuedEvents = -1;  // event file, readable when there may be some
  UiLoop::Handle mSocketWatch = 0, mQueueWatch = 0;
};

}  // namespace iplug::igraphics
