// What the spectrometer takes while it shows. "core" is the time for one second of sound: 10 ms are
// one percent of a core.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "framework/core/BackgroundWork.h"
#include "plugin/Zarvine.h"
#include "spectrometer/SpectrumPainter.h"
#include "spectrometer/SpectrumRingBuffer.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/overlays/SpectralDisplayOverlay.h"
#include "ui/shell/Editor.h"

using namespace zarvine;

namespace {

constexpr double kRate = 48000;

// Five sines of 0.15 each, so the sum stays within 0.75 and can't reach full scale.
float Chord(int frame) {
  float sum = 0;
  for (const float hz : {110.0f, 277.2f, 659.3f, 1108.7f, 4978.0f}) {
    sum += 0.15f * std::sin(6.2831853f * hz * float(frame) / float(kRate));
  }
  return sum;
}

// One second of sound.
void Analysis(benchmark::State& state, int fftSize, int fps) {
  const SpectrometerSettings settings{.fps = fps, .fftSize = fftSize};
  SpectrumPainter painter(settings, kRate);
  std::vector<float> samples(static_cast<size_t>(fftSize));
  for (size_t i = 0; i < samples.size(); ++i) samples[i] = Chord(int(i));
  SpectrumSlice slice;
  for (auto _ : state) {
    // One iteration does the paints of a whole second, each over the same fftSize samples.
    for (int i = 0; i < fps; ++i) painter.Paint(samples.data(), slice);
  }
  // A rate is iterations by seconds; inverted, it is the seconds that one iteration takes. As an
  // iteration stands for one second of sound, 0.01 means one percent of a core.
  state.counters["core"] = benchmark::Counter(
      double(state.iterations()), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK_CAPTURE(Analysis, usual, 4096, 60)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Analysis, finest, 8192, 120)->Unit(benchmark::kMillisecond);

// A sixtieth of a second with analysis, tick and frame. Argument: scale in percent.
void InTheWindow(benchmark::State& state) {
  const UserFolder user;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window(synth);
  window.Graphics().Resize(1740, 1154, float(state.range(0)) / 100);
  window.Advance(500);
  synth.editor->ToggleSpectrometer();
  // 48,000 samples a second, split among 60 frames of the window.
  constexpr int kFrames = 800;
  std::vector<double> sound(kFrames);
  double* channels[] = {sound.data(), sound.data()};
  int played = 0;
  for (auto _ : state) {
    for (double& sample : sound) sample = Chord(played++);
    synth.spectrum.Write(channels, 2, kFrames);
    synth.Tick();
    // Waits for the work in the background, so that its cost falls into this iteration and not a
    // later one. MeasureProcessCPUTime() counts the time of other threads too, while sleeping here
    // adds hardly any.
    while (iplug::BackgroundWork::IsUnderWay()) {
      std::this_thread::sleep_for(std::chrono::microseconds(20));
    }
    window.Graphics().Frame();
  }
  // An iteration is only a sixtieth of a second, so sixty of them count as one: 100 us of work in
  // each makes 6 ms.
  state.counters["core"] = benchmark::Counter(
      double(state.iterations()) / 60, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(InTheWindow)->Arg(50)->Arg(100)->Unit(benchmark::kMicrosecond)->MeasureProcessCPUTime();

}  // namespace
