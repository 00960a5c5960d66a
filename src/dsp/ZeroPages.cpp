#include "dsp/ZeroPages.h"

#include <sys/mman.h>

#include <cstdint>
#include <new>

namespace zarvine {

namespace {
constexpr uintptr_t kPage = 4096;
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
  if (!std::exchange(mIsTouched, true)) TakePages(mData, mBytes);
}

// The sanitizer can't know that such a write changes nothing that others write there.
__attribute__((no_sanitize("thread"))) void TakePages(void* data, size_t bytes) {
  if (bytes == 0) return;
  const uintptr_t begin = uintptr_t(data) & ~(kPage - 1), end = uintptr_t(data) + bytes;
#ifdef MADV_POPULATE_WRITE
  // All pages in one call: a fault for each takes several times as long. Old kernels refuse.
  madvise(reinterpret_cast<void*>(begin), end - begin, MADV_POPULATE_WRITE);
#endif
  // Virtual machines may still lack them until they are used.
  for (uintptr_t page = begin; page < end; page += kPage) {
    __atomic_fetch_or(reinterpret_cast<char*>(page), 0, __ATOMIC_RELAXED);
  }
}

void ZeroPages::StaySparse() const {
  if (mBytes > 0) madvise(mData, mBytes, MADV_NOHUGEPAGE);
}

}  // namespace zarvine
