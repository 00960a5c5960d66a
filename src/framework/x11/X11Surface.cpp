#include "framework/x11/X11Surface.h"

#include <sys/ipc.h>
#include <sys/shm.h>

#include <algorithm>
#include <vector>

namespace iplug::igraphics {

namespace {

constexpr size_t kGrowth = 1 << 20;  // bytes; a window that is being dragged larger asks often
constexpr size_t kPutImageHeader = 32;

}  // namespace

X11Surface::X11Surface(std::shared_ptr<X11Connection> x, xcb_window_t window)
    : mX(std::move(x)), mWindow(window), mGC(xcb_generate_id(mX->Xcb())) {
  xcb_create_gc(mX->Xcb(), mGC, window, 0, nullptr);
  const auto* extension = xcb_get_extension_data(mX->Xcb(), &xcb_shm_id);
  mCanShare = extension && extension->present;
}

X11Surface::~X11Surface() {
  FreeSharedMemory();
  xcb_free_gc(mX->Xcb(), mGC);
}

void X11Surface::WaitForServer() {
  if (!mTaken) return;
  const auto window = mX->Ask(xcb_get_window_attributes_reply, *mTaken);
  mSeen = !window || window->map_state == XCB_MAP_STATE_VIEWABLE;
  mTaken.reset();
}

void X11Surface::SetExposed() {
  WaitForServer();  // what it answers is older
  mSeen = true;
}

void X11Surface::FreeSharedMemory() {
  if (!mShared) return;
  WaitForServer();
  xcb_shm_detach(mX->Xcb(), mSegment);
  shmdt(mShared);
  mShared = nullptr;
  mSharedBytes = 0;
}

bool X11Surface::FitSharedMemory(size_t bytes) {
  if (!mCanShare || bytes <= mSharedBytes) return mCanShare;
  FreeSharedMemory();
  mCanShare = false;
  const size_t size = (bytes + kGrowth - 1) / kGrowth * kGrowth;
  const int id = shmget(IPC_PRIVATE, size, IPC_CREAT | 0600);
  if (id < 0) return false;
  void* memory = shmat(id, nullptr, 0);
  if (memory != reinterpret_cast<void*>(-1)) {
    mSegment = xcb_generate_id(mX->Xcb());
    // A server on another machine refuses.
    mCanShare = mX->Succeeds(xcb_shm_attach_checked(mX->Xcb(), mSegment, uint32_t(id), 0));
    if (mCanShare) {
      mShared = static_cast<uint32_t*>(memory);
      mSharedBytes = size;
    } else {
      shmdt(memory);
    }
  }
  shmctl(id, IPC_RMID, nullptr);  // it goes when both sides have let go, however they end
  return mCanShare;
}

uint32_t* X11Surface::FrameMemory(int width, int height) {
  if (!FitSharedMemory(size_t(width) * size_t(height) * 4)) return nullptr;
  WaitForServer();
  return mShared;
}

void X11Surface::Show(const PixelView& frame, std::span<const PixelRect> changed) {
  const bool shared = mShared && frame.pixels == mShared;
  for (const PixelRect& area : changed) {
    const PixelRect inside = area.Intersect({0, 0, frame.width, frame.height});
    if (inside.IsEmpty()) continue;
    shared ? ShowShared(frame, inside) : Send(frame, inside);
  }
  if (shared) mTaken = xcb_get_window_attributes(mX->Xcb(), mWindow);
  xcb_flush(mX->Xcb());
}

void X11Surface::ShowShared(const PixelView& frame, const PixelRect& area) {
  xcb_shm_put_image(mX->Xcb(), mWindow, mGC, uint16_t(frame.width), uint16_t(frame.height),
                    uint16_t(area.left), uint16_t(area.top), uint16_t(area.Width()),
                    uint16_t(area.Height()), int16_t(area.left), int16_t(area.top),
                    uint8_t(mX->Depth()), XCB_IMAGE_FORMAT_Z_PIXMAP, 0, mSegment, 0);
}

// As many rows at once as a request may hold.
void X11Surface::Send(const PixelView& frame, const PixelRect& area) {
  const size_t longest = size_t(xcb_get_maximum_request_length(mX->Xcb())) * 4 - kPutImageHeader;
  const size_t width = size_t(area.Width());
  const int rows = int(std::max<size_t>(longest / (width * 4), 1));
  std::vector<uint32_t> pixels;
  for (int top = area.top; top < area.bottom; top += rows) {
    const int bottom = std::min(top + rows, area.bottom);
    pixels.clear();
    for (int y = top; y < bottom; ++y) {
      const uint32_t* row = frame.pixels + size_t(y) * size_t(frame.stride);
      pixels.insert(pixels.end(), row + area.left, row + area.right);
    }
    xcb_put_image(mX->Xcb(), XCB_IMAGE_FORMAT_Z_PIXMAP, mWindow, mGC, uint16_t(width),
                  uint16_t(bottom - top), int16_t(area.left), int16_t(top), 0, uint8_t(mX->Depth()),
                  uint32_t(pixels.size() * 4), reinterpret_cast<const uint8_t*>(pixels.data()));
  }
}

}  // namespace iplug::igraphics
