// Damages saved states at random. ZARVINE_FUZZ=100000 asks for that many changes in place of a few,
// ZARVINE_FUZZ_SEED for others.
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <random>

#include "persistence/StateChunk.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"
#include "support/UsedInstrument.h"

namespace zarvine {
namespace {

using iplug::ByteChunk;

int Setting(const char* name, int otherwise) {
  const char* text = std::getenv(name);
  return text ? std::atoi(text) : otherwise;
}

class StateFuzz : public testing::Test {
 protected:
  const ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  std::mt19937 random{unsigned(Setting("ZARVINE_FUZZ_SEED", 1))};

  ByteChunk MakeState() {
    UseEverything(synth, folder.Path());
    ByteChunk chunk;
    synth.SerializeState(chunk);
    return chunk;
  }
  int Below(int end) { return int(random() % unsigned(end)); }

  // One to four changes, mostly where they hurt: counts, lengths and marks.
  void Damage(ByteChunk& chunk, const StateSections& sections) {
    const int32_t values[] = {0, 1, -1, 88, 89, 129, 2049, 1 << 16, 1 << 28, INT32_MAX, INT32_MIN};
    for (int i = Below(4); i >= 0; --i) {
      int position = Below(chunk.Size() - 8);
      const SectionSpan section = sections[size_t(Below(kStateSections))];
      if (Below(2) && section.Exists()) position = std::min(section.begin + Below(64), position);
      uint8_t* at = chunk.Data() + position;
      switch (Below(4)) {
        case 0:
          *at ^= uint8_t(1 << Below(8));
          break;
        case 1:
          std::memcpy(at, &values[Below(int(std::size(values)))], 4);
          break;
        case 2:
          for (int k = 0; k < 8; ++k) at[k] = uint8_t(random());
          break;
        case 3:  // bytes are missing or too many
          if (Below(2)) {
            chunk.Resize(chunk.Size() - Below(100));
          } else {
            std::memmove(at, at + Below(8), size_t(chunk.Data() + chunk.Size() - at) - 8);
          }
          break;
      }
    }
  }
  void ExpectSoundOfNumbers() {
    host.Note(40 + Below(40), 100, 0, 1000);
    const Sound sound = host.Render(1024);
    for (const auto& channel : sound.channels) {
      for (double x : channel) ASSERT_TRUE(std::isfinite(x)) << x;
    }
  }
};

TEST_F(StateFuzz, NoChangeHarmsTheInstrument) {
  const ByteChunk chunk = MakeState();
  const StateSections sections = DecodeState(chunk)->sections;
  const int changes = Setting("ZARVINE_FUZZ", 300);
  int loaded = 0;
  for (int i = 0; i < changes && !HasFatalFailure(); ++i) {
    SCOPED_TRACE(i);
    ByteChunk damaged = chunk;
    Damage(damaged, sections);
    const auto decoded = DecodeState(damaged);
    if (!decoded->IsLoadable() || i % 20) continue;
    ++loaded;
    ASSERT_EQ(synth.UnserializeState(damaged, 0), decoded->end);
    ExpectSoundOfNumbers();
  }
  EXPECT_GT(loaded, changes / 100);
}

TEST_F(StateFuzz, NoEndHarmsTheInstrument) {
  const ByteChunk chunk = MakeState();
  const int step = Setting("ZARVINE_FUZZ", 0) ? 1 : 3001;
  for (int size = 0; size < chunk.Size(); size += step) {
    ByteChunk cut;
    cut.Append(chunk.Data(), size_t(size));
    const auto decoded = DecodeState(cut);
    ASSERT_LE(decoded->end, size);
    ASSERT_EQ(decoded->end >= 0, decoded->IsLoadable());
  }
}

}  // namespace
}  // namespace zarvine
