#include "dsp/ZeroPages.h"

#include <sys/mman.h>

#include <algorithm>
#include <new>

namespace zarvine {

namespace {

// All pages in one call: a fault for each takes several times as long. Old kernels refuse.
bool Populate(void* data, size_t bytes) {
#ifdef MADV_POPULATE_WRITE
  return madvise(data, bytes, MADV_POPULATE_WRITE) == 0;
#else
  return false;
#endif
}

}  // namespace

ZeroPages::ZeroPages(size_t bytes) : mBytes(bytes) {
  if (bytes == 0) return;
  mData = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE,
               -1, 0);
  if (mData == MAP_FAILED) throw std::bad_alloc();
}

ZeroPages::~ZeroPages() {
  if (mBytes) munmap(mData, mBytes);
}

void ZeroPages::Touch() {
  if (mBytes == 0 || std::exchange(mIsTouched, true) || Populate(mData, mBytes)) return;
  volatile char* bytes = static_cast<char*>(mData);
  for (size_t i = 0; i < mBytes; i += 4096) bytes[i] = bytes[i];
}

void ZeroPages::TouchPart(const void* first, size_t bytes) const {
  const size_t offset = size_t(static_cast<const char*>(first) - static_cast<char*>(mData));
  const size_t page = offset & ~size_t(4095);
  Populate(static_cast<char*>(mData) + page, std::min(offset + bytes, mBytes) - page);
}

}  // namespace zarvine
