#include "engine/fx/PedalParameters.h"

#include "engine/ParamFormat.h"
#include "engine/ParamIndex.h"

namespace zarvine {

using iplug::IParam;

// Each type has parameters and nodes of its own. Stored sounds know both by their numbers: a
// further type gets new ones, behind all others.
static_assert(kPedalTypeParams[kPedalTypes] == kParamFirstPedal + kPedalParams);
static_assert(kParamFirstPedal + kPedalParams == ParamIndex::RoutingMatrixParam(0, 0));
static_assert(GetFxNodePedalType(GetFxNodeId(kPedalTypes - 1, 0)) == kPedalTypes - 1);

namespace {

constexpr NumberRow kPedalNumbers[] = {
    {2214, "EQ Slope", 0, 0, 1, 0},
    {2215, "EQ Low", 0, -24, 24, 0.1, "dB"},
    {2216, "EQ Mid", 0, -24, 24, 0.1, "dB"},
    {2217, "EQ High", 0, -24, 24, 0.1, "dB"},
    {2218, "EQ Mix", 0, 0, 100, 0.1, "%"},

    {2219, "Dist Drive", 0, 0, 100, 0.1, "%"},
    {2220, "Dist Bias", 0, -100, 100, 0, "%"},
    {2222, "Dist Tone", 50, 0, 100, 0.1, "%"},
    {2223, "Dist Volume", 100, 0, 100, 0.1, "%"},
    {2224, "Dist Mix", 0, 0, 100, 0.1, "%"},

    {kParamBitDepth, "Bit Depth", 16, 1, 16, 0.1, "bits"},
    {2226, "Bit Redux", 1, 1, 100, 0.1, "x"},
    {2227, "Bit Jitter", 0, 0, 100, 0.1, "%"},
    {2228, "Bit Gate", 0, 0, 100, 0.1, "%"},
    {2229, "Bit Mix", 0, 0, 100, 0.1, "%"},

    {2230, "Comp Thresh", 0, -60, 0, 0.1, "dB"},
    {2231, "Comp Ratio", 1, 1, 20, 0.1, ":1"},
    {2232, "Comp Attack", 10, 0.1, 100, 0.1, "ms"},
    {2233, "Comp Release", 100, 1, 1000, 0.1, "ms"},
    {2234, "Comp Mix", 0, 0, 100, 0.1, "%"},

    {2235, "Phaser Rate", 0.5, 0.01, 10, 0.01, "Hz"},
    {2236, "Phaser Depth", 50, 0, 100, 0.1, "%"},
    {2237, "Phaser Feedback", 0, 0, 100, 0.1, "%"},
    {2238, "Phaser Mix", 0, 0, 100, 0.1, "%"},

    {2239, "Flanger Rate", 0.2, 0.01, 5, 0.01, "Hz"},
    {2240, "Flanger Depth", 50, 0, 100, 0.1, "%"},
    {2241, "Flanger Feedback", 50, 0, 100, 0.1, "%"},
    {2242, "Flanger Mix", 0, 0, 100, 0.1, "%"},

    {2243, "Chorus Rate", 0.5, 0.01, 10, 0.01, "Hz"},
    {2244, "Chorus Depth", 50, 0, 100, 0.1, "%"},
    {2245, "Chorus Delay", 10, 1, 50, 0.1, "ms"},
    {2247, "Chorus Mix", 0, 0, 100, 0.1, "%"},

    {2249, "FX Filter Reso", 0, 0, 100, 0.1, "%"},
    {2252, "FX Filter Mix", 0, 0, 100, 0.1, "%"},

    {kParamDelayTime1, "Delay Time 1", 500, 1, 2000, 1},
    {kParamDelayTime2, "Delay Time 2", 500, 1, 2000, 1},
    {kParamDelayFeedback, "Delay Feedback", 50, 0, 100, 0.1, "%"},
    {kParamDelayMix, "Delay Mix", 0, 0, 100, 0.1, "%"},

    {kParamReverbDecay, "Reverb Decay", 4, 0.1, 16, 0.1, "s"},
    {2260, "Reverb Size", 3, 0.1, 5, 0.1, "x"},
    {kParamReverbMix, "Reverb Mix", 0, 0, 100, 0.1, "%"},
    {2262, "Reverb Damp", 50, 0, 100, 0.1, "%"},
    {2264, "Reverb PreDly", 0.1, 0.1, 200, 0.1, "ms"},
    {2265, "Reverb Diff", 50, 0, 100, 0.1, "%"},
    {2266, "Reverb ModSpd", 0.5, 0, 100, 0.01, "Hz"},
    {2267, "Reverb ModDep", 5, 0, 100, 0.01, "%"},
    {2268, "Reverb Width", 100, 0, 100, 0.01, "%"},
};

}  // namespace

void DefineNumbers(std::span<const NumberRow> rows, std::span<IParam> params) {
  for (const NumberRow& row : rows) {
    params[row.index].DefineDouble(row.name, row.def, row.min, row.max, row.step, row.label);
  }
}

void DefinePedalParameters(std::span<IParam> params) {
  DefineNumbers(kPedalNumbers, params);

  params[2221].DefineEnum("Dist Type", 0, {"Soft", "Valve", "Hard", "Fuzz"}, 0, "Dist");
  params[2246].DefineInt("Chorus Voices", 2, 1, 8);
  params[2248].DefineDouble("FX Filter Cutoff", 1000, 20, 20000, 1, "Hz", 0, "Filter",
                            iplug::ShapePowCurve(2));
  params[2250].DefineEnum("FX Filter Type", 0, {"LP", "BP", "HP"}, 0, "Filter");
  params[2251].DefineEnum("Filter Style", 0, {"LDDR", "Diode", "SVar", "90DEG"});
  params[kParamDelaySync].DefineBool("Delay Sync", false);
  params[2258].DefineEnum("Delay Type", 0, {"Mono", "Stereo", "Tape", "P-Pong", "Multi"}, 0,
                          "Delay");
  params[2263].DefineEnum("Reverb Type", 0, {"Hall", "Room", "Plate", "Spring", "Shimmer"}, 0,
                          "Reverb");
  params[2269].DefineBool("Reverb Tab", false, "Mode", "Reverb", "Basic", "Adv");

  params[2214].SetDisplayFunction(FormatEqSlope);
  ShowDelayTimes(params, kPedalDelay);
}

void ShowDelayTimes(std::span<IParam> params, FxNodeId delay) {
  const IParam& sync = params[ParamIndex::FxParamForRow(delay, kParamDelaySync)];
  for (int param : {kParamDelayTime1, kParamDelayTime2}) {
    IParam& time = params[ParamIndex::FxParamForRow(delay, param)];
    time.SetDisplayFunction(
        [&time, &sync](double value) { return FormatDelayTime(time, sync, value); });
  }
}

}  // namespace zarvine
