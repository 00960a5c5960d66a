#pragma once

#include <atomic>
#include <cstdint>
#include <thread>

struct xcb_connection_t;

// A window manager of the plainest kind, on the display of DISPLAY: it shows windows where they
// want to be and keeps them within the sizes that they allow and the screen has.
class WindowManager {
 public:
  WindowManager();
  ~WindowManager();
  WindowManager(const WindowManager&) = delete;
  WindowManager& operator=(const WindowManager&) = delete;

  std::atomic<bool> tiles{
      false};  // windows keep the size that they have, as when they are maximised

 private:
  void Run();
  void TellSize(uint32_t window);

  xcb_connection_t* const mX;
  std::atomic<bool> mEnds{false};
  std::thread mThread;
};
