// What the plug-in modules cost a host.
#include <benchmark/benchmark.h>

#include <fstream>

#include "support/ModuleHost.h"
#include "support/UserFolder.h"

namespace {

double MegabytesInUse() {
  double pages = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> pages >> resident;
  return resident * 4096 / 1e6;
}

// Arguments: the format, and 1 for the effects edition. The first instance comes with the module,
// the others only with themselves.
void Instances(benchmark::State& state) {
  static const UserFolder user;
  std::vector<std::unique_ptr<ModuleHost>> hosts;
  const double before = MegabytesInUse();
  for (auto _ : state) {
    hosts.push_back(ModuleHost::Make(ModuleHost::Format(state.range(0)), 48000,
                                     state.range(1) ? "ZarvineFX" : "Zarvine"));
    hosts.back()->Render(256);
  }
  state.counters["MB each"] = (MegabytesInUse() - before) / double(hosts.size());
}
void EachModule(benchmark::internal::Benchmark* benchmark) {
  benchmark->ArgsProduct({{0, 1}, {0, 1}})->Unit(benchmark::kMillisecond);
}
BENCHMARK(Instances)->Name("First")->Apply(EachModule)->Iterations(1);
BENCHMARK(Instances)->Name("Further")->Apply(EachModule)->Iterations(10);

}  // namespace
