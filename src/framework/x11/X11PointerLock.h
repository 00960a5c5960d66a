#pragma once

#include <memory>

#include "framework/graphics/PixelRect.h"
#include "framework/x11/X11Connection.h"

namespace iplug::igraphics {

// Holds the pointer in its place, invisible, while the hand moves on. The real pointer is kept away
// from the edges of the screen, where it would stop, and put back at the end. UI thread.
class X11PointerLock {
 public:
  X11PointerLock(std::shared_ptr<X11Connection> x, xcb_window_t window)
      : mX(std::move(x)), mWindow(window) {}

  // `place` and `visible`, the part of the window that can be seen, in pixels of the window.
  void Begin(PixelPoint place, const PixelRect& visible);
  void End();
  bool IsOn() const { return mIsOn; }

  // Takes every place that the server reports and returns the one that the hand has reached, as if
  // nothing held the pointer. False: this report is only about the pointer being put back.
  bool Follow(PixelPoint reported, PixelPoint& reached);

 private:
  void Warp(PixelPoint to);

  const std::shared_ptr<X11Connection> mX;
  const xcb_window_t mWindow;
  bool mIsOn = false;
  PixelPoint mPlace;    // where the pointer was locked
  PixelPoint mHome;     // where the real one is kept
  PixelPoint mReached;  // by the hand
  PixelPoint mLast;     // report
  // Reports from before a warp may still come after it. They lie nearer to the last report than to
  // where the pointer went.
  bool mIsWarping = false;
  PixelPoint mWarpedTo;
  int mLateReports = 0;
  // Pens, remote desktops and virtual machines tell where the pointer is, not how far it went: they
  // take it back from wherever it was put. Then it stays free.
  bool mIsAbsolute = false;
  bool mHasJustWarped = false;
  PixelPoint mBeforeWarp;
};

}  // namespace iplug::igraphics
