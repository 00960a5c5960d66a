#include "framework/shell/DeviceErrors.h"

#include <cstdio>
#include <mutex>

namespace iplug {

void PrintDeviceError(const std::string& message) {
  static std::mutex mutex;
  static std::string last;
  std::lock_guard lock(mutex);
  if (message == last) return;
  last = message;
  std::printf("\nerrorCallback: %s\n\n", message.c_str());
  std::fflush(stdout);
}

}  // namespace iplug
