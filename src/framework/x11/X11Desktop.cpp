#include "framework/x11/X11Desktop.h"

#include <unistd.h>
#include <xcb/randr.h>

#include <algorithm>
#include <cerrno>
#include <cmath>

#include "framework/x11/X11Window.h"

namespace iplug::igraphics {

namespace {

constexpr uint32_t kRemoveState = 0, kAddState = 1;  // of _NET_WM_STATE messages
constexpr uint32_t kFromApplication = 1, kFromUser = 2;

xcb_window_t ParentOf(X11Connection& x, xcb_window_t window) {
  const auto tree = x.Ask(xcb_query_tree_reply, xcb_query_tree(x.Xcb(), window));
  return tree ? tree->parent : xcb_window_t(XCB_NONE);
}

// Those next to the root first.
std::vector<xcb_window_t> AllBelow(X11Connection& x, xcb_window_t root) {
  std::vector<xcb_window_t> windows = {root};
  for (size_t i = 0; i < windows.size(); ++i) {
    const auto tree = x.Ask(xcb_query_tree_reply, xcb_query_tree(x.Xcb(), windows[i]));
    if (!tree) continue;  // it has gone
    const xcb_window_t* children = xcb_query_tree_children(tree.get());
    windows.insert(windows.end(), children, children + xcb_query_tree_children_length(tree.get()));
  }
  return windows;
}

// How WM_CLASS of a top-level window begins: we know it again by that.
std::string NameOf(const std::string& title) { return title + '\0'; }

int64_t SquaredDistance(const PixelRect& a, const PixelRect& b) {
  const int64_t dX = std::max({a.left - b.right, b.left - a.right, 0});
  const int64_t dY = std::max({a.top - b.bottom, b.top - a.bottom, 0});
  return dX * dX + dY * dY;
}

// Whether a window manager takes care of full screens; without one windows place themselves.
bool DesktopKnowsFullScreen(X11Connection& x) {
  const auto known = x.Property(x.Screen().root, x.Atom(X11Atom::_NET_SUPPORTED), XCB_ATOM_ATOM);
  return std::find(known.begin(), known.end(), x.Atom(X11Atom::_NET_WM_STATE_FULLSCREEN)) !=
         known.end();
}

void SetTopLevelFullScreen(X11Connection& x, xcb_window_t topLevel, bool on,
                           const PixelRect& place) {
  if (DesktopKnowsFullScreen(x)) {
    x.SendToRoot(topLevel, X11Atom::_NET_WM_STATE,
                 {on ? kAddState : kRemoveState, x.Atom(X11Atom::_NET_WM_STATE_FULLSCREEN), 0,
                  kFromApplication, 0});
  } else {
    MoveWindow(x, topLevel, place);
  }
}

}  // namespace

std::optional<PixelRect> FindPlace(X11Connection& x, xcb_window_t window) {
  const auto size = x.Ask(xcb_get_geometry_reply, xcb_get_geometry(x.Xcb(), window));
  const auto place = x.Ask(xcb_translate_coordinates_reply,
                           xcb_translate_coordinates(x.Xcb(), window, x.Screen().root, 0, 0));
  if (!size || !place) return std::nullopt;
  return PixelRect{place->dst_x, place->dst_y, place->dst_x + size->width,
                   place->dst_y + size->height};
}

// Window managers mark the window that a program made and put it into a frame of their own.
xcb_window_t FindTopLevel(X11Connection& x, xcb_window_t window) {
  const xcb_atom_t state = x.Atom(X11Atom::WM_STATE);
  xcb_window_t top = window;
  for (xcb_window_t next = window; next && next != x.Screen().root; next = ParentOf(x, next)) {
    if (!x.Property(next, state, state).empty()) return next;
    top = next;
  }
  return top;
}

bool IsWithdrawn(X11Connection& x, xcb_window_t window) {
  constexpr uint32_t kNormal = 1, kIconic = 3;
  const xcb_atom_t name = x.Atom(X11Atom::WM_STATE);
  xcb_window_t top = XCB_NONE;
  for (xcb_window_t next = window; next; next = ParentOf(x, next)) {
    const auto attributes =
        x.Ask(xcb_get_window_attributes_reply, xcb_get_window_attributes(x.Xcb(), next));
    if (!attributes || attributes->map_state == XCB_MAP_STATE_VIEWABLE) return false;
    if (!top) top = FindTopLevel(x, window);
    if (attributes->map_state == XCB_MAP_STATE_UNMAPPED) {
      const std::vector<uint32_t> state = x.Property(top, name, name);
      // Some window managers hide the window itself and still call it a normal one.
      const bool isElsewhere = next == top && !state.empty() && state[0] == kNormal;
      return state.empty() || (state[0] != kIconic && !isElsewhere);
    }
    if (next == top) break;  // what is around it belongs to the window manager
  }
  return false;
}

PixelRect FindMonitor(X11Connection& x, const PixelRect& nearestTo) {
  const xcb_screen_t& screen = x.Screen();
  PixelRect best{0, 0, screen.width_in_pixels, screen.height_in_pixels};
  const auto* extension = xcb_get_extension_data(x.Xcb(), &xcb_randr_id);
  if (!extension || !extension->present) return best;
  const auto monitors =
      x.Ask(xcb_randr_get_monitors_reply, xcb_randr_get_monitors(x.Xcb(), screen.root, 1));
  if (!monitors) return best;

  int64_t bestOverlap = -1, bestDistance = 0;
  for (auto it = xcb_randr_get_monitors_monitors_iterator(monitors.get()); it.rem;
       xcb_randr_monitor_info_next(&it)) {
    const PixelRect monitor{it.data->x, it.data->y, it.data->x + it.data->width,
                            it.data->y + it.data->height};
    const int64_t overlap = monitor.Intersect(nearestTo).Area();
    const int64_t distance = SquaredDistance(monitor, nearestTo);
    if (overlap > bestOverlap || (overlap == bestOverlap && distance < bestDistance)) {
      best = monitor;
      bestOverlap = overlap;
      bestDistance = distance;
    }
  }
  return best;
}

std::optional<PixelSize> LargestMonitor() {
  const auto x = X11Connection::Get();
  if (!x) return std::nullopt;
  constexpr int kFar = 1 << 16;  // beyond all desktops
  const PixelRect largest = FindMonitor(*x, {-kFar, -kFar, kFar, kFar});
  return PixelSize{largest.Width(), largest.Height()};
}

double MeasuredScale(X11Connection& x) {
  const auto dpi = [](int pixels, uint32_t millimetres) {
    constexpr uint32_t kSmallest = 170;  // projectors and television sets tell that of a stamp
    return millimetres < kSmallest ? 0 : pixels * 25.4 / millimetres;
  };
  // Most servers tell 96 for the screen, some for its monitors.
  double finest = dpi(x.Screen().width_in_pixels, x.Screen().width_in_millimeters);
  const auto* extension = xcb_get_extension_data(x.Xcb(), &xcb_randr_id);
  if (extension && extension->present) {
    const auto monitors =
        x.Ask(xcb_randr_get_monitors_reply, xcb_randr_get_monitors(x.Xcb(), x.Screen().root, 1));
    const auto first = monitors ? xcb_randr_get_monitors_monitors_iterator(monitors.get())
                                : xcb_randr_monitor_info_iterator_t{};
    if (first.rem) {
      finest = std::max(finest, dpi(first.data->width, first.data->width_in_millimeters));
    }
  }
  constexpr double kFineDpi = 140, kNormalDpi = 96;
  return finest < kFineDpi ? 1 : std::min(std::round(2 * finest / kNormalDpi) / 2, 3.0);
}

std::optional<WindowGeometry> FindGeometry(X11Connection& x, xcb_window_t window) {
  const xcb_window_t top = FindTopLevel(x, window);
  const auto place = FindPlace(x, window);
  const auto topPlace = FindPlace(x, top);
  if (!place || !topPlace) return std::nullopt;
  WindowGeometry geometry{
      .monitor = FindMonitor(x, *topPlace), .window = *place, .topLevel = *topPlace};
  // One that has no room on a single monitor may end on another.
  PixelRect& monitor = geometry.monitor;
  if (topPlace->Width() > monitor.Width() || topPlace->Height() > monitor.Height()) {
    const PixelRect corner{place->right - 1, place->bottom - 1, place->right, place->bottom};
    const PixelRect last = FindMonitor(x, corner);
    if (last.Contains(corner)) monitor = monitor.Union(last);
  }
  const auto frame = x.Property(top, x.Atom(X11Atom::_NET_FRAME_EXTENTS), XCB_ATOM_CARDINAL);
  if (frame.size() == 4) {
    geometry.frameLeft = int(frame[0]);
    geometry.frameRight = int(frame[1]);
    geometry.frameTop = int(frame[2]);
    geometry.frameBottom = int(frame[3]);
  }
  return geometry;
}

void MoveWindow(X11Connection& x, xcb_window_t window, const PixelRect& to) {
  const uint32_t values[] = {uint32_t(to.left), uint32_t(to.top), uint32_t(std::max(to.Width(), 1)),
                             uint32_t(std::max(to.Height(), 1))};
  xcb_configure_window(x.Xcb(), window,
                       XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH |
                           XCB_CONFIG_WINDOW_HEIGHT,
                       values);
}

void ActivateWindow(X11Connection& x, xcb_window_t topLevel) {
  const uint32_t above = XCB_STACK_MODE_ABOVE;
  xcb_map_window(x.Xcb(), topLevel);
  xcb_configure_window(x.Xcb(), topLevel, XCB_CONFIG_WINDOW_STACK_MODE, &above);
  // Window managers refuse the focus to programs that take it, but not to the user.
  x.SendToRoot(topLevel, X11Atom::_NET_ACTIVE_WINDOW, {kFromUser, XCB_CURRENT_TIME, 0, 0, 0});
}

void NameTopLevel(X11Connection& x, xcb_window_t window, const std::string& title) {
  const auto set = [&](xcb_atom_t name, xcb_atom_t type, int bits, size_t count, const void* data) {
    xcb_change_property(x.Xcb(), XCB_PROP_MODE_REPLACE, window, name, type, uint8_t(bits),
                        uint32_t(count), data);
  };
  const xcb_atom_t closing = x.Atom(X11Atom::WM_DELETE_WINDOW);
  const uint32_t process = uint32_t(getpid());
  // The desktop finds the program's icon by the end of it, for all windows of the program.
  const std::string windowClass = NameOf(title) + program_invocation_short_name + '\0';
  set(XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, title.size(), title.data());
  set(x.Atom(X11Atom::_NET_WM_NAME), x.Atom(X11Atom::UTF8_STRING), 8, title.size(), title.data());
  set(XCB_ATOM_WM_CLASS, XCB_ATOM_STRING, 8, windowClass.size(), windowClass.data());
  set(x.Atom(X11Atom::WM_PROTOCOLS), XCB_ATOM_ATOM, 32, 1, &closing);
  set(x.Atom(X11Atom::_NET_WM_PID), XCB_ATOM_CARDINAL, 32, 1, &process);
}

bool ActivateX11Window(const std::string& title) {
  const auto x = X11Connection::Get();
  if (!x) return false;
  const xcb_window_t root = x->Screen().root;
  std::vector<uint32_t> windows =
      x->Property(root, x->Atom(X11Atom::_NET_CLIENT_LIST), XCB_ATOM_WINDOW);
  if (windows.empty()) windows = AllBelow(*x, root);
  for (const xcb_window_t window : windows) {
    const std::string name = x->TextProperty(window, XCB_ATOM_WM_CLASS, XCB_ATOM_STRING);
    if (!name.starts_with(NameOf(title))) continue;
    ActivateWindow(*x, window);
    // The request must be through before the connection closes with its last user.
    x->Ask(xcb_get_input_focus_reply, xcb_get_input_focus(x->Xcb()));
    return true;
  }
  return false;
}

// ---- Full screen ----

bool X11FullScreen::Enter(X11Connection& x, xcb_window_t editor, int& width, int& height) {
  const auto geometry = FindGeometry(x, editor);
  if (!geometry) return false;
  const xcb_window_t top = FindTopLevel(x, editor);
  const PixelRect monitor = FindMonitor(x, geometry->topLevel);
  if (monitor.IsEmpty()) return false;
  if (!mIsOn) {
    mTopLevel = geometry->topLevel;
    mEditor = geometry->window;
    if (const auto parent = FindPlace(x, ParentOf(x, editor))) {
      mEditor = mEditor.Move(-parent->left, -parent->top);
    }
  }
  mIsOn = true;
  // Window managers keep to a window's largest size also here, and a wide screen has more.
  if (x.IsOurs(top)) xcb_delete_property(x.Xcb(), top, XCB_ATOM_WM_NORMAL_HINTS);
  SetTopLevelFullScreen(x, top, true, monitor);
  if (editor != top) MoveWindow(x, editor, {0, 0, monitor.Width(), monitor.Height()});
  width = monitor.Width();
  height = monitor.Height();
  xcb_flush(x.Xcb());
  return true;
}

bool X11FullScreen::Leave(X11Connection& x, xcb_window_t editor, int& width, int& height) {
  if (!mIsOn) return false;
  mIsOn = false;
  const xcb_window_t top = FindTopLevel(x, editor);
  SetTopLevelFullScreen(x, top, false, mTopLevel);
  if (editor != top) MoveWindow(x, editor, mEditor);
  width = mEditor.Width();
  height = mEditor.Height();
  xcb_flush(x.Xcb());
  return true;
}

void X11FullScreen::SetLetterbox(X11Connection& x, xcb_window_t editor, bool on) {
  if (mLetterbox) xcb_destroy_window(x.Xcb(), mLetterbox);
  mLetterbox = 0;
  if (!on) return;
  const xcb_window_t top = FindTopLevel(x, editor);
  // The top-level window may still be on its way to the size of the monitor.
  const auto geometry = FindGeometry(x, editor);
  if (top != editor && geometry) {
    const PixelRect screen = FindMonitor(x, geometry->topLevel), &place = geometry->window;
    mLetterbox = xcb_generate_id(x.Xcb());
    const uint32_t black = x.Screen().black_pixel, below = XCB_STACK_MODE_BELOW;
    xcb_create_window(x.Xcb(), XCB_COPY_FROM_PARENT, mLetterbox, top, 0, 0,
                      uint16_t(screen.Width()), uint16_t(screen.Height()), 0,
                      XCB_WINDOW_CLASS_COPY_FROM_PARENT, XCB_COPY_FROM_PARENT, XCB_CW_BACK_PIXEL,
                      &black);
    xcb_configure_window(x.Xcb(), mLetterbox, XCB_CONFIG_WINDOW_STACK_MODE, &below);
    xcb_map_window(x.Xcb(), mLetterbox);
    const PixelRect middle = PixelRect{0, 0, place.Width(), place.Height()}.Move(
        (screen.Width() - place.Width()) / 2, (screen.Height() - place.Height()) / 2);
    MoveWindow(x, editor, middle);
  }
  xcb_flush(x.Xcb());
}

}  // namespace iplug::igraphics
