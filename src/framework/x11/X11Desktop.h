#pragma once

#include <optional>
#include <string>

#include "framework/graphics/PlatformWindow.h"
#include "framework/x11/X11Connection.h"

namespace iplug::igraphics {

// What lies around a window: its parents, the monitors, the window manager. Rectangles are pixels
// of the desktop.

// None: the window is gone.
std::optional<PixelRect> FindPlace(X11Connection& x, xcb_window_t window);
xcb_window_t FindTopLevel(X11Connection& x, xcb_window_t window);
// Whether a program has hidden it, or a window around it; window managers do so as well with what
// is minimised or on another desktop, and say that.
bool IsWithdrawn(X11Connection& x, xcb_window_t window);
PixelRect FindMonitor(X11Connection& x, const PixelRect& nearestTo);
// What makes texts on the first monitor about as large as people are used to. Only fine monitors
// give more than 1.
double MeasuredScale(X11Connection& x);
std::optional<WindowGeometry> FindGeometry(X11Connection& x, xcb_window_t window);

void MoveWindow(X11Connection& x, xcb_window_t window, const PixelRect& to);
// What window managers show and ask for.
void NameTopLevel(X11Connection& x, xcb_window_t window, const std::string& title);
void ActivateWindow(X11Connection& x, xcb_window_t topLevel);

// An editor that fills its monitor, with its top-level window and whatever stood around it there.
class X11FullScreen {
 public:
  bool IsOn() const { return mIsOn; }
  // The size that the editor can take is returned in `width` and `height`.
  bool Enter(X11Connection& x, xcb_window_t editor, int& width, int& height);
  bool Leave(X11Connection& x, xcb_window_t editor, int& width, int& height);
  // Black behind an editor that doesn't fill its top-level window, and the editor in its middle.
  void SetLetterbox(X11Connection& x, xcb_window_t editor, bool on);

 private:
  bool mIsOn = false;
  PixelRect mTopLevel;  // before
  PixelRect mEditor;    // within its parent, before
  xcb_window_t mLetterbox = 0;
};

}  // namespace iplug::igraphics
