// How long the window stands still while a picture becomes sound: the longest of all frames' pieces
// of work, from the first look at the picture to the finished sound.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "SteadyTime.h"
#include "imagesample/ImageSampleWork.h"
#include "plugin/Zarvine.h"
#include "support/PngWriter.h"
#include "support/UserFolder.h"

using namespace zarvine;

namespace {

// Arguments: columns and rows of the grid.
void LongestFrame(benchmark::State& state) {
  const UserFolder user;
  Zarvine synth{{}};
  std::vector<uint8_t> pixels;
  for (int i = 0; i < 1920 * 1080; ++i) {
    const int x = i % 1920, y = i / 1920;
    const uint8_t level = uint8_t((x * x / 900 + y * 3) % 256);
    pixels.insert(pixels.end(), {level, uint8_t(x), uint8_t(y), 255});
  }
  WriteFile(user / "picture.png", "");
  WriteRgbaPng(user / "picture.png", 1920, 1080, pixels);
  ImageSampleSettings settings;
  settings.columns = int(state.range(0));
  settings.rows = int(state.range(1));
  ImageSampleWork work;
  double longest = 0;  // ms
  const auto finish = [&] {
    for (bool goesOn = true; goesOn && !work.IsPlaying();) {
      const double start = SteadyTime::ThreadSeconds();
      goesOn = work.ProcessStep();
      longest = std::max(longest, 1e3 * (SteadyTime::ThreadSeconds() - start));
    }
  };
  for (auto _ : state) {
    work.Open(synth, 0, user / "picture.png", &settings);
    finish();
    work.TogglePlay();
    finish();
  }
  state.counters["longest_ms"] = longest;
}
BENCHMARK(LongestFrame)->Args({192, 96})->Args({2048, 1024})->Unit(benchmark::kMillisecond);

}  // namespace
