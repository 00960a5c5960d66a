#include <gtest/gtest.h>

#include <cstdlib>

#include "support/UserFolder.h"

#ifdef __SANITIZE_THREAD__
// FFmpeg counts references with atomics of its own, which the sanitizer can't see.
extern "C" const char* __tsan_default_suppressions() { return "race:libav\nrace:libsw\n"; }
#endif

int main(int argc, char** argv) {
  const UserFolder user;
  // Tests see no desktop but the one that they start, and play to no output that a user prefers.
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "PULSE_SINK"}) unsetenv(name);
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
