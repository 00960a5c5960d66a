#include "engine/ParamFormat.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "dsp/BlendModes.h"
#include "dsp/SyncDivisionTable.h"
#include "framework/os/Text.h"

namespace zarvine {

using iplug::FormatFixed;
using iplug::IParam;

namespace {

std::string DivisionLabel(const IParam& param, double value) {
  return SyncDivisionAt(param.Normalize(value)).label;
}

}  // namespace

std::string FormatDelayTime(const IParam& time, const IParam& sync, double value) {
  return sync.Bool() ? DivisionLabel(time, value) : FormatFixed(value, 1) + " ms";
}

std::string FormatLfoRate(const IParam& rate, const IParam& sync, double value) {
  return sync.Bool() ? DivisionLabel(rate, value) : FormatFixed(value, 2) + " Hz";
}

std::string FormatArpRate(const IParam& rate, const IParam& sync, double value) {
  if (sync.Bool()) return DivisionLabel(rate, value);
  return value >= 1000 ? FormatFixed(value / 1000, 1) + " kHz" : FormatFixed(value, 2) + " Hz";
}

std::string FormatEqSlope(double value) {
  if (value < 0.01) return "12dB";
  return value > 0.99 ? "24dB" : FormatFixed(value * 100, 0) + "%";
}

std::string FormatCents(double value) { return FormatFixed(value * 100, 1); }

std::string FormatBlendMorph(double value) {
  constexpr int kLast = kBlendModeCount - 1;
  const double blend = value > 0 ? std::min(value, double(kLast)) : 0;
  const int mode = int(blend), next = std::min(mode + 1, kLast);
  const double position = blend - mode;
  if (position < 0.01) return kBlendModeTexts[mode].name;
  if (position > 0.99) return kBlendModeTexts[next].name;
  return std::string(kBlendModeTexts[mode].label) + " " + FormatFixed(position * 100, 0) + "% " +
         kBlendModeTexts[next].label;
}

}  // namespace zarvine
