#include "dsp/ZeroPages.h"

#include <sys/mman.h>

#include <new>

namespace zarvine {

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
  if (mBytes == 0 || std::exchange(mIsTouched, true)) return;
#ifdef MADV_POPULATE_WRITE
  // All pages in one call: a fault for each takes several times as long. Old kernels refuse.
  if (madvise(mData, mBytes, MADV_POPULATE_WRITE) == 0) return;
#endif
  volatile char* bytes = static_cast<char*>(mData);
  for (size_t i = 0; i < mBytes; i += 4096) bytes[i] = bytes[i];
}

}  // namespace zarvine
