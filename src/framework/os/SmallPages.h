#pragma once

#include <sys/mman.h>

#include <cstddef>
#include <cstdint>

namespace iplug {

// As the first member of something large that is seldom used: its memory becomes real in pages of 4
// KB, as it is written. Linux would take 2 MB for the first byte, in each instance that a host
// loads.
struct SmallPages {
  SmallPages(void* start, size_t bytes) {
    constexpr uintptr_t kPage = 4096;
    const uintptr_t begin = (uintptr_t(start) + kPage - 1) & ~(kPage - 1);
    const uintptr_t end = (uintptr_t(start) + bytes) & ~(kPage - 1);
    if (begin < end) madvise(reinterpret_cast<void*>(begin), end - begin, MADV_NOHUGEPAGE);
  }
};

}  // namespace iplug
