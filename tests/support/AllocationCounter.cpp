#include "support/AllocationCounter.h"

#include <cstddef>

namespace {
// Plain numbers: the first use of anything that needs a constructor would itself allocate.
thread_local int64_t allocations = 0, frees = 0;
}  // namespace

AllocationCounter::AllocationCounter() : mAllocations(allocations), mFrees(frees) {}
int64_t AllocationCounter::Allocations() const { return allocations - mAllocations; }
int64_t AllocationCounter::Frees() const { return frees - mFrees; }

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)

// The sanitizers bring a heap of their own and tell of its use.
extern "C" {
void __sanitizer_malloc_hook(const volatile void*, size_t) { ++allocations; }
void __sanitizer_free_hook(const volatile void*) { ++frees; }
}

#else

// These stand before the C library's functions of the same names, for the program and every
// library it loads; operator new calls malloc.
extern "C" {
void* __libc_malloc(size_t);
void* __libc_calloc(size_t, size_t);
void* __libc_realloc(void*, size_t);
void* __libc_memalign(size_t, size_t);
void __libc_free(void*);

void* malloc(size_t size) {
  ++allocations;
  return __libc_malloc(size);
}
void* calloc(size_t count, size_t size) {
  ++allocations;
  return __libc_calloc(count, size);
}
void* realloc(void* old, size_t size) {
  ++allocations;
  return __libc_realloc(old, size);
}
void* memalign(size_t alignment, size_t size) {
  ++allocations;
  return __libc_memalign(alignment, size);
}
void* aligned_alloc(size_t alignment, size_t size) { return memalign(alignment, size); }
int posix_memalign(void** result, size_t alignment, size_t size) {
  *result = memalign(alignment, size);
  return *result ? 0 : 12;  // ENOMEM
}
void free(void* memory) {
  if (memory) ++frees;
  __libc_free(memory);
}
}

#endif
