#include "fxedition/plugin/FxParameters.h"

#include <string>

#include "engine/SlotParameters.h"
#include "engine/fx/PedalParameters.h"
#include "fxedition/engine/FxParamLayout.h"

namespace fxedition {

using iplug::IParam;
using zarvine::Choice, zarvine::Number, zarvine::ParamRow, zarvine::Switch, zarvine::Whole;

namespace {

constexpr const char* kWaveforms[] = {"Sine",          "Triangle", "Saw Up",
                                      "Saw Down",      "Square",   "Exp Ramp Up",
                                      "Exp Ramp Down", "Custom",   "Noise"};
constexpr const char* kBlendModes[] = {
    "Off",        "Multiply", "Darken", "Add",   "Screen", "Lighten", "Overlay", "HardLight",
    "Difference", "Subtract", "AND",    "OR",    "XOR",    "NOT",     "NAND",    "NOR",
    "XNOR",       "Greater",  "Less",   "Equal", "Gate",   "Rectify", "Fold"};
constexpr const char* kArpTypes[] = {"Up",   "Down", "Up/Dn",  "Dn/Up",
                                     "Flip", "Rnd",  "Played", "Poly"};

// What differs from the instrument's blocks.
constexpr iplug::ParamShape kCubic = iplug::ShapePowCurve(3);
constexpr ParamRow kBlock[] = {
    Number(kSlotVolume, "Volume", 50, 0, 200, 0.1, "%"),
    Choice(kSlotWaveform, "Waveform", kWaveforms),
    Number(kSlotAttack, "Attack", 10, 0, 9999.9, 0.1, "ms", kCubic, "ADSR"),
    Switch(kSlotFm, "FM"),
    Choice(kSlotBlend, "Blend", kBlendModes),
    Number(kSlotFilterAttack, "F.Attack", 10, 0, 9999.9, 0.1, "ms", kCubic, "VCF ADSR"),
    Switch(LfoSlot(0, kLfoRetrigger), "Retrig"),
    Number(kSlotArpRate, "Arp Rate", 2, 0.1, 50, 0.01, "", iplug::ShapeExp),
    Switch(kSlotArpRetrigger, "Arp Retrig"),
    Choice(kSlotArpType, "Arp Type", kArpTypes),
    Number(kSlotGate, "Gate", -90, -90, 0, 0.1, "dB"),
};

constexpr ParamRow kMaster[] = {
    Number(kParamMasterVolume, "Master Vol", 1, 0, 2, 0.01),
    Number(kParamMasterCutoff, "M.Cutoff", 0, -1, 1, 0.01),
    Number(kParamMasterResonance, "M.Reso", 0, -1, 1, 0.01),
    Number(kParamPitchBendRange, "PB Range", 2, 0, 24, 1, "st"),
    Number(kParamModWheelRatio, "MW Ratio", 1, 0.001, 1, 0.001),
    Whole(kParamPolyphony, "Polyphony", 8, 1, 128),
};

}  // namespace

void DefineFxParameters(std::span<IParam> params) {
  const zarvine::SlotVariant variant{kBlock, 9, true};  // notes are counted from A
  for (int b = 0; b < kBlocks; ++b) {
    zarvine::DefineSlotParameters(params.subspan(size_t(FxParamLayout::Block(b, 0)), kBlockSlots),
                                  b + 1, variant);
  }
  for (const ParamRow& row : kMaster) row.Define(params[size_t(row.slot)], row.name);
  for (int m = 0; m < kMacros; ++m) {
    params[size_t(kParamMacro + m)].DefineDouble("Macro " + std::to_string(m + 1), 0, -1, 1, 0.01);
  }
  zarvine::DefinePedalParameters(params);
  params[kParamEqMix].DefineDouble("EQ Mix", 100, 0, 100, 0.1, "%");
}

}  // namespace fxedition
