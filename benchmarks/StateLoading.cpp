// How long the sound pauses while a preset is loaded, and how long loading and saving take.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <thread>

#include "framework/core/Clock.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"

using namespace zarvine;

namespace {

constexpr double kMilliseconds = 1e-6;  // of ns

// Asks for the engines again and again, as an audio thread would with tiny blocks.
class Listener {
 public:
  explicit Listener(Zarvine& synth)
      : mThread([this, &synth] {
          int64_t heard = Clock();
          while (!mDone) {
            // While another thread holds the mutex, `heard` stays as it was, so the whole time
            // between two successful locks counts as one pause.
            if (!synth.engineMutex.try_lock()) continue;
            const int64_t now = Clock();
            mLongest = std::max(mLongest, now - heard);
            heard = now;
            synth.engineMutex.unlock();
            std::this_thread::yield();
          }
        }) {}
  // ns
  int64_t LongestPause() {
    mDone = true;
    // A Listener needs exactly one call of this: a second join() would throw, and a thread that
    // was never joined ends the program in its destructor. After the join, mLongest can be read
    // without a lock.
    mThread.join();
    return mLongest;
  }

 private:
  static int64_t Clock() { return std::chrono::steady_clock::now().time_since_epoch().count(); }

  std::atomic<bool> mDone{false};
  int64_t mLongest = 0;
  // Has to stay the last member: the thread starts in the constructor and uses mDone and mLongest
  // at once, and members are initialised in the order of their declaration.
  std::thread mThread;
};

void Loading(benchmark::State& state) {
  const ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  iplug::ByteChunk chunks[2];
  synth.SerializeState(chunks[0]);
  UseEverything(synth, folder.Path());
  synth.SerializeState(chunks[1]);
  std::vector<int64_t> pauses;
  int next = 0;
  for (auto _ : state) {
    state.PauseTiming();
    host.Note(60, 100);
    host.Render(4800);
    Listener listener(synth);
    state.ResumeTiming();
    // `next` goes 1, 0, 1 and so on, so the full state and the initial one take turns and each
    // load changes the sound.
    synth.UnserializeState(chunks[next ^= 1], 0);
    state.PauseTiming();
    pauses.push_back(listener.LongestPause());
    state.ResumeTiming();
  }
  std::sort(pauses.begin(), pauses.end());
  // The median: of 5 sorted pauses the third, of 6 the fourth.
  state.counters["pause_ms"] = double(pauses[pauses.size() / 2]) * kMilliseconds;
  state.counters["longest_ms"] = double(pauses.back()) * kMilliseconds;
}
BENCHMARK(Loading)->Unit(benchmark::kMillisecond);

void Saving(benchmark::State& state) {
  const ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  UseEverything(synth, folder.Path());
  for (auto _ : state) {
    iplug::ByteChunk chunk;
    synth.SerializeState(chunk);
    benchmark::DoNotOptimize(chunk.Data());
  }
}
BENCHMARK(Saving)->Unit(benchmark::kMillisecond);

}  // namespace
