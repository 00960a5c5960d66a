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
    if (!modified) mIsTried = false;
    return mModified.exchange(modified);
  }
  operator bool() const { return mModified || mIsTried; }
  void Restore(bool modified) {  // as a saved state has it, which is no news
    mIsTried = false;
    mModified = modified;
  }

  // What a gesture does counts at once, and stays if something is different when it ends: a menu
  // that was only looked into leaves the sound as it was.
  void Try() { mIsTried = true; }
  void EndTrial(bool changed) {
    if (mIsTried.exchange(false) && changed) exchange(true);
  }

  // Something changed since the last question: a host has something to save.
  bool TakeNews() { return mIsNews.exchange(false); }

 private:
  std::atomic<bool> mModified{false}, mIsTried{false}, mIsNews{false};
};

}  // namespace zarvine
