#include "dsp/AWTables.h"

#include <sys/mman.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <new>
#include <numbers>

#include "framework/os/Files.h"

namespace zarvine {

namespace {

struct FileHeader {
  uint32_t magic = 0x0C700005;
  uint32_t version = 1;
  uint32_t tables = kSawTables;
  uint32_t samples = kSawTableSize;
  bool operator==(const FileHeader&) const = default;
};
static_assert(sizeof(FileHeader) == 16 && std::endian::native == std::endian::little);

constexpr size_t kSawValues = size_t(kSawTables) * kSawTableSize;
constexpr size_t kSawBytes = kSawValues * sizeof(float);
constexpr int kHalf = kSawTableSize / 2;

std::atomic<const AWTables*> processTables{nullptr};

// Random reads over many small pages miss the processor's address cache, and the first touch of
// each costs more than computing what goes there.
float* AllocateInBigPages(size_t values) {
  constexpr size_t kBigPage = size_t(2) << 20;
  const size_t bytes = (values * sizeof(float) + kBigPage - 1) / kBigPage * kBigPage;
  void* memory = std::aligned_alloc(kBigPage, bytes);
  if (!memory) throw std::bad_alloc();
  madvise(memory, bytes, MADV_HUGEPAGE);  // only a wish
  return static_cast<float*>(memory);
}

// Amplitude of harmonic k of the rising saw, as a sine.
double SawHarmonic(int k) { return -2 / (k * std::numbers::pi); }

// The saw harmonics that table `index` keeps, by their place among the kHalf sines that a table can
// hold: the ones above fold back.
std::array<double, kHalf> KeptHarmonics(int index) {
  const double frequency = std::exp2(index / 10.0 - 14);  // of the oscillators it serves
  const int count = int(0.5 / std::min(0.49, frequency));
  std::array<double, kHalf> kept{};
  for (int k = 1; k <= count; ++k) {
    // The top tenth fades out, so that nothing jumps when the pitch moves from table to table.
    const double weight = k > 0.9 * count ? (count - k) / (0.1 * count) : 1;
    const int place = k % kSawTableSize;
    if (place < kHalf) kept[place] += SawHarmonic(k) * weight;
    if (place > kHalf) kept[kSawTableSize - place] -= SawHarmonic(k) * weight;
  }
  return kept;
}

// table[n] = sum of amplitudes[k] * sin(k a), a = 2 pi n / kSawTableSize, by Clenshaw's recurrence
// in steps of 2a for the odd and the even k apart: their sum is the value at n and their difference
// the one at kHalf - n. The second half of the cycle is the first one backwards and negative.
void SumSines(const std::array<double, kHalf>& amplitudes, float* table) {
  constexpr int kStep = 4, kQuarter = kHalf / 2;
  int top = kHalf - 2;  // even
  while (top > 0 && amplitudes[top] == 0 && amplitudes[size_t(top) + 1] == 0) top -= 2;
  for (int n = 0; n <= kQuarter; n += kStep) {
    double angle[kStep], twoCos[kStep];
    double odd1[kStep] = {}, odd2[kStep] = {}, even1[kStep] = {}, even2[kStep] = {};
    for (int i = 0; i < kStep; ++i) {
      angle[i] = 2 * std::numbers::pi * (n + i) / kSawTableSize;
      twoCos[i] = 2 * std::cos(2 * angle[i]);
    }
    for (int k = top; k >= 0; k -= 2) {
      const double oddAmplitude = amplitudes[size_t(k) + 1], evenAmplitude = amplitudes[k];
      for (int i = 0; i < kStep; ++i) {
        const double odd = oddAmplitude - odd2[i] + twoCos[i] * odd1[i];
        const double even = evenAmplitude - even2[i] + twoCos[i] * even1[i];
        odd2[i] = odd1[i];
        odd1[i] = odd;
        even2[i] = even1[i];
        even1[i] = even;
      }
    }
    for (int i = 0; i < kStep && n + i <= kQuarter; ++i) {
      const double odd = (odd1[i] + odd2[i]) * std::sin(angle[i]);
      const double even = even2[i] * std::sin(2 * angle[i]);
      table[n + i] = float(odd + even);
      table[kHalf - n - i] = float(odd - even);
    }
  }
  for (int n = 1; n < kHalf; ++n) table[kSawTableSize - n] = -table[n];
}

}  // namespace

AWTables::Files AWTables::FilesIn(const std::string& factoryContent, const std::string& userData) {
  const std::string name = "/Zarvine_AWTables.bin";
  return {{factoryContent + name, userData + name}, {}, userData + name};
}

const AWTables& AWTables::Instance(const Files& files) {
  static const AWTables* const tables = [&files] {
    const auto* built = new AWTables(files);  // lives as long as the process
    processTables.store(built, std::memory_order_release);
    return built;
  }();
  return *tables;
}

const AWTables* AWTables::IfBuilt() { return processTables.load(std::memory_order_acquire); }

AWTables::AWTables(const Files& files) : mSaws(AllocateInBigPages(kSawValues + 1), &std::free) {
  mSaws[kSawValues] = 0;
  const bool cached = std::any_of(files.caches.begin(), files.caches.end(),
                                  [&](const std::string& path) { return LoadSaws(path); });
  if (!cached && !LoadSaws(files.carried)) {
    for (int table = 0; table < kSawTables; ++table) {
      SumSines(KeptHarmonics(table), &mSaws[size_t(table) * kSawTableSize]);
    }
  }
  IntegrateSaws();
  if (!cached && !files.written.empty()) SaveSaws(files.written);
}

void AWTables::IntegrateSaws() {
  // The integral over a cycle that begins with 0, without its mean.
  const auto integrate = [](const auto& values) {
    std::array<double, kSawTableSize> integral;
    double sum = 0, mean = 0;
    for (int i = 0; i < kSawTableSize; ++i) {
      integral[size_t(i)] = sum;
      mean += sum / kSawTableSize;
      sum += (values[size_t(i)] + values[size_t(i + 1) % kSawTableSize]) / 2 / kSawTableSize;
    }
    for (double& value : integral) value -= mean;
    return integral;
  };
  constexpr int kStep = kSawTableSize / kCornerTableSize;
  mSlopes.resize(size_t(kSawTables) * kCornerTableStride);
  mCurves.resize(mSlopes.size());
  for (int table = 0; table < kSawTables; ++table) {
    const auto slopes = integrate(SawTable(table));
    const auto curves = integrate(slopes);
    const size_t start = size_t(table) * kCornerTableStride;
    for (int i = 0; i <= kCornerTableSize; ++i) {
      const size_t from = size_t(i * kStep % kSawTableSize);
      mSlopes[start + size_t(i)] = float(slopes[from] / -2);  // the saw falls by 2
      mCurves[start + size_t(i)] = float(curves[from] / -2);
    }
  }
}

bool AWTables::LoadSaws(std::span<const std::byte> file) {
  FileHeader header;
  if (file.size() != sizeof(header) + kSawBytes) return false;
  std::memcpy(&header, file.data(), sizeof(header));
  if (header != FileHeader()) return false;
  std::memcpy(mSaws.get(), file.data() + sizeof(header), kSawBytes);
  // Damaged values would reach the ears, and ReadSaw relies on the zeros.
  for (int table = 0; table < kSawTables; ++table) {
    const float* values = SawTable(table);
    if (values[0] != 0 ||
        !std::all_of(values, values + kSawTableSize, [](float v) { return std::abs(v) <= 2; })) {
      return false;
    }
  }
  return true;
}

bool AWTables::LoadSaws(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::vector<std::byte> bytes(sizeof(FileHeader) + kSawBytes);
  return file && file.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size())) &&
         LoadSaws(bytes);
}

// A failure only means that the next start computes the tables again.
void AWTables::SaveSaws(const std::string& path) const {
  std::error_code ignored;
  std::filesystem::create_directories(std::filesystem::path(path).parent_path(), ignored);
  const FileHeader header;
  iplug::SafeFile file(path);
  file.Write(&header, sizeof(header));
  file.Write(mSaws.get(), kSawBytes);
  file.Commit();
}

}  // namespace zarvine
