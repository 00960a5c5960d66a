#include "framework/x11/X11Connection.h"

#include <sys/eventfd.h>
#include <unistd.h>
#include <xcb/xcb_cursor.h>

#include <algorithm>
#include <string_view>

#include "framework/os/Text.h"
#include "framework/x11/X11Desktop.h"

namespace iplug::igraphics {

namespace {

constexpr const char* kAtomNames[] = {
    "WM_PROTOCOLS",       "WM_DELETE_WINDOW", "WM_STATE",
    "UTF8_STRING",        "_NET_WM_NAME",     "_NET_WM_PID",
    "_NET_SUPPORTED",     "_NET_CLIENT_LIST", "_NET_ACTIVE_WINDOW",
    "_NET_FRAME_EXTENTS", "_NET_WM_STATE",    "_NET_WM_STATE_FULLSCREEN",
    "XdndAware",          "XdndProxy",        "XdndTypeList",
    "XdndEnter",          "XdndPosition",     "XdndStatus",
    "XdndLeave",          "XdndDrop",         "XdndFinished",
    "XdndSelection",      "XdndActionCopy",   "INCR",
    "_EDITOR_DROP",       "_XEMBED_INFO",     "text/uri-list",
    "text/x-moz-url",     "text/html",        "text/plain;charset=utf-8",
    "text/plain",         "_NET_WM_ICON"};
static_assert(std::size(kAtomNames) == size_t(X11Atom::kCount));

// In the order of Cursor. They exist without a cursor theme too.
constexpr const char* kCursorNames[] = {"left_ptr", "hand2", "sb_h_double_arrow",
                                        "bottom_right_corner"};

constexpr uint32_t kLongestProperty = 1 << 16;  // words
constexpr double kNormalDpi = 96;

bool HasOurPixels(const xcb_visualtype_t& visual) {
  return visual._class == XCB_VISUAL_CLASS_TRUE_COLOR && visual.red_mask == 0xFF0000 &&
         visual.green_mask == 0xFF00 && visual.blue_mask == 0xFF;
}

// Some events name their window in another place than most.
xcb_window_t WindowOf(const xcb_generic_event_t& event, int type) {
  if (type >= XCB_KEY_PRESS && type <= XCB_LEAVE_NOTIFY) {
    return reinterpret_cast<const xcb_key_press_event_t&>(event).event;
  }
  if (type == XCB_SELECTION_NOTIFY) {
    return reinterpret_cast<const xcb_selection_notify_event_t&>(event).requestor;
  }
  return reinterpret_cast<const xcb_expose_event_t&>(event).window;
}

}  // namespace

std::weak_ptr<X11Connection> X11Connection::shared;

std::shared_ptr<X11Connection> X11Connection::Get() {
  if (auto open = shared.lock(); open && !xcb_connection_has_error(open->mXcb)) return open;
  int screen = 0;
  xcb_connection_t* xcb = xcb_connect(nullptr, &screen);
  if (xcb_connection_has_error(xcb)) {
    xcb_disconnect(xcb);
    return nullptr;
  }
  std::shared_ptr<X11Connection> made(new X11Connection(xcb, screen));
  shared = made;
  return made;
}

X11Connection::X11Connection(xcb_connection_t* xcb, int screen)
    : mXcb(xcb), mKeyboard(xcb), mPointers(xcb) {
  xcb_screen_iterator_t screens = xcb_setup_roots_iterator(xcb_get_setup(xcb));
  for (; screen > 0 && screens.rem > 1; --screen) xcb_screen_next(&screens);
  mScreen = screens.data;
  ReadAtoms();
  ReadScreenScale();
  FindVisual();
  MakeEmptyCursor();

  UiLoop& loop = UiLoop::Get();
  // The last window may go while its events are dispatched.
  const auto dispatch = [this] {
    const auto alive = shared_from_this();
    Dispatch();
  };
  mSocketWatch = loop.WatchFile(xcb_get_file_descriptor(mXcb), dispatch);
  mQueuedEvents = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  mQueueWatch = loop.WatchFile(mQueuedEvents, dispatch);
  DispatchSoon();
}

X11Connection::~X11Connection() {
  UiLoop::Get().Remove(mSocketWatch);
  UiLoop::Get().Remove(mQueueWatch);
  close(mQueuedEvents);
  xcb_disconnect(mXcb);
}

void X11Connection::ReadAtoms() {
  std::array<xcb_intern_atom_cookie_t, size_t(X11Atom::kCount)> cookies;
  for (size_t i = 0; i < cookies.size(); ++i) {
    const std::string_view name = kAtomNames[i];
    cookies[i] = xcb_intern_atom(mXcb, 0, uint16_t(name.size()), name.data());
  }
  for (size_t i = 0; i < cookies.size(); ++i) {
    const X11Reply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(mXcb, cookies[i], nullptr));
    if (reply) mAtoms[i] = reply->atom;
  }
}

// Desktops tell their scale as the resolution for fonts. Where nobody does, the size of the screen
// tells whether texts would be too small to read.
void X11Connection::ReadScreenScale() {
  const std::string resources =
      TextProperty(mScreen->root, XCB_ATOM_RESOURCE_MANAGER, XCB_ATOM_STRING);
  constexpr std::string_view kName = "Xft.dpi:";
  const size_t at = resources.find(kName);
  const auto told = at == std::string::npos
                        ? std::nullopt
                        : ParseDouble(std::string_view(resources).substr(at + kName.size()));
  const double scale = told && *told > 0 ? *told / kNormalDpi : MeasuredScale(*this);
  mScreenScale = float(std::clamp(scale, 0.5, 8.0));
}

void X11Connection::FindVisual() {
  const xcb_setup_t* setup = xcb_get_setup(mXcb);
  const auto hasWholeWords = [&](int depth) {
    for (auto format = xcb_setup_pixmap_formats_iterator(setup); format.rem;
         xcb_format_next(&format)) {
      if (format.data->depth == depth) return format.data->bits_per_pixel == 32;
    }
    return false;
  };
  for (auto depth = xcb_screen_allowed_depths_iterator(mScreen); depth.rem;
       xcb_depth_next(&depth)) {
    const int bits = depth.data->depth;
    if ((bits != 24 && bits != 32) || !hasWholeWords(bits)) continue;
    for (auto visual = xcb_depth_visuals_iterator(depth.data); visual.rem;
         xcb_visualtype_next(&visual)) {
      if (!HasOurPixels(*visual.data)) continue;
      const bool isRoot = visual.data->visual_id == mScreen->root_visual;
      // The root's own costs nothing; else rather the one without transparency.
      if (mVisual && !isRoot && mDepth <= bits) continue;
      mVisual = visual.data->visual_id;
      mDepth = bits;
      if (isRoot) {
        mColours = mScreen->default_colormap;
        return;
      }
    }
  }
  if (!mVisual) return;
  mColours = xcb_generate_id(mXcb);
  xcb_create_colormap(mXcb, XCB_COLORMAP_ALLOC_NONE, mColours, mScreen->root, mVisual);
}

void X11Connection::MakeEmptyCursor() {
  const xcb_pixmap_t shape = xcb_generate_id(mXcb);
  xcb_create_pixmap(mXcb, 1, shape, mScreen->root, 1, 1);
  const xcb_gcontext_t gc = xcb_generate_id(mXcb);
  const uint32_t black = 0;
  xcb_create_gc(mXcb, gc, shape, XCB_GC_FOREGROUND, &black);
  const xcb_rectangle_t all{0, 0, 1, 1};
  xcb_poly_fill_rectangle(mXcb, shape, gc, 1, &all);
  mEmptyCursor = xcb_generate_id(mXcb);
  xcb_create_cursor(mXcb, mEmptyCursor, shape, shape, 0, 0, 0, 0, 0, 0, 0, 0);
  xcb_free_gc(mXcb, gc);
  xcb_free_pixmap(mXcb, shape);
}

xcb_cursor_t X11Connection::CursorFor(Cursor cursor) {
  xcb_cursor_t& made = mCursors[size_t(cursor)];
  if (made) return made;
  xcb_cursor_context_t* context = nullptr;
  if (xcb_cursor_context_new(mXcb, const_cast<xcb_screen_t*>(mScreen), &context) < 0) return 0;
  made = xcb_cursor_load_cursor(context, kCursorNames[size_t(cursor)]);
  xcb_cursor_context_free(context);
  DispatchSoon();
  return made;
}

// ---- Questions to the server ----

bool X11Connection::Succeeds(xcb_void_cookie_t cookie) {
  const X11Reply<xcb_generic_error_t> error(xcb_request_check(mXcb, cookie));
  DispatchSoon();
  return !error && !xcb_connection_has_error(mXcb);
}

std::vector<uint32_t> X11Connection::Property(xcb_window_t window, xcb_atom_t name,
                                              xcb_atom_t type) {
  const auto reply = Ask(xcb_get_property_reply,
                         xcb_get_property(mXcb, 0, window, name, type, 0, kLongestProperty));
  if (!reply || reply->format != 32) return {};
  const auto* values = static_cast<const uint32_t*>(xcb_get_property_value(reply.get()));
  return {values, values + reply->value_len};
}

std::string X11Connection::TextProperty(xcb_window_t window, xcb_atom_t name, xcb_atom_t type) {
  const auto reply = Ask(xcb_get_property_reply,
                         xcb_get_property(mXcb, 0, window, name, type, 0, kLongestProperty));
  if (!reply || reply->format != 8) return "";
  return {static_cast<const char*>(xcb_get_property_value(reply.get())), reply->value_len};
}

void X11Connection::SendToRoot(xcb_window_t window, X11Atom message, std::array<uint32_t, 5> data) {
  xcb_client_message_event_t event{};
  event.response_type = XCB_CLIENT_MESSAGE;
  event.format = 32;
  event.window = window;
  event.type = Atom(message);
  std::copy(data.begin(), data.end(), event.data.data32);
  xcb_send_event(mXcb, 0, mScreen->root,
                 XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                 reinterpret_cast<const char*>(&event));
  xcb_flush(mXcb);
}

// ---- Events ----

void X11Connection::DispatchSoon() {
  if (mQueuedEvents >= 0) eventfd_write(mQueuedEvents, 1);
}

void X11Connection::Dispatch() {
  eventfd_t waiting;
  eventfd_read(mQueuedEvents, &waiting);
  while (const X11Reply<xcb_generic_event_t> event{xcb_poll_for_event(mXcb)}) Deliver(*event);

  const bool lost = xcb_connection_has_error(mXcb);
  const std::unordered_map<xcb_window_t, X11Events*> windows = mWindows;
  for (const auto& [id, window] : windows) {
    if (!mWindows.count(id)) continue;
    lost ? window->OnServerLost() : window->OnEventsDone();
  }
  if (lost) {
    UiLoop::Get().Remove(mSocketWatch);  // the library has closed it
  } else {
    xcb_flush(mXcb);
  }
}

bool X11Connection::IsDrag(const xcb_generic_event_t& event) const {
  const xcb_atom_t type = reinterpret_cast<const xcb_client_message_event_t&>(event).type;
  return type == Atom(X11Atom::XdndEnter) || type == Atom(X11Atom::XdndPosition) ||
         type == Atom(X11Atom::XdndLeave) || type == Atom(X11Atom::XdndDrop);
}

void X11Connection::Deliver(const xcb_generic_event_t& event) {
  const int type = event.response_type & 0x7F;
  if (type == 0 || mKeyboard.TakeEvent(event)) return;  // 0: an error
  const xcb_window_t pointed = mPointers.WindowOf(event);
  const xcb_window_t id = pointed ? pointed : WindowOf(event, type);
  if (type == XCB_CLIENT_MESSAGE && IsDrag(event)) {
    const auto target = mDrops.find(id);
    if (target != mDrops.end()) target->second->OnEvent(event);
    return;
  }
  const auto window = mWindows.find(id);
  if (window != mWindows.end()) window->second->OnEvent(event);
  if (type != XCB_UNMAP_NOTIFY) return;
  const std::unordered_map<xcb_window_t, X11Events*> windows = mWindows;
  for (const auto& [inner, events] : windows) {
    if (mWindows.count(inner) && FindTopLevel(*this, inner) == id) events->OnHidden();
  }
}

}  // namespace iplug::igraphics
