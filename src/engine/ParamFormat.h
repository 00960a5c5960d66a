#pragma once

#include <string>

#include "framework/core/IParam.h"

namespace zarvine {

// Texts of the parameters that a plain number can't show. Parameter tables attach them as display
// functions; they read the switch that goes with a value at the moment of the call. `value` is
// plain.

// Note values while `sync` is on, by the knob's position; otherwise milliseconds or hertz.
std::string FormatDelayTime(const iplug::IParam& time, const iplug::IParam& sync, double value);
std::string FormatLfoRate(const iplug::IParam& rate, const iplug::IParam& sync, double value);
std::string FormatArpRate(const iplug::IParam& rate, const iplug::IParam& sync, double value);

std::string FormatEqSlope(double value);     // 0..1
std::string FormatCents(double value);       // semitones
std::string FormatBlendMorph(double value);  // a position between two blend modes

}  // namespace zarvine
