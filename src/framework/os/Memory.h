#pragma once

#include <cstddef>

namespace iplug {

// Bytes that programs can still take before the system runs short.
size_t FreeMemory();

}  // namespace iplug
