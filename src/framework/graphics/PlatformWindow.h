#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "framework/graphics/PixelRect.h"

namespace iplug::igraphics {

class IGraphics;

enum class Cursor { Arrow, Hand, ResizeH, ResizeNWSE };

// Where a window stands on the desktop, in pixels of the desktop.
struct WindowGeometry {
  PixelRect monitor;   // nearest to the window, or around those that it is drawn over
  PixelRect window;    // the editor itself
  PixelRect topLevel;  // client area of the editor's top-level ancestor; `window` when it is one
  // What the window manager draws around the top-level window.
  int frameLeft = 0, frameTop = 0, frameRight = 0, frameBottom = 0;
};

// The window that an editor lives in: a child of a host's window, or a window of its own.
// It is made for one IGraphics and tells it what happens by calling PointerDown, PointerMove,
// Wheel, Key, WindowResized, WindowExposed, WindowClosed ... (see IGraphics.h); it never calls back
// from inside its own constructor or destructor. UI thread.
class PlatformWindow {
 public:
  virtual ~PlatformWindow() = default;

  // Makes the window, still invisible, with this client size in pixels. `parent` is the id of the
  // host's window, null for a top-level one. False: there is no display, or the parent is gone.
  virtual bool Open(void* parent, int width, int height, const std::string& title) = 0;
  virtual void Show() = 0;
  // Before Show: a top-level window becomes a dialog of this one and stays above it.
  virtual void SetOwner(void* topLevel) = 0;

  // The icon of a top-level window in several sizes: of each the width, the height, and straight
  // ARGB pixels.
  virtual void SetIcon(std::span<const uint32_t> /*pictures*/) {}

  // Known before Open too: pixels per layout unit at draw scale 1. 1 at 96 dpi.
  virtual float ScreenScale() const = 0;

  // Client size in pixels. The context has already changed its own size when it calls this.
  virtual void SetSize(int width, int height) = 0;
  virtual void Move(int x, int y) = 0;  // within its parent, pixels
  // How small and how large the user can make a top-level window, in pixels.
  virtual void SetSizeLimits(const PixelRect& smallest, const PixelRect& largest) = 0;

  // Where the next frame is best painted, rows without gaps. It keeps what was painted last, until
  // the size changes. Null: anywhere.
  virtual uint32_t* FrameMemory(int /*width*/, int /*height*/) { return nullptr; }
  // Shows the changed parts of a finished frame. `frame` covers the whole client area, or its top,
  // and may be written again as soon as this returns.
  virtual void Present(const PixelView& frame, std::span<const PixelRect> changed) = 0;
  // False while it is minimised or on another desktop: nothing needs painting until WindowExposed.
  virtual bool IsSeen() const { return true; }
  // As if it were closed: neither minimised nor on another desktop. Asks the display.
  virtual bool IsHiddenByHost() const { return false; }

  virtual void SetCursor(Cursor cursor) = 0;

  // Hides or shows the pointer. Locked, it stays where it is, while PointerMove goes on reporting
  // the way of the hand as if it moved on, also far outside the window; showing it leaves it at
  // the place where it was locked. Both are harmless when nothing changes.
  virtual void HidePointer(bool hide, bool lock) = 0;

  virtual void FocusKeyboard() = 0;  // keys come here; the context asks on every press
  virtual void Raise() = 0;
  virtual void* NativeId() const = 0;  // what a child window or a dialog takes as its parent
  virtual std::optional<WindowGeometry> Geometry() const = 0;

  // The top-level ancestor fills its monitor, or returns to where it was. On success `width` and
  // `height` are the pixels that the editor can take now. False: no window or no monitor.
  virtual bool SetFullScreen(bool on, int& width, int& height) = 0;
  virtual bool IsFullScreen() const = 0;
  virtual void SetLetterbox(bool on) = 0;  // black around an editor that doesn't fill its parent
};

// Which windows editors open in this process: the program sets it at its start, tests set one
// without a screen. Without it no editor opens.
using MakeWindow = std::function<std::unique_ptr<PlatformWindow>(IGraphics& graphics)>;
void SetWindowMaker(MakeWindow make);
std::unique_ptr<PlatformWindow> MakePlatformWindow(IGraphics& graphics);  // null without a maker

}  // namespace iplug::igraphics
