#pragma once

#include <cstddef>

namespace iplug {

// Bytes that programs can still take before the system runs short.
size_t FreeMemory();

// The same for what is needed for a moment, for which others can be put on the disk.
size_t FreeMemoryAndSwap();

}  // namespace iplug
