#include "plugin/OscillatorParameters.h"

#include <string>
#include <vector>

#include "engine/ParamIndex.h"
#include "engine/SlotParameters.h"

namespace zarvine {

using iplug::IParam;

namespace {

constexpr const char* kSpectralModes[] = {"Subtract", "Multiply",   "Darken",
                                          "Add",      "Screen",     "Lighten",
                                          "Overlay",  "Hard Light", "Difference"};

// "Gate " and 5 make "Gate 5"; "Volume" and " 1" make "Volume 1".
std::string Join(std::string start, const std::string& end) { return start += end; }

void DefineBeyondBlock(std::span<IParam> params, int oscillator) {
  const std::string number = std::to_string(oscillator + 1), end = Join(" ", number);
  const char* const random[] = {"Arp Rnd Speed", "Arp Rnd Note", "Arp Rnd Len", "Arp Rnd Vel"};
  for (int i = 0; i < 4; ++i) {
    params[size_t(ParamIndex::PerOscArpRandom(oscillator, i))].DefineDouble(Join(random[i], end), 0,
                                                                            0, 1, 0.01);
  }
  params[size_t(ParamIndex::PerOscSpectralBlend(oscillator))].DefineEnum(
      Join("Spectral Blend", end), 0, {std::begin(kSpectralModes), std::end(kSpectralModes)});
  params[size_t(ParamIndex::PerOscSampleResample(oscillator))].DefineBool(
      Join("Sample Resample", end), true);
  params[size_t(ParamIndex::PerOscStepTrigger(oscillator))].DefineDouble(
      Join(Join("ARP/SEQ ", number), " step trigger"), 0.5, 0, 1, 0.01);
}

}  // namespace

void DefineOscillatorParameters(std::span<IParam> params) {
  for (int o = 0; o < kOscillators; ++o) {
    DefineSlotParameters(params.subspan(size_t(ParamIndex::Block(o, 0)), kBlockSlots), o + 1);
    DefineBeyondBlock(params, o);
  }
}

}  // namespace zarvine
