#pragma once

// For loops that take most of the time: write the loop once as a ZARVINE_KERNEL, call it from a
// plain function and from one marked ZARVINE_AVX2, and choose at start:
//   const auto run = HasAvx2() ? RunAvx2 : RunAnywhere;
#define ZARVINE_KERNEL inline __attribute__((always_inline))

// Or, for a function that merely has many short loops: put this before it, and the compiler makes
// both copies and the choice. (Sanitizers are not ready when that choice is made.)
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define ZARVINE_BOTH __attribute__((target_clones("avx2", "default")))
#else
#define ZARVINE_BOTH
#endif

namespace zarvine {

#ifdef __x86_64__
#define ZARVINE_AVX2 __attribute__((target("avx2,fma")))
inline bool HasAvx2() { return __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma"); }
#else
#define ZARVINE_AVX2
inline bool HasAvx2() { return false; }
#endif

}  // namespace zarvine
