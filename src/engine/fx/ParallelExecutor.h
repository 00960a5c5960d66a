#pragma once

namespace zarvine_audio {

// Runs a job for each index 0..count-1 and returns when all are done. The jobs don't depend on one
// another, so they may run side by side.
class ParallelExecutor {
 public:
  virtual ~ParallelExecutor() = default;
  virtual void Run(int count, void* context, void (*job)(void* context, int index)) = 0;
};

// On the calling thread, in order.
class AppleAudioFXWorker : public ParallelExecutor {
 public:
  void Run(int count, void* context, void (*job)(void* context, int index)) override {
    for (int i = 0; i < count; ++i) job(context, i);
  }
};

}  // namespace zarvine_audio
