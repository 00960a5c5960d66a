// Eight videos of 1080p at once: what the window costs a frame, how much memory they take, and
// whether the sound goes on.
#include <benchmark/benchmark.h>

#include <atomic>
#include <chrono>
#include <cmath>
#include <fstream>
#include <thread>

#include "SteadyTime.h"
#include "plugin/Zarvine.h"
#include "support/MediaFiles.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/overlays/VideoSampleOverlay.h"
#include "ui/shell/Editor.h"

using namespace zarvine;

namespace {

double MegabytesInUse() {
  std::ifstream status("/proc/self/statm");
  double all = 0, resident = 0;
  status >> all >> resident;
  // The second field of statm counts resident pages, taken here as 4,096 bytes each: 25,000 pages
  // are 102.4 MB. Where the file can't be opened, the result is 0.
  return resident * 4096 / 1e6;
}

void EightVideos(benchmark::State& state) {
  constexpr int kBlock = 256, kRate = 48000;
  const UserFolder user;
  WriteFile(user / "film.mp4", "");
  MakeMediaFile(user / "film.mp4",
                "-f lavfi -i testsrc2=s=1920x1080:r=30:d=8 -f lavfi -i sine=300:d=8 "
                "-pix_fmt yuv420p -shortest");
  TestHost host(iplug::Deliverable::Vst3, kRate, kBlock);
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window(synth);
  for (int o = 0; o < kOscillators; ++o) {
    synth.LoadOscillatorSample(o, user / "film.mp4");
    for (const auto& [slot, value] :
         {std::pair(kSlotOscOn, 1), {kSlotWaveform, int(kWaveSample)}, {kSlotSampleLoop, 1}}) {
      const int param = ParamIndex::Block(o, slot);
      // Parameters are sent normalised, so each plain value first goes through the Normalize() of
      // its own parameter.
      synth.SendParameterValueFromUI(param, synth.GetParam(param)->Normalize(value));
    }
  }
  window.Graphics().Resize(1740, 1156, 1);
  window.Advance(500);
  // Taken with the window open but before the videos show, so that the counter holds only what is
  // added from then on.
  const double before = MegabytesInUse();
  synth.editor->Find<VideoSampleOverlay>()->ShowAll();

  std::atomic<bool> isOver{false};
  // Only the device thread writes these two, and they are read after join(), so they needn't be
  // atomic.
  int silent = 0, late = 0;
  std::thread device([&] {
    host.Note(60, 100);
    auto next = std::chrono::steady_clock::now();
    for (int i = 0; !isOver; ++i) {
      const double start = 1e3 * SteadyTime::ThreadSeconds();
      const Sound sound = host.Render(kBlock);
      // A block of 256 frames lasts 5.33 ms at 48 kHz. It is late when rendering uses more CPU
      // time than that on this thread; time spent waiting doesn't count.
      late += 1e3 * SteadyTime::ThreadSeconds() - start > 1e3 * kBlock / kRate;
      // The first 101 blocks, about half a second, aren't counted.
      silent += i > 100 && sound.Peak() == 0;
      // Each deadline is counted from the one before, not from now, so a sleep that ends late
      // doesn't push back all later blocks.
      next += std::chrono::microseconds(1'000'000LL * kBlock / kRate);
      std::this_thread::sleep_until(next);
    }
  });
  double most = 0, memory = 0;
  for (auto _ : state) {
    // The clock of this thread alone, so the rendering on the device thread isn't in it.
    const double start = 1e3 * SteadyTime::ThreadSeconds();
    window.Advance(16);
    const double taken = 1e3 * SteadyTime::ThreadSeconds() - start;
    state.SetIterationTime(taken / 1e3);
    most = std::max(most, taken);
    memory = std::max(memory, MegabytesInUse() - before);
    // 600 iterations sleep for 9.6 s at least, so the run outlasts the film's 8 s.
    std::this_thread::sleep_for(std::chrono::milliseconds(16));
  }
  // Has to come before join(), or the device's loop would never end.
  isOver = true;
  device.join();
  state.counters["longest ms"] = most;
  state.counters["MB"] = memory;
  state.counters["silent blocks"] = silent;
  state.counters["late blocks"] = late;
}
BENCHMARK(EightVideos)->UseManualTime()->Iterations(600)->Unit(benchmark::kMillisecond);

// While a film of what was recorded is made.
void ClosingTheWindow(benchmark::State& state) {
  const UserFolder user;
  WriteFile(user / "film.mp4", "");
  MakeMediaFile(user / "film.mp4",
                "-f lavfi -i testsrc2=s=1920x1080:r=30:d=8 -f lavfi -i sine=300:d=8 "
                "-pix_fmt yuv420p -shortest");
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window(synth);
  synth.LoadOscillatorSample(0, user / "film.mp4");
  const int waveform = ParamIndex::Block(0, kSlotWaveform);
  synth.SendParameterValueFromUI(waveform, synth.GetParam(waveform)->Normalize(kWaveSample));
  for (auto _ : state) {
    synth.editor->Find<VideoSampleOverlay>()->ShowOscillatorMedia(0);
    window.Advance(200);
    window.Click(*window.FindText("EXPORT"));
    host.Note(60, 100);
    host.Render(4 * 48000);
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    window.Click(*window.FindText("STOP"));
    std::this_thread::sleep_for(std::chrono::milliseconds(50 + 100 * (state.iterations() % 10)));
    // Wall time, so that waiting for other threads while the window closes counts as well. Opening
    // it again stays outside the measurement.
    const auto start = std::chrono::steady_clock::now();
    window.Close();
    state.SetIterationTime(
        std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    window.Open();
  }
}
BENCHMARK(ClosingTheWindow)->UseManualTime()->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace
