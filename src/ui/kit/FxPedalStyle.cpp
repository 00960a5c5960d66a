/*
 * Holds a fixed table that gives each pedal type its short name, its colour and the labels of its
 * parameters, and looks up the row for a node of the effect chain. The label arrays stand apart
 * from the rows because each row only keeps a span onto its array. All of it is constexpr data, so
 * the reference handed out stays valid for the whole run.
 */
#include "ui/kit/FxPedalStyle.h"

namespace zarvine {

namespace {

using Label = FxPedalParamLabel;

constexpr Label kEq[] = {
    {2214, "Slope"}, {2215, "Low"}, {2216, "Mid"}, {2217, "High"}, {2218, "Mix"}};
constexpr Label kDistortion[] = {{2219, "Drive"}, {2220, "Bias"},   {2221, "Type"},
                                 {2222, "Tone"},  {2223, "Volume"}, {2224, "Mix"}};
constexpr Label kBitcrusher[] = {
    {2225, "Bits"}, {2226, "Samples"}, {2227, "Jitter"}, {2228, "Mod"}, {2229, "Mix"}};
constexpr Label kCompressor[] = {
    {2230, "Thresh"}, {2231, "Ratio"}, {2232, "Attack"}, {2233, "Release"}, {2234, "Mix"}};
constexpr Label kPhaser[] = {{2235, "Rate"}, {2236, "Depth"}, {2237, "Feedback"}, {2238, "Mix"}};
constexpr Label kFlanger[] = {{2239, "Rate"}, {2240, "Depth"}, {2241, "Feedback"}, {2242, "Mix"}};
constexpr Label kChorus[] = {
    {2243, "Rate"}, {2244, "Depth"}, {2245, "Delay"}, {2246, "Voices"}, {2247, "Mix"}};
constexpr Label kFilter[] = {
    {2248, "Cutoff"}, {2249, "Reso"}, {2250, "Type"}, {2251, "Style"}, {2252, "Mix"}};
// The order here is the order of the list, not that of the numbers: 2256 stands behind 2258 so
// that the mix comes last, as users of the span expect.
constexpr Label kDelay[] = {{2253, "Time 1"}, {2254, "Time 2"}, {2255, "Feedback"},
                            {2257, "Sync"},   {2258, "Mode"},   {2256, "Mix"}};
constexpr Label kReverb[] = {{2259, "Decay"}, {2260, "Size"},   {2262, "Damp"},   {2264, "PreDly"},
                             {2265, "Diff"},  {2266, "ModSpd"}, {2267, "ModDep"}, {2268, "Width"},
                             {2263, "Type"},  {2261, "Mix"}};

// By PedalType.
constexpr FxPedalStyle kStyles[] = {{"EQ", {255, 100, 200, 255}, kEq},
                                    {"DIST", {255, 200, 50, 50}, kDistortion},
                                    {"BITCRUSH", {255, 50, 200, 50}, kBitcrusher},
                                    {"COMP", {255, 50, 50, 200}, kCompressor},
                                    {"PHASER", {255, 200, 100, 0}, kPhaser},
                                    {"FLANGER", {255, 200, 200, 0}, kFlanger},
                                    {"CHORUS", {255, 100, 100, 255}, kChorus},
                                    {"FILTER", {255, 0, 200, 200}, kFilter},
                                    {"DELAY", {255, 100, 200, 100}, kDelay},
                                    {"REVERB", {255, 150, 50, 200}, kReverb},
                                    {"VOLUME", {255, 145, 145, 145}, {}}};
// Catches a pedal type added without a row, but not rows in the wrong order. The index is the type
// itself, so a swapped pair would compile and show wrong names.
static_assert(std::size(kStyles) == kPedalVolume + 1);

}  // namespace

// A node whose type is negative gets the first row, so that callers have a style in every case.
const FxPedalStyle& GetFxPedalStyle(FxNodeId node) {
  const int type = GetFxNodePedalType(node);
  return kStyles[type < 0 ? 0 : type];
}

}  // namespace zarvine
