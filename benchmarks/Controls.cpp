// What an editor with 6,800 controls costs: attaching them, asking them, drawing them.

#include <benchmark/benchmark.h>

#include "support/FullEditor.h"
#include "support/TestEditor.h"

using namespace iplug::igraphics;

namespace {

struct Opened {
  explicit Opened(float scale = 1) : plugin(scale), editor(plugin) {}
  IGraphics& Graphics() { return editor.Graphics(); }
  FullEditor plugin;
  TestEditor editor;
};

void AttachAllControls(benchmark::State& state) {
  FullEditor plugin;
  for (auto _ : state) {
    auto graphics = std::make_unique<IGraphics>(&plugin, plugin.kWidth, plugin.kHeight);
    plugin.AttachAll(*graphics);
    state.PauseTiming();
    graphics.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(AttachAllControls)->Unit(benchmark::kMillisecond);  // under 60 ms

void FrameWithoutAChange(benchmark::State& state) {
  Opened open;
  for (auto _ : state) open.Graphics().Frame();
}
BENCHMARK(FrameWithoutAChange)->Unit(benchmark::kMicrosecond);

// Argument: draw scale in percent.
void WholeWindowMarkedButUnchanged(benchmark::State& state) {
  Opened open(float(state.range(0)) / 100);
  for (auto _ : state) {
    open.Graphics().SetAllControlsDirty();
    open.Graphics().Frame();
  }
}
BENCHMARK(WholeWindowMarkedButUnchanged)
    ->Arg(50)
    ->Arg(100)
    ->Arg(200)
    ->Unit(benchmark::kMicrosecond);

void WholeWindowPaintedAnew(benchmark::State& state) {
  Opened open(float(state.range(0)) / 100);
  for (auto _ : state) {
    open.Graphics().Invalidate();
    open.Graphics().Frame();
  }
}
BENCHMARK(WholeWindowPaintedAnew)->Arg(50)->Arg(100)->Arg(200)->Unit(benchmark::kMicrosecond);

void OneKnobTurned(benchmark::State& state) {
  Opened open;
  double value = 0;
  for (auto _ : state) {
    value = value > 0.9 ? 0 : value + 0.01;
    open.plugin.knob->SetValueFromDelegate(value);
    open.Graphics().Frame();
  }
}
BENCHMARK(OneKnobTurned)->Unit(benchmark::kMicrosecond);

void PointerMoved(benchmark::State& state) {
  Opened open;
  float x = 0;
  for (auto _ : state) {
    x = x > 1700 ? 0 : x + 7;
    open.Graphics().PointerMove(x, 600, {});
  }
}
BENCHMARK(PointerMoved)->Unit(benchmark::kMicrosecond);

void AllValuesRestored(benchmark::State& state) {
  Opened open;
  for (auto _ : state) open.plugin.SendCurrentParamValuesFromDelegate();
}
BENCHMARK(AllValuesRestored)->Unit(benchmark::kMicrosecond);

}  // namespace
