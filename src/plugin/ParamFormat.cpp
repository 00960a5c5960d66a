#include "plugin/ParamFormat.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "dsp/BlendModes.h"
#include "dsp/SyncDivisionTable.h"

namespace zarvine {

using iplug::IParam;

namespace {

// Independent of the locale, which belongs to the host. Never "-0".
std::string Number(double value, int decimals) {
  if (std::abs(value) < 0.5 * std::pow(10.0, -decimals)) value = 0;
  char text[32];
  const auto end =
      std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, decimals);
  return std::string(text, end.ptr);
}

std::string DivisionLabel(const IParam& param, double value) {
  return SyncDivisionAt(param.Normalize(value)).label;
}

}  // namespace

std::string FormatDelayTime(const IParam& time, const IParam& sync, double value) {
  return sync.Bool() ? DivisionLabel(time, value) : Number(value, 1) + " ms";
}

std::string FormatLfoRate(const IParam& rate, const IParam& sync, double value) {
  return sync.Bool() ? DivisionLabel(rate, value) : Number(value, 2) + " Hz";
}

std::string FormatArpRate(const IParam& rate, const IParam& sync, double value) {
  if (sync.Bool()) return DivisionLabel(rate, value);
  return value >= 1000 ? Number(value / 1000, 1) + " kHz" : Number(value, 2) + " Hz";
}

std::string FormatEqSlope(double value) {
  if (value < 0.01) return "12dB";
  return value > 0.99 ? "24dB" : Number(value * 100, 0) + "%";
}

std::string FormatCents(double value) { return Number(value * 100, 1); }

std::string FormatBlendMorph(double value) {
  constexpr int kLast = kBlendModeCount - 1;
  const double blend = value > 0 ? std::min(value, double(kLast)) : 0;
  const int mode = int(blend), next = std::min(mode + 1, kLast);
  const double position = blend - mode;
  if (position < 0.01) return kBlendModeTexts[mode].name;
  if (position > 0.99) return kBlendModeTexts[next].name;
  return std::string(kBlendModeTexts[mode].label) + " " + Number(position * 100, 0) + "% " +
         kBlendModeTexts[next].label;
}

}  // namespace zarvine
