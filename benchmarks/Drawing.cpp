// A window as busy as the editor's. The argument is the draw scale in percent.
#include <benchmark/benchmark.h>

#include "framework/graphics/CanvasRaster.h"
#include "framework/graphics/FramePainter.h"
#include "support/DrawingScene.h"
#include "support/ImageCompare.h"

using namespace iplug::igraphics;

namespace {

struct Window {
  Window(float scale, int threads)
      : canvas(threads),
        painter(canvas.Raster()),
        image(int(DrawingScene::kWidth * scale), int(DrawingScene::kHeight * scale)) {
    canvas.SetSurface(image.width, image.height, scale, 1);
    scene.RecordAll(canvas);
    Paint();
  }
  void Paint() { painter.Paint(scene.Lists(), image.View()); }

  Canvas canvas;
  DrawingScene scene;
  FramePainter painter;
  TestImage image;
};

float ScaleOf(const benchmark::State& state) { return float(state.range(0)) / 100; }

// Everything recorded and painted, with shapes that were drawn before.
void WholeWindow(benchmark::State& state, int threads) {
  Window window(ScaleOf(state), threads);
  for (auto _ : state) {
    window.scene.RecordAll(window.canvas);
    window.painter.Invalidate();
    window.Paint();
  }
  state.counters["commands"] = window.scene.Commands();
}
BENCHMARK_CAPTURE(WholeWindow, oneThread, 1)
    ->Arg(50)
    ->Arg(100)
    ->Arg(200)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WholeWindow, fourThreads, 4)
    ->Arg(50)
    ->Arg(100)
    ->Arg(200)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// All modulation arcs and waveforms have new shapes in every frame.
void MovingCurves(benchmark::State& state, int threads) {
  Window window(ScaleOf(state), threads);
  for (auto _ : state) {
    state.PauseTiming();
    window.scene.ChangeCurves();
    state.ResumeTiming();
    window.scene.RecordAll(window.canvas);
    window.painter.Invalidate();
    window.Paint();
  }
}
BENCHMARK_CAPTURE(MovingCurves, oneThread, 1)->Arg(100)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MovingCurves, fourThreads, 4)
    ->Arg(100)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// The first frame: no mask and no text was ever made.
void FirstFrame(benchmark::State& state) {
  Window window(ScaleOf(state), 1);
  for (auto _ : state) {
    window.canvas.Raster().ForgetMasks();
    window.painter.Invalidate();
    window.Paint();
  }
}
BENCHMARK(FirstFrame)->Arg(100)->Unit(benchmark::kMillisecond);

// One knob takes a new value: recorded, compared with the last frame, painted.
void OneKnob(benchmark::State& state) {
  Window window(ScaleOf(state), 1);
  int turn = 0;
  for (auto _ : state) {
    ++turn;
    window.scene.TurnKnob(window.canvas, turn * 7 % DrawingScene::kKnobs,
                          float(turn * 37 % 1000) / 1000);
    window.Paint();
  }
  state.counters["tiles"] = window.painter.PaintedTiles();
}
BENCHMARK(OneKnob)->Arg(50)->Arg(100)->Arg(200)->Unit(benchmark::kMicrosecond);

// A picture as large as the spectrum's that moves on in every frame.
void LivePicture(benchmark::State& state, int threads) {
  Window window(1, threads);
  std::vector<uint8_t> rgba(1024 * 512 * 4, 200);
  const int id = CreateImage(1024, 512, rgba.data(), true);
  CommandList list;
  const CommandList* lists[] = {&list};
  float shift = 0;
  for (auto _ : state) {
    shift += 0.83f;
    window.canvas.BeginList(list);
    window.canvas.FillWithImage({10, 10, 855, 810}, id, 10 - shift, 10, 845, 800);
    window.canvas.EndList();
    window.painter.Paint(lists, window.image.View());
  }
  DeleteImage(id);
}
BENCHMARK_CAPTURE(LivePicture, oneThread, 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LivePicture, fourThreads, 4)->Unit(benchmark::kMillisecond)->UseRealTime();

// Everything recorded again without a change: compared, and nothing painted.
void NothingChanged(benchmark::State& state) {
  Window window(ScaleOf(state), 1);
  for (auto _ : state) {
    window.scene.RecordAll(window.canvas);
    window.Paint();
  }
  state.counters["tiles"] = window.painter.PaintedTiles();
}
BENCHMARK(NothingChanged)->Arg(100)->Unit(benchmark::kMicrosecond);

}  // namespace
