/*
 * Translates between the texts of presets and the numbers of parameters, automation targets,
 * pedals and modulation sources. The constructor defines a full set of parameters of its own and
 * indexes their names, and the lookups work on that index. Values are read by letting the
 * parameter interpret the text and then comparing what it would show with what was written, so
 * that a silently clamped or misread value is refused. Writing a value tests the other way round
 * that its text reads back as the same value.
 */
#include "persistence/presets/PresetNames.h"

#include <algorithm>
#include <cmath>

#include "engine/ModSources.h"
#include "engine/ParamIndex.h"
#include "engine/fx/PedalNames.h"
#include "framework/os/Text.h"
#include "plugin/GlobalParameters.h"
#include "plugin/OscillatorParameters.h"
#include "plugin/PluginInfo.h"
#include "plugin/arrangement/AutomationLane.h"

namespace zarvine {

using iplug::IParam;

namespace {

// Targets that go by a fixed name. Both directions look here before they turn to the parameters,
// so a parameter with one of these names would be hidden.
constexpr struct {
  const char* name;
  int target;
} kTargets[] = {{"Volume", kVolumeTarget},
                {"Pan", kPanTarget},
                {"Pitch Bend", kPitchBendTarget},
                {"Mod Wheel", kModWheelTarget}};

}  // namespace

const StepKind kStepKinds[4] = {{"Gate", kSlotStepGate},
                                {"Pitch", kSlotStepPitch},
                                {"Vel", kSlotStepVelocity},
                                {"Arp Joint", kSlotStepJoint}};

const char* const kCurveNames[4] = {"linear", "power", "bezier", "instant"};

PresetNames::PresetNames() : mParams(kParameters), mNames(kParameters) {
  DefineOscillatorParameters(mParams);
  DefineGlobalParameters(mParams);
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    for (int o = 0; o < kOscillators; ++o) {  // texts count sends from 0 to 1
      mParams[size_t(ParamIndex::RoutingMatrixParam(node, o))].SetDisplayFunction(nullptr);
    }
  }
  for (int param = 0; param < kParameters; ++param) {
    std::string name = mParams[size_t(param)].Name();
    // Each oscillator has a block of kBlockSlots parameters, and this slot gets a name with the
    // number of its block: in the second block the division gives 1, hence "Sample Loop Snap 2".
    if (param < kFirstGlobalParam && param % kBlockSlots == kSlotZeroCrossSnap) {
      name = "Sample Loop Snap " + std::to_string(param / kBlockSlots + 1);
    }
    // A parameter without a name can't be found by text, and its ParamName stays "".
    if (name.empty()) continue;
    // Copied into the index before the name is moved away below. If two parameters shared a name,
    // the later one would be found.
    mByName[name] = param;
    mNames[size_t(param)] = std::move(name);
  }
}

int PresetNames::FindParam(std::string_view name) const {
  const auto found = mByName.find(name);
  return found == mByName.end() ? -1 : found->second;
}

int PresetNames::FindTarget(std::string_view name) const {
  for (const auto& row : kTargets) {
    if (name == row.name) return row.target;
  }
  return FindParam(name);
}

// What isn't in the table is used as an index of a parameter without a check, so the target must
// be a valid one.
std::string PresetNames::TargetName(int target) const {
  for (const auto& row : kTargets) {
    if (target == row.target) return row.name;
  }
  return ParamName(target);
}

double PresetNames::ReadValue(int param, std::string_view text,
                              const iplug::ScriptFields& line) const {
  const IParam& known = mParams[size_t(param)];
  // The code after a refusal counts on Fail not returning: it reads `value` and the numbers
  // without testing them again.
  const auto refuse = [&](const std::string& why) { line.Fail(ParamName(param) + " " + why); };
  const bool isSize = ParamName(param).starts_with("Reverb Size");
  if (isSize && text.ends_with('s')) text.remove_suffix(1);  // older texts count it in seconds
  const auto value = known.FromText(text);
  if (!value) {
    // For parameters with named values the message lists them all, as in "; it has off, on".
    std::string others;
    for (int i = 0; i < known.DisplayTextCount(); ++i) {
      others += (i > 0 ? ", " : "; it has ") + known.DisplayTextAt(i);
    }
    refuse("has no value " + std::string(text) + others);
  }
  const std::string typed = iplug::Essence(text);
  const std::string shown = iplug::Essence(known.DisplayWithLabel(*value));
  // If the parameter would show the value just as it was written, with or without its unit,
  // nothing was clamped or misread.
  if (typed == shown || typed == iplug::Essence(known.Display(*value))) return *value;

  const auto number = iplug::ParseDouble(typed), shownNumber = iplug::ParseDouble(shown);
  if (!number || !shownNumber) refuse("has no value " + std::string(text));
  const std::string unit(iplug::AfterNumber(typed)), shownUnit(iplug::AfterNumber(shown));
  // The only other unit that is accepted is the shown one with a "k" before it: 1.5 then counts as
  // 1500.
  const bool thousands = !shownUnit.empty() && unit == "k" + shownUnit;
  if (!unit.empty() && unit != shownUnit && !thousands) refuse("doesn't count in " + unit);
  // What is out of range comes back as the nearest end, or as a percentage.
  const double meant = thousands ? *number * 1000 : *number;
  const bool isEnd = *value == known.Min() || *value == known.Max();
  // At an end the difference must be about half a step, because that is where clamped values land.
  // With a step of 1 and an end at 100, 100.4 passes and 101 is refused. In between, a difference
  // of up to 1 is put down to rounding in the display.
  const double rounding = isEnd ? 0.51 * std::max(known.Step(), 0.01) : 1;
  if (std::abs(meant - *shownNumber) > rounding) {
    refuse("lies within " + known.DisplayWithLabel(known.Min()) + " and " +
           known.DisplayWithLabel(known.Max()) + ": " + std::string(text));
  }
  return *value;
}

std::string PresetNames::ValueText(int param, double value) const {
  const IParam& known = mParams[size_t(param)];
  const std::string shown = known.DisplayWithLabel(value);
  if (known.HasDisplayText(value)) return shown;
  if (shown.find('/') != std::string::npos) return shown;  // a note value
  // With more digits than are shown, where those can be read.
  const std::string exact = iplug::FormatG(value) + std::string(iplug::AfterNumber(shown));
  // The longer text is used only if it reads back as the same value; otherwise the shown one has
  // to do.
  const auto read = known.FromText(exact);
  return read && iplug::FormatG(*read) == iplug::FormatG(value) ? exact : shown;
}

FxNodeId FindPedal(std::string_view name) {
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    if (PedalName(node) == name) return node;
  }
  return -1;
}

int FindModSourceId(std::string_view name) {
  for (int source = 0; source < kModSourceIds; ++source) {
    // kSourceOscillators is passed over, so its id is never the answer.
    if (source != kSourceOscillators && ModSourceName(source) == name) return source;
  }
  return kNoSource;
}

std::string ShapeName(int oscillator, int lfo) {
  // A negative `lfo` asks for the oscillator itself, whose sources follow each other from
  // kSourceOscillator on; `oscillator` counts from 0.
  return ModSourceName(lfo < 0 ? kSourceOscillator + oscillator : OwnSourceId(oscillator, lfo));
}

}  // namespace zarvine
