#pragma once

#include <sys/resource.h>

#include <csignal>

// While it lives no file grows beyond `bytes`: writing fails as it does when the disk is full.
class FullDisk {
 public:
  explicit FullDisk(rlim_t bytes) {
    getrlimit(RLIMIT_FSIZE, &mBefore);
    const rlimit tight{bytes, mBefore.rlim_max};
    setrlimit(RLIMIT_FSIZE, &tight);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &mBefore);
    std::signal(SIGXFSZ, mHandler);
  }
  FullDisk(const FullDisk&) = delete;
  FullDisk& operator=(const FullDisk&) = delete;

 private:
  rlimit mBefore{};
  void (*const mHandler)(int) = std::signal(SIGXFSZ, SIG_IGN);
};
