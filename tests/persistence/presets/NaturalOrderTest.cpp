#include "persistence/presets/NaturalOrder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

namespace zarvine {
namespace {

TEST(NaturalOrder, IsThatOfPeople) {
  const std::vector<std::string> expected = {"",
                                             "10",
                                             "A",
                                             "a",
                                             "a 2",
                                             "a0",
                                             "a00",
                                             "a1",
                                             "a01",
                                             "a1b01",
                                             "a01b1",
                                             "a1b2",
                                             "a9",
                                             "a10",
                                             "a99999999999999999999",
                                             "a100000000000000000000",
                                             "ab",
                                             "bass 1",
                                             "Bass 2",
                                             "Bass 10",
                                             "\xC3\xA4"};
  std::vector<std::string> names = expected;
  std::shuffle(names.begin(), names.end(), std::mt19937(1));
  std::sort(names.begin(), names.end(),
            [](const auto& a, const auto& b) { return CompareNatural(a, b) < 0; });
  EXPECT_EQ(names, expected);
  for (const std::string& a : names) {
    for (const std::string& b : names) {
      EXPECT_EQ(CompareNatural(a, b) < 0, CompareNatural(b, a) > 0) << a << " " << b;
      EXPECT_EQ(CompareNatural(a, b) == 0, a == b);
    }
  }
}

}  // namespace
}  // namespace zarvine
