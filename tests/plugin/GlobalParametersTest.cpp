#include "plugin/GlobalParameters.h"

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <vector>

#include "engine/ParamIndex.h"
#include "plugin/OscillatorParameters.h"
#include "plugin/PluginInfo.h"
#include "support/ParameterRow.h"

namespace zarvine {
namespace {

using iplug::IParam;

std::vector<IParam> Define() {
  std::vector<IParam> params(kParameters);
  DefineGlobalParameters(params);
  return params;
}

TEST(GlobalParameters, FollowTheTable) {
  const std::vector<IParam> params = Define();
  const ParameterRow rows[] = {
      {2200, "Master Vol", "", 1, 0, 2, "1.00"},
      {2201, "M.Cutoff", "", 0, -1, 1, "0.00"},
      {2203, "Macro 1", "", 0, -1, 1, "0.00"},
      {2210, "Macro 8", "", 0, -1, 1, "0.00"},
      {2211, "PB Range", "", 2, 0, 24, "2"},
      {2212, "MW Ratio", "", 1, 0.001, 1, "1.000"},
      {2213, "Polyphony", "", 8, 1, 128, "8"},
      {2214, "EQ Slope", "", 0, 0, 1, "12dB"},
      {2217, "EQ High", "dB", 0, -24, 24, "0.0"},
      {2220, "Dist Bias", "%", 0, -100, 100, "0"},
      {2221, "Dist Type", "", 0, 0, 3, "Soft"},
      {2225, "Bit Depth", "bits", 16, 1, 16, "16.0"},
      {2231, "Comp Ratio", ":1", 1, 1, 20, "1.0"},
      {2237, "Phaser Feedback", "%", 0, 0, 100, "0.0"},
      {2239, "Flanger Rate", "Hz", 0.2, 0.01, 5, "0.20"},
      {2246, "Chorus Voices", "", 2, 1, 8, "2"},
      {2248, "FX Filter Cutoff", "Hz", 1000, 20, 20000, "1000"},
      {2251, "Filter Style", "", 0, 0, 3, "LDDR"},
      {2253, "Delay Time 1", "", 500, 1, 2000, "500.0 ms"},
      {2257, "Delay Sync", "", 0, 0, 1, "off"},
      {2263, "Reverb Type", "", 0, 0, 4, "Hall"},
      {2264, "Reverb PreDly", "ms", 0.1, 0.1, 200, "0.1"},
      {2269, "Reverb Tab", "Mode", 0, 0, 1, "Basic"},
      {2270, "FX1_OSC1", "%", 0, 0, 1, "0"},
      {2349, "FX10_OSC8", "%", 0, 0, 1, "0"},
      {2350, "", "", 0, 0, 1, "0"},
      {2351, "Tune", "Hz", 440, 240, 640, "440.0"},
      {2392, "Master Swing", "%", 0, 0, 100, "0.0"},
      {2401, "Volume 1 OSC 1", "", 1, 0, 1, "1.000"},
      {2464, "Volume 8 OSC 8", "", 1, 0, 1, "1.000"},
      {2472, "Volume 8 Sum", "", 1, 0, 1, "on"},
      {2473, "EQ Slope 2", "", 0, 0, 1, "12dB"},
      {2484, "FX Bit Depth 2", "bits", 16, 1, 16, "16.0"},
      {2512, "Delay Time 1 2", "", 500, 1, 2000, "500.0 ms"},
      {2864, "Reverb Tab 8", "Mode", 0, 0, 1, "Basic"},
      {2865, "FX19_OSC1", "%", 0, 0, 1, "0"},
      {3424, "FX88_OSC8", "%", 0, 0, 1, "0"},
      {3494, "FX88 Sum", "", 1, 0, 1, "on"},
  };
  ExpectRows(params, rows);

  EXPECT_EQ(params[2248].Plain(0.5), 20 + 0.25 * (20000 - 20));
  EXPECT_EQ(params[2248].Group(), "Filter");
  for (int i = 2200; i < kParameters; ++i) {
    const bool routing =
        (i >= 2270 && i < 2350) || (i >= 2401 && i < 2473) || (i >= 2865 && i < 3495);
    EXPECT_EQ(params[size_t(i)].CanAutomate(), !routing) << i;
  }
}

// Together with the oscillators' own.
TEST(GlobalParameters, CompleteTheList) {
  std::vector<IParam> params(kParameters);
  DefineOscillatorParameters(params);
  DefineGlobalParameters(params);
  std::set<std::string> names;
  for (int i = 0; i < kParameters; ++i) {
    const bool unused =
        (i < 1752 && i % 219 == 214) || (i >= 1752 && i < kFirstGlobalParam) || i == 2350;
    const std::string name = params[size_t(i)].Name();
    EXPECT_EQ(name.empty(), unused) << i;
    EXPECT_TRUE(names.insert(name).second || unused) << name;
  }
}

TEST(GlobalParameters, SendsCountInPercent) {
  const std::vector<IParam> params = Define();
  const IParam& send = params[2270];
  EXPECT_EQ(send.DisplayWithLabel(1), "100 %");
  EXPECT_EQ(send.DisplayWithLabel(0.5), "50 %");
  const std::pair<const char*, double> typed[] = {{"0", 0}, {"50 %", 0.5}, {"100", 1}};
  for (const auto& [text, value] : typed) EXPECT_NEAR(*send.FromText(text), value, 0.002) << text;
  EXPECT_EQ(send.FromText("0 %"), 0);
  EXPECT_EQ(send.FromText("100 %"), 1);
}

TEST(GlobalParameters, DelayTimesFollowTheSyncOfTheirChain) {
  std::vector<IParam> params = Define();
  params[2257].Set(1);
  EXPECT_EQ(params[2253].Display(), "1/1 D");
  EXPECT_EQ(params[2254].Display(1), "32/1");
  EXPECT_EQ(params[2512].Display(), "500.0 ms");

  params[2516 + 56 * 6].Set(1);  // chain 8
  EXPECT_EQ(params[2513 + 56 * 6].Display(2000), "1/1024");
  EXPECT_EQ(params[2513 + 56 * 5].Display(2000), "2000.0 ms");
}

TEST(ParamIndex, FindsRoutingAndPedals) {
  using namespace ParamIndex;
  EXPECT_EQ(RoutingMatrixParam(0, 0), 2270);
  EXPECT_EQ(RoutingMatrixParam(9, 7), 2349);
  EXPECT_EQ(RoutingMatrixParam(10, 0), 2401);
  EXPECT_EQ(RoutingMatrixParam(17, 7), 2464);
  EXPECT_EQ(RoutingMatrixParam(18, 0), 2865);
  EXPECT_EQ(RoutingMatrixParam(87, 7), 3424);

  EXPECT_EQ(RoutingSumParam(9), -1);
  EXPECT_EQ(RoutingSumParam(10), 2465);
  EXPECT_EQ(RoutingSumParam(18), 3425);
  EXPECT_EQ(RoutingSumParam(87), 3494);

  EXPECT_EQ(FxParamForRow(8, 2253), 2253);
  EXPECT_EQ(FxParamForRow(26, 2253), 2512);
  EXPECT_EQ(FxParamForRow(86, 2269), 2864);

  for (int param : {2213, 2270, 2472, 2865}) EXPECT_EQ(FxNodeOfParam(param), -1) << param;
  // Every pedal parameter leads to its node and back.
  int found = 0;
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    const int type = GetFxNodePedalType(node);
    if (type == kPedalVolume) continue;
    for (int p = kPedalTypeParams[type]; p < kPedalTypeParams[type + 1]; ++p, ++found) {
      const int param = FxParamForRow(node, p);
      EXPECT_EQ(FxNodeOfParam(param), node) << param;
      EXPECT_EQ(PedalParam(param), p - kPedalTypeParams[type]) << param;
    }
  }
  EXPECT_EQ(found, kFxChains * kPedalParams);
}

}  // namespace
}  // namespace zarvine
