#pragma once

#include <atomic>

namespace zarvine {

// Whether the sound differs from the loaded preset. Any thread.
class ModifiedState {
 public:
  ModifiedState& operator=(bool modified) {
    exchange(modified);
    return *this;
  }
  bool exchange(bool modified) {
    if (modified) mIsNews = true;
    return mModified.exchange(modified);
  }
  operator bool() const { return mModified; }

  // Something changed since the last question: a host has something to save.
  bool TakeNews() { return mIsNews.exchange(false); }

 private:
  std::atomic<bool> mModified{false}, mIsNews{false};
};

}  // namespace zarvine
