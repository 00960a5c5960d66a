#include "fxedition/plugin/FxParameters.h"

#include <gtest/gtest.h>

#include "fxedition/engine/FxParamLayout.h"
#include "support/ParameterRow.h"

namespace fxedition {
namespace {

using iplug::IParam;

TEST(FxParameters, FollowTheTable) {
  std::vector<IParam> params(kParameters);
  DefineFxParameters(params);
  const ParameterRow rows[] = {
      {0, "Volume 1", "%", 50, 0, 200, "50.0"},
      {1, "Waveform 1", "", 0, 0, 8, "Sine"},
      {10, "Attack 1", "ms", 10, 0, 9999.9, "10.0"},
      {18, "Osc On 1", "", 1, 0, 1, "on"},
      {201 + 18, "Osc On 2", "", 0, 0, 1, "off"},
      {22, "FM 1", "", 0, 0, 1, "off"},
      {30, "Blend 1", "", 0, 0, 22, "Off"},
      {55, "Retrig LFO 1 1", "", 0, 0, 1, "off"},
      {62, "Rate LFO 2 1", "", 2, 0.1, 100, "2.00 Hz"},
      {2 * 201 + 93, "Arp Rate 3", "", 2, 0.1, 50, "1/4 T"},
      {115, "Gate 16 1", "", 1, 0, 1, "1.00"},
      {174, "Gate 1", "dB", -90, -90, 0, "-90.0"},
      {178, "A 1", "cents", 0, -1, 1, "0.0"},
      {7 * 201 + 189, "G# 8", "cents", 0, -1, 1, "0.0"},
      {200, "Snap Octave 1", "", 1, 0, 1, "on"},
      {1608, "", "", 0, 0, 1, "0"},
      {2200, "Master Vol", "", 1, 0, 2, "1.00"},
      {2210, "Macro 8", "", 0, -1, 1, "0.00"},
      {2213, "Polyphony", "", 8, 1, 128, "8"},
      {2214, "EQ Slope", "", 0, 0, 1, "12dB"},
      {2218, "EQ Mix", "%", 100, 0, 100, "100.0"},
      {2253, "Delay Time 1", "", 500, 1, 2000, "500.0 ms"},
      {2269, "Reverb Tab", "Mode", 0, 0, 1, "Basic"},
      {2270, "", "", 0, 0, 1, "0"},
  };
  ExpectRows(params, rows);
  for (const IParam& param : params) EXPECT_TRUE(param.CanAutomate()) << param.Name();

  params[93].SetNormalized(1);
  EXPECT_EQ(params[93].Display(), "1/1024");
  params[54].Set(1);  // "Sync" of the first LFO
  EXPECT_EQ(params[52].Display(0.1), "32/1");
}

}  // namespace
}  // namespace fxedition
