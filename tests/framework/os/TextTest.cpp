#include "framework/os/Text.h"

#include <gtest/gtest.h>

using namespace iplug;

TEST(Text, KnowsValidUtf8) {
  for (const char* valid : {"", "abc", "Ä…●", "\xF0\x9F\x8E\xB9", "\xEF\xBF\xBF"})
    EXPECT_TRUE(IsValidUtf8(valid)) << valid;
  // Lone and missing continuations, overlong forms, a surrogate, beyond the last character.
  for (const char* broken : {"\x80", "\xC3", "\xE2\x82", "\xC0\xAF", "\xE0\x80\x80", "\xED\xA0\x80",
                             "\xF4\x90\x80\x80", "\xFF",
                             "a\xFC"
                             "b"})
    EXPECT_FALSE(IsValidUtf8(broken)) << broken;
}

TEST(Text, GoesToWideAndBack) {
  const std::string text = "Größe ● \xF0\x9F\x8E\xB9";
  EXPECT_EQ(Utf8ToWide(text), u"Größe ● \U0001F3B9");
  EXPECT_EQ(WideToUtf8(Utf8ToWide(text)), text);
  EXPECT_EQ(Utf8ToWide("ab\xFF"), u"");
  const char16_t loneSurrogates[] = {u'a', 0xD83C, u'b', 0xDFB9, 0};
  EXPECT_EQ(WideToUtf8(loneSurrogates), "a\uFFFDb\uFFFD");
}

TEST(Text, ReadsBytesThatAreNotUtf8AsWindowsText) {
  EXPECT_EQ(DecodeBytes("schon gut: ü"), "schon gut: ü");
  EXPECT_EQ(DecodeBytes("Gr\xF6\xDF"
                        "e \x80 \x85"),
            "Größe € …");
}

TEST(Text, KnowsTheLettersOfEveryLanguage) {
  EXPECT_EQ(ToUpper("Größe žluťoučký 3 Ωmega βήτα"), "GRÖSSE ŽLUŤOUČKÝ 3 ΩMEGA ΒΉΤΑ");
  EXPECT_EQ(FirstBytes("Bässe", 2), "B");
  EXPECT_EQ(FirstBytes("Bässe", 3), "Bä");
  EXPECT_EQ(FirstBytes("B", 3), "B");
}

TEST(Text, DecodesAddresses) {
  EXPECT_EQ(DecodePercent("/a%20b%C3%a9%2500"), "/a bé%00");
  EXPECT_EQ(DecodePercent("100%, %zz%4%00%2"), "100%, %zz%4%00%2");
}

TEST(Text, ReadsLeadingNumbers) {
  const struct {
    const char* text;
    std::optional<double> asDouble;
    std::optional<int> asInt;
  } cases[] = {{"12.5 Hz", 12.5, 12}, {" \t-3", -3, -3}, {"+.25", .25, {}},
               {"1,5", 1, 1},         {"1e3x", 1000, 1}, {"", {}, {}},
               {"Hz", {}, {}},        {"nan", {}, {}},   {"inf", {}, {}},
               {"1e999", {}, 1},      {"+-3", {}, {}},   {"99999999999", 99999999999., {}}};
  for (const auto& c : cases) {
    EXPECT_EQ(ParseDouble(c.text), c.asDouble) << c.text;
    EXPECT_EQ(ParseInt(c.text), c.asInt) << c.text;
  }
}

TEST(Text, WritesNumbersWithSixDigits) {
  EXPECT_EQ(FormatG(0.5), "0.5");
  EXPECT_EQ(FormatG(1234567), "1.23457e+06");
  EXPECT_EQ(FormatG(-100), "-100");
  EXPECT_EQ(FormatG(1.0 / 3), "0.333333");
}
