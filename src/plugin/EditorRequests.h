#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <utility>

namespace zarvine {

// What any thread can ask the editor to draw anew or to tell; only the UI thread touches controls.
enum EditorRequest : uint32_t {
  kRedrawBlendKnobs = 1 << 0,
  kRedrawLoopMarkers = 1 << 1,
  kRedrawKeyboards = 1 << 2,
  kRedrawHold = 1 << 3,
  kReleasePressedKeys = 1 << 4,  // of the keyboards on the screen
  kRedrawModulation = 1 << 5,
  kRedrawTransport = 1 << 6,
  kRedrawHistory = 1 << 7,     // undo and redo buttons
  kRedrawPresetName = 1 << 8,  // with the mark of an unsaved sound
  kRedrawWaveforms = 1 << 9,   // of samples and drawn shapes
  kRedrawNoteMasks = 1 << 10,
  kRedrawAll = 1 << 11,
  kRefreshAfterLoad = 1 << 12,  // everything may be different: a state was loaded
  kTellHost = 1 << 13,          // parameters followed from an edit that the host hasn't seen
};

// What the user should know of the state that was loaded last.
enum NewerPresetNotice : int { kNoPresetNotice, kNewerPreset, kIncompatiblePreset };

class EditorRequests {
 public:
  void Ask(uint32_t requests) { mMask.fetch_or(requests, std::memory_order_release); }
  void Withdraw(uint32_t requests) { mMask.fetch_and(~requests, std::memory_order_relaxed); }
  uint32_t TakeAll() { return mMask.exchange(0, std::memory_order_acquire); }

  // The oscillator whose video or picture the video overlay is to show next; -1 none.
  std::atomic<int> pendingVideoOscillator{-1};
  // Bits of oscillators that lost their sample: what is made for them has no place any more.
  std::atomic<uint32_t> clearedOscillators{0};
  // Messages for the user; whoever shows one takes it back.
  std::atomic<int> newerPresetNotice{kNoPresetNotice};
  std::atomic<bool> legacyDetuneNotice{false};  // an old state's modulators were turned down
  // A text about the state that was loaded last; "" for none. Not the audio thread.
  void Tell(std::string notice) {
    const std::lock_guard lock(mLock);
    mNotice = std::move(notice);
  }
  std::string TakeNotice() {
    const std::lock_guard lock(mLock);
    return std::exchange(mNotice, {});
  }

 private:
  std::atomic<uint32_t> mMask{0};
  std::mutex mLock;  // held for an exchange only
  std::string mNotice;
};

}  // namespace zarvine
