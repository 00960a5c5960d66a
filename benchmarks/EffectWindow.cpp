// What the window of the effects edition costs.
#include <benchmark/benchmark.h>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"
#include "support/OpenedEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

using namespace fxedition;

namespace {

struct Opened {
  explicit Opened(bool board = true) {
    window.Graphics().Resize(1740, 1156, 1);
    effects.editor->ShowBoard(board);
    window.Advance(500);
  }
  UserFolder user;
  TestHost host;
  ZarvineFX& effects = host.Make<ZarvineFX>();
  OpenedEditor window{effects};
};

// With the first frame, which draws and measures everything for the first time.
void Opening(benchmark::State& state) {
  Opened open;
  for (auto _ : state) {
    state.PauseTiming();
    open.window.Close();
    state.ResumeTiming();
    open.window.Open();
    open.window.Graphics().Frame();
  }
}
BENCHMARK(Opening)->Unit(benchmark::kMillisecond);  // 50 ms

// Argument: whether the pedals lie over the blocks, as they do.
void WholeWindowPaintedAnew(benchmark::State& state) {
  Opened open(state.range(0));
  for (auto _ : state) {
    open.window.Graphics().Invalidate();
    open.window.Graphics().Frame();
  }
}
BENCHMARK(WholeWindowPaintedAnew)->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond);  // 4 ms

void TickInWhichNothingMoves(benchmark::State& state) {
  Opened open(state.range(0));
  for (auto _ : state) open.effects.editor->Idle();
}
BENCHMARK(TickInWhichNothingMoves)->Arg(1)->Arg(0)->Unit(benchmark::kMicrosecond);  // 20 us

// The blocks glide from one end of their strip to the other and back.
void FrameWhileGliding(benchmark::State& state) {
  constexpr int kGlide = 60;  // frames
  Opened open(false);
  float notches = 200;
  for (int frame = 0; auto _ : state) {
    if (frame++ % kGlide == 0) {
      notches = -notches;
      open.effects.editor->ScrollContent(0, 0, {.S = true}, notches);
    }
    open.effects.editor->Idle();
    open.window.Graphics().Frame();
  }
}
BENCHMARK(FrameWhileGliding)->Unit(benchmark::kMillisecond);

}  // namespace
