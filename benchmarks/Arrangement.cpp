// What 100,000 notes cost: nothing between them, and little when the editor submits them.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>
#include <vector>

#include "SteadyTime.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/TestHost.h"

using namespace zarvine;

namespace {

constexpr int kFrames = 256, kBlocks = 100;

// From beat 300 on, in no order.
ProjectSnapshot ManyNotes() {
  ProjectSnapshot project;
  project.length = 512;
  uint32_t random = 1;
  const auto next = [&] { return (random = random * 1664525 + 1013904223) >> 16; };
  for (int i = 0; i < 800; ++i) {
    SeqItem& item = project.tracks[size_t(i % 8)].items.emplace_back();
    item.start = float(300 + i / 8 * 2);
    item.length = 2;
    for (int n = 0; n < 125; ++n) {
      item.notes.push_back({float(next() % 1750) / 1000, 0.25f, int(next() % 128)});
    }
  }
  return project;
}

double Median(std::vector<double>& times) {
  std::nth_element(times.begin(), times.begin() + ptrdiff_t(times.size() / 2), times.end());
  return times[times.size() / 2];
}

// Blocks in turn with and without the notes, so that both meet the machine in the same mood.
void BlockBetweenNotes(benchmark::State& state) {
  TestHost emptyHost, fullHost;
  Zarvine &empty = emptyHost.Make<Zarvine>(), &full = fullHost.Make<Zarvine>();
  ProjectSnapshot none;
  none.length = 512;
  empty.SubmitProject(none, 0);
  full.SubmitProject(ManyNotes(), 0);
  for (Zarvine* synth : {&empty, &full}) synth->SetSequencerPlaying(true, 0);
  emptyHost.Render(48000);
  fullHost.Render(48000);

  std::vector<std::vector<double>> channels(24, std::vector<double>(kFrames));
  std::vector<double*> pointers;
  for (auto& channel : channels) pointers.push_back(channel.data());
  SteadyTime time;
  const auto measure = [&](Zarvine& synth) {
    return time.Measure([&] {
      for (int i = 0; i < kBlocks; ++i) {
        synth.HostBlock(&pointers[0], &pointers[4], kFrames, nullptr, 0, nullptr);
      }
    });
  };
  std::vector<double> without, with;
  for (auto _ : state) {
    for (int i = 0; i < 60; ++i) {
      without.push_back(measure(empty));
      with.push_back(measure(full));
    }
    state.SetIterationTime(Median(with) / kBlocks);
    state.counters["against empty"] = Median(with) / Median(without);
    state.counters["beat"] = double(full.transport.position);  // before the notes
  }
}
BENCHMARK(BlockBetweenNotes)->UseManualTime()->Iterations(1);

// The time that a submit takes on its thread, and how long it keeps the audio thread out.
void Submit(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  const ProjectSnapshot project = ManyNotes();
  SteadyTime time;
  std::vector<double> submits, busy;
  for (auto _ : state) {
    for (int i = 0; i < 40; ++i) {
      submits.push_back(time.Measure([&] { synth.SubmitProject(project, 0); }));  // with a copy

      std::atomic<bool> watching{false}, done{false};
      double longest = 0;
      std::thread watcher([&] {
        Clock::time_point free = Clock::now();
        for (; !done; watching = true) {
          const bool isFree = synth.engineMutex.try_lock();
          if (isFree) synth.engineMutex.unlock();
          const Clock::time_point now = Clock::now();
          longest = std::max(longest, std::chrono::duration<double>(now - free).count());
          if (isFree) free = now;
        }
      });
      while (!watching) continue;
      synth.SubmitProject(project, 0);
      done = true;
      watcher.join();
      busy.push_back(longest);
    }
    state.SetIterationTime(Median(submits));
    // The machine may stop the watcher, too.
    state.counters["lock ms"] = 1000 * *std::min_element(busy.begin(), busy.end());
  }
}
BENCHMARK(Submit)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
