#include "dsp/DspTables.h"

#include <atomic>
#include <cmath>

#include "dsp/AWTables.h"

namespace zarvine {

namespace {

// One cycle of value(phase), with its end.
template <size_t kEntries, typename Function>
std::array<float, kEntries> MakeTable(Function value) {
  std::array<float, kEntries> table;
  for (size_t i = 0; i < kEntries; ++i) table[i] = float(value(double(i) / double(kEntries - 1)));
  return table;
}

std::array<std::array<float, kLfoTableSize + 1>, kLfoShapes> MakeLfoTables() {
  std::array<std::array<float, kLfoTableSize + 1>, kLfoShapes> tables;
  for (int shape = 0; shape < kLfoShapes; ++shape) {
    tables[size_t(shape)] = MakeTable<kLfoTableSize + 1>(
        [shape](double phase) { return LfoShapeValue(shape, 0, phase); });
  }
  return tables;
}

constexpr size_t kPage = 4096;

}  // namespace

const std::array<float, kSineTableSize + 1> SineTable =
    MakeTable<kSineTableSize + 1>([](double p) { return p < 1 ? std::sin(2 * M_PI * p) : 0.0; });
const std::array<std::array<float, kLfoTableSize + 1>, kLfoShapes> LfoShapeTables = MakeLfoTables();
const std::array<float, kLfoTableSize + 1> RaisedCosineTable =
    MakeTable<kLfoTableSize + 1>([](double p) { return (1 - std::cos(3.14159265359 * p)) / 2; });

// They lie in the same few lines of the cache: a few at a time, or each idle instance would wait
// for hundreds of them in every block.
std::byte PrefaultDspTables() {
  constexpr size_t kTurns = 512;
  static std::atomic<size_t> calls{0};
  const size_t turn = calls.fetch_add(1, std::memory_order_relaxed) % kTurns;
  const auto touch = [turn](const float* table, size_t count) {
    const auto* bytes = reinterpret_cast<const volatile std::byte*>(table);
    const size_t size = count * sizeof(float);
    for (size_t i = turn * kPage; i < size; i += kTurns * kPage) (void)bytes[i];
    return std::byte(bytes[size - 1]);
  };
  const std::byte last = touch(SineTable.data(), kSineTableSize);
  const AWTables* tables = AWTables::IfBuilt();
  return tables ? touch(tables->SawTable(0), size_t(kSawTables) * kSawTableSize) : last;
}

}  // namespace zarvine
