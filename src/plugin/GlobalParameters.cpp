#include "plugin/GlobalParameters.h"

#include <string>
#include <vector>

#include "engine/ParamIndex.h"
#include "engine/fx/PedalParameters.h"
#include "framework/os/Text.h"

namespace zarvine {

using iplug::IParam;

namespace {

constexpr NumberRow kMasterParams[] = {
    {kParamMasterVolume, "Master Vol", 1, 0, 2, 0.01},
    {kParamMasterCutoff, "M.Cutoff", 0, -1, 1, 0.01},
    {kParamMasterResonance, "M.Reso", 0, -1, 1, 0.01},
    {kParamPitchBendRange, "PB Range", 2, 0, 24, 1},
    {kParamModWheelRatio, "MW Ratio", 1, 0.001, 1, 0.001},
    {kParamTune, "Tune", 440, 240, 640, 0.1, "Hz"},
    {kParamMasterSwing, "Master Swing", 0, 0, 100, 0.1, "%"},
};

void DefineRouting(std::span<IParam> params, FxNodeId node) {
  const bool volume = IsVolumeNode(node);
  const std::string name = volume ? "Volume " + std::to_string(node - 9)  //
                                  : "FX" + std::to_string(node + 1);
  for (int o = 0; o < kOscillators; ++o) {
    IParam& send = params[ParamIndex::RoutingMatrixParam(node, o)];
    send.DefineDouble(name + (volume ? " OSC " : "_OSC") + std::to_string(o + 1), volume ? 1 : 0, 0,
                      1, volume ? 0.001 : 0.01, volume ? "" : "%", IParam::kCannotAutomate);
    if (!volume) {
      send.SetDisplayFunction([](double part) { return iplug::FormatFixed(100 * part, 0); });
    }
  }
  const int sum = ParamIndex::RoutingSumParam(node);
  if (sum < 0) return;
  params[sum].DefineBool(name + " Sum", true, "", "", "off", "on", IParam::kCannotAutomate);
}

}  // namespace

void DefineGlobalParameters(std::span<IParam> params) {
  DefineNumbers(kMasterParams, params);
  for (int m = 0; m < kMacros; ++m) {
    params[kParamMacro + m].DefineDouble("Macro " + std::to_string(m + 1), 0, -1, 1, 0.01);
  }
  params[kParamPolyphony].DefineInt("Polyphony", 8, 1, 128);

  DefinePedalParameters(params);
  for (int chain = 1; chain < kFxChains; ++chain) {
    for (int p = kParamFirstPedal; p < kParamFirstPedal + kPedalParams; ++p) {
      const IParam& original = params[p];
      const std::string name = original.Name() + " " + std::to_string(chain + 1);
      const bool isTaken = p == kParamBitDepth;  // by an oscillator's
      params[ParamIndex::FxParamForRow(GetFxNodeId(kPedalEq, chain), p)].DefineCopy(
          original, isTaken ? "FX " + name : name);
    }
    ShowDelayTimes(params, GetFxNodeId(kPedalDelay, chain));
  }
  for (FxNodeId node = 0; node < kFxNodes; ++node) DefineRouting(params, node);
}

}  // namespace zarvine
