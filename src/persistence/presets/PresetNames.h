#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/fx/FxNodes.h"
#include "framework/core/IParam.h"
#include "framework/os/ScriptFields.h"

namespace zarvine {

// What the texts of presets call things. Its parameters are a set of its own: what a value's text
// means depends on others, such as the switch "Sync" of a rate.
class PresetNames {
 public:
  PresetNames();

  iplug::IParam& Param(int param) { return mParams[size_t(param)]; }
  const std::string& ParamName(int param) const { return mNames[size_t(param)]; }  // "" for none
  int FindParam(std::string_view name) const;                                      // -1: unknown

  // What automation moves: these, the wheels, and the volume and pan of audio tracks.
  int FindTarget(std::string_view name) const;  // kNoTarget: unknown
  std::string TargetName(int target) const;
  // The value that a text means, such as "1.5 kHz", "1/8" or "off". The line fails when it means
  // none, or not surely one: beyond the range, in another unit.
  double ReadValue(int param, std::string_view text, const iplug::ScriptFields& line) const;
  std::string ValueText(int param, double value) const;

 private:
  std::vector<iplug::IParam> mParams;
  std::vector<std::string> mNames;
  std::map<std::string, int, std::less<>> mByName;
};

FxNodeId FindPedal(std::string_view name);       // by PedalName; -1: unknown
int FindModSourceId(std::string_view name);      // kNoSource: unknown
std::string ShapeName(int oscillator, int lfo);  // "OSC 1", "LFO 2 (OSC 1)"; lfo -1: the wave

// Kinds of arpeggiator steps, sixteen parameters each.
struct StepKind {
  const char* name;
  int slot;
};
extern const StepKind kStepKinds[4];

extern const char* const kCurveNames[4];  // by CurveType

}  // namespace zarvine
