#pragma once

#include <xcb/shm.h>

#include <memory>
#include <optional>
#include <span>

#include "framework/graphics/PixelRect.h"
#include "framework/x11/X11Connection.h"

namespace iplug::igraphics {

// Brings finished pixels into a window, through memory that program and server share where they run
// on the same machine, else through the connection. UI thread.
class X11Surface {
 public:
  X11Surface(std::shared_ptr<X11Connection> x, xcb_window_t window);
  ~X11Surface();
  X11Surface(const X11Surface&) = delete;
  X11Surface& operator=(const X11Surface&) = delete;

  // The shared memory, free to be written; null when there is none.
  uint32_t* FrameMemory(int width, int height);
  void Show(const PixelView& frame, std::span<const PixelRect> changed);
  bool IsSeen() const { return mSeen; }
  void SetExposed();

 private:
  bool FitSharedMemory(size_t bytes);
  void FreeSharedMemory();
  void WaitForServer();
  void ShowShared(const PixelView& frame, const PixelRect& area);
  void Send(const PixelView& frame, const PixelRect& area);

  const std::shared_ptr<X11Connection> mX;
  const xcb_window_t mWindow;
  xcb_gcontext_t mGC;
  bool mCanShare;
  xcb_shm_seg_t mSegment = 0;
  uint32_t* mShared = nullptr;
  size_t mSharedBytes = 0;
  // Asked right behind the last pictures: its answer tells that the server has taken them, and
  // whether anybody could see them.
  std::optional<xcb_get_window_attributes_cookie_t> mTaken;
  bool mSeen = true;
};

}  // namespace iplug::igraphics
