/*
 * Reads the memory counters of /proc/meminfo anew at each call, and counts free pages through
 * sysconf when there is no MemAvailable entry.
 */
#include "framework/os/Memory.h"

#include <unistd.h>

#include <fstream>
#include <optional>
#include <string>

namespace iplug {

namespace {

std::optional<size_t> ReadBytes(const std::string& wanted) {
  std::ifstream file("/proc/meminfo");
  // Names keep their colon, as the callers pass them; getline drops what is left of each line.
  for (std::string name, rest; file >> name; std::getline(file, rest)) {
    size_t kilobytes = 0;
    if (name == wanted && file >> kilobytes) return kilobytes * 1024;
  }
  return {};
}

}  // namespace

size_t FreeMemory() {
  if (const auto available = ReadBytes("MemAvailable:")) return *available;
  return size_t(sysconf(_SC_AVPHYS_PAGES)) * size_t(sysconf(_SC_PAGESIZE));
}

size_t FreeMemoryAndSwap() { return FreeMemory() + ReadBytes("SwapFree:").value_or(0); }

}  // namespace iplug
