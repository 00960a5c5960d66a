#pragma once

// Put before a function whose loops take most of the time: the compiler makes a copy for each kind
// of processor (with AVX-512, with AVX2, any other), and the loader takes the right one when
// program or plug-in start. It works for no virtual method and no template; what such a function
// calls is only part of the copies when it is inlined. Aligned, because a loop's speed would depend
// on what stands before it in the program, by up to 10 %. Sanitizers are not ready when the choice
// is made.
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define ZARVINE_HOT \
  __attribute__((aligned(64), target_clones("arch=x86-64-v4", "arch=x86-64-v3", "default")))
#else
#define ZARVINE_HOT
#endif

// For what hot functions call in their loops, vectors above all.
#define ZARVINE_KERNEL inline __attribute__((always_inline))
