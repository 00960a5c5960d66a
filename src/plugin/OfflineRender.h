#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <thread>

#include "plugin/LiveWaveformRing.h"

namespace zarvine {

struct OfflineRenderJob {
  float startBeat = 0, endBeat = 0;
  std::string path;  // WAV, or MP4 with video; replaced when the render succeeds
  bool withVideo = false;
  bool forTrack = false;  // before the master stage, which a track's clips go through as they play
  // Both on the render's thread; may be empty.
  std::function<void(float)> progress;   // 0..1
  std::function<void(bool)> completion;  // once; true: the file is complete
};

// A render that plays the instrument faster than real time. While it is active the engines and the
// transport belong to its thread: everybody else's blocks are silent.
struct OfflineRender {
  std::atomic<bool> active{false};
  std::atomic<std::thread::id> threadId{};
  std::atomic<double> tempo{120};
  bool forTrack = false;  // see OfflineRenderJob
  std::atomic<bool> cancel{false};
  std::atomic<float> progress{0};  // 0..1
  std::string error;               // why the last one failed, where that is known; while not active
  float peak = 1;  // of the sound in the last WAV, which has it at full scale; while not active
  std::mutex threadLock;  // who starts a render or waits for its end; never the render itself
  std::thread thread;
  WaveformTapSet* waveforms = nullptr;  // of a render with video; under the engine lock

  // How the window shows the oscillators, while it does: films look the same.
  std::atomic<float> pictureAspect{0};  // width / height; 0: as usual
  std::atomic<bool> showsTracks{true};

  // Waits for the render to end; never called by its own thread.
  void Stop() {
    const std::lock_guard lock(threadLock);
    cancel = true;
    if (thread.joinable()) thread.join();
    active = false;
  }

  bool IsActiveElsewhere() const { return active && threadId != std::this_thread::get_id(); }
};

}  // namespace zarvine
