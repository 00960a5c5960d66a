#pragma once

#include <array>
#include <atomic>

#include "framework/core/ChangedSet.h"
#include "framework/core/IMidiMsg.h"

namespace zarvine {

// Where wheels and pedals were moved to while the engines listened to nobody: the last message of
// each. Any thread.
class MissedControls {
 public:
  void Keep(iplug::IMidiMsg message);  // nothing of notes
  template <typename Function>
  void TakeAll(Function&& play) {
    mMoved.TakeAll([&](int place) { play(mLast[size_t(place)].load()); });
  }

 private:
  static constexpr int kChannels = 16, kControls = 6;

  std::array<std::atomic<iplug::IMidiMsg>, kChannels * kControls> mLast{};
  iplug::ChangedSet mMoved{kChannels * kControls};
};

}  // namespace zarvine
