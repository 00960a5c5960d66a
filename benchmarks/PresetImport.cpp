// Thousands of presets of one name, as collections have them: each must not look at all that came
// before, or twice as many take four times as long.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "persistence/presets/PresetLibrary.h"
#include "persistence/presets/ZipArchive.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

using namespace zarvine;

namespace {

constexpr int kFirst = 10'000;  // their contents: numbers of one length

std::string MakeArchive(const ScratchFolder& folder, int presets) {
  ZipArchiveWriter zip(folder / "all.zip", kZipUtf8Names);
  // All entries share one name but none their contents: 10000, 10001 and so on, five digits
  // throughout.
  for (int i = 0; i < presets; ++i) zip.AddEntry("a.fxp", std::to_string(kFirst + i));
  zip.Finish();
  return folder / "all.zip";
}

std::string MakeFolder(const ScratchFolder& folder, int presets) {
  // A folder can't hold two files of one name, so each preset gets its own, such as 10000/a.fxp.
  for (int i = kFirst; i < kFirst + presets; ++i) {
    WriteFile(folder / (std::to_string(i) + "/a.fxp"), std::to_string(i));
  }
  return folder.Path();
}

// The presets are made once and imported again in each iteration, into a new user folder and a new
// instrument. Only the import is timed: the inner scope ends, and with it host and folder, before
// the clock goes on.
template <typename Make, typename Import>
void Run(benchmark::State& state, Make&& make, Import&& import) {
  const ScratchFolder folder;
  const std::string path = make(folder, int(state.range(0)));
  for (auto _ : state) {
    state.PauseTiming();
    {
      const UserFolder user;
      TestHost host;
      PresetLibrary& library = host.Make<Zarvine>().presetLibrary;
      state.ResumeTiming();
      import(library, path);
      state.PauseTiming();
    }
    state.ResumeTiming();
  }
  // Items per second should be about equal for 1000 and 4000 presets. If each import looked at all
  // before it, the larger run would show about a quarter.
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

void Archive(benchmark::State& state) {
  Run(state, MakeArchive,
      [](PresetLibrary& library, const std::string& path) { library.ImportZipArchive(path); });
}
BENCHMARK(Archive)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);

void Folder(benchmark::State& state) {
  Run(state, MakeFolder,
      [](PresetLibrary& library, const std::string& path) { library.ImportPresetFolder(path); });
}
BENCHMARK(Folder)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);

}  // namespace
