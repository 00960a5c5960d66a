#include "engine/ParamFormat.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

TEST(ParamFormat, NumbersBecomeMusiciansTexts) {
  EXPECT_EQ(FormatEqSlope(0), "12dB");
  EXPECT_EQ(FormatEqSlope(0.5), "50%");
  EXPECT_EQ(FormatEqSlope(1), "24dB");
  EXPECT_EQ(FormatCents(-0.5), "-50.0");
  EXPECT_EQ(FormatCents(-0.0001), "0.0");

  EXPECT_EQ(FormatBlendMorph(0), "Off");
  EXPECT_EQ(FormatBlendMorph(0.995), "Multiply");
  EXPECT_EQ(FormatBlendMorph(2.005), "Darken");
  EXPECT_EQ(FormatBlendMorph(2.5), "Darkn 50% Add");
  EXPECT_EQ(FormatBlendMorph(23), "Spectral");
}

TEST(ParamFormat, RatesAreNoteValuesWhileSynced) {
  iplug::IParam rate, sync;
  rate.DefineDouble("Rate", 2.1, 0.1, 100, 0.01, "", 0, "", iplug::ShapeExp);
  sync.DefineBool("Sync", true);
  EXPECT_EQ(FormatArpRate(rate, sync, 2.1), "1/4");
  EXPECT_EQ(FormatLfoRate(rate, sync, 0.1), "32/1");
  EXPECT_EQ(FormatLfoRate(rate, sync, 100), "1/1024");

  sync.Set(0);
  EXPECT_EQ(FormatLfoRate(rate, sync, 2), "2.00 Hz");
  EXPECT_EQ(FormatArpRate(rate, sync, 2.1), "2.10 Hz");
  EXPECT_EQ(FormatArpRate(rate, sync, 1500), "1.5 kHz");
  EXPECT_EQ(FormatDelayTime(rate, sync, 500), "500.0 ms");
}

}  // namespace
}  // namespace zarvine
