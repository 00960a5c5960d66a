// An editor of 6,800 controls must stay far from 16 ms a frame. Limits are twice the budgets;
// benchmarks/Controls.cpp has the exact figures.

#include <gtest/gtest.h>
#include <time.h>

#include <algorithm>
#include <functional>

#include "support/FullEditor.h"
#include "support/TestEditor.h"

using namespace iplug::igraphics;

namespace {

// The least processor time of this thread in several rounds: other programs don't count.
double Milliseconds(const std::function<void()>& work) {
  const auto now = [] {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
  };
  double least = 1e9;
  for (int i = 0; i < 10; ++i) {
    const double start = now();
    work();
    least = std::min(least, now() - start);
  }
  return least;
}

}  // namespace

TEST(FullEditor, KeepsItsBudgets) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "sanitizers slow everything down";
#endif
  FullEditor plugin;
  EXPECT_LT(Milliseconds([&] {
              IGraphics graphics(&plugin, plugin.kWidth, plugin.kHeight);
              plugin.AttachAll(graphics);
            }),
            120);

  TestEditor editor(plugin);
  IGraphics& graphics = editor.Graphics();
  EXPECT_LT(Milliseconds([&] {
              graphics.SetAllControlsDirty();
              graphics.Frame();
            }),
            4);
  double value = 0;
  EXPECT_LT(Milliseconds([&] {
              plugin.knob->SetValueFromDelegate(value += 0.01);
              graphics.Frame();
            }),
            0.4);
  EXPECT_LT(Milliseconds([&] { plugin.SendCurrentParamValuesFromDelegate(); }), 0.3);
  EXPECT_LT(Milliseconds([&] {
              for (int i = 0; i < 100; ++i) graphics.PointerMove(float(i) * 17, 600, {});
            }),
            100 * 0.016);
}
