/*
 * Runs the benchmarks that the command line picks, all within one UserFolder.
 */
#include <benchmark/benchmark.h>

#include "support/UserFolder.h"

int main(int argc, char** argv) {
  const UserFolder user;
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
