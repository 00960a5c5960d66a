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

// Argument: the format. The first instance comes with the module, the others only with themselves.
void Instances(benchmark::State& state) {
  static const UserFolder user;
  std::vector<std::unique_ptr<ModuleHost>> hosts;
  const double before = MegabytesInUse();
  for (auto _ : state) {
    hosts.push_back(ModuleHost::Make(ModuleHost::Format(state.range(0))));
    hosts.back()->Render(256);
  }
  state.counters["MB each"] = (MegabytesInUse() - before) / double(hosts.size());
}
BENCHMARK(Instances)->Name("First")->Arg(0)->Arg(1)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(Instances)->Name("Further")->Arg(0)->Arg(1)->Iterations(10)->Unit(
    benchmark::kMillisecond);

}  // namespace
