// Automation lanes: what they move, and how their values read.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "plugin/Zarvine.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

std::string Print(const char* format, float value) {
  char text[32];
  std::snprintf(text, sizeof text, format, double(value));
  return text;
}

std::string PanText(float value) {
  const float side = std::fabs(value - 0.5f);
  if (side < 0.0005f) return "Center";
  return Print("%.1f%%", side * 200) + (value < 0.5f ? " L" : " R");
}

std::string BendText(float value) {
  const float bend = (value - 0.5f) * 2;
  return std::fabs(bend) < 0.005f ? "0.00" : Print("%+.2f", bend);
}

CurveType NextType(CurveType type) {
  return type == CurveType::Instant ? CurveType::Linear : CurveType(int(type) + 1);
}

}  // namespace

std::vector<int> ArrangementEditor::LaneTargets(int track) const {
  if (IsAudioTrack(track)) return {kVolumeTarget, kPanTarget};
  std::vector<int> targets;
  if (track == kGlobalTrack) {
    for (int m = 0; m < kMacros; ++m) targets.push_back(kParamMacro + m);
    targets.insert(targets.end(), {kPitchBendTarget, kModWheelTarget, kParamMasterVolume,
                                   kParamMasterCutoff, kParamMasterResonance});
  } else if (IsOscTrack(track)) {
    const auto param = [&](int slot) { return ParamIndex::Block(track, slot); };
    targets = {param(kSlotCutoff), param(kSlotVolume), kPitchBendTarget, kModWheelTarget};
    for (const int slot : {kSlotResonance, kSlotPan, kSlotTune, kSlotAttack, kSlotDecay,
                           kSlotSustain, kSlotRelease}) {
      targets.push_back(param(slot));
    }
  }
  return targets;
}

std::string ArrangementEditor::AutomationTargetName(int target) const {
  switch (target) {
    case kVolumeTarget:
      return "Volume";
    case kPanTarget:
      return "Pan";
    case kPitchBendTarget:
      return "Pitch Bend";
    case kModWheelTarget:
      return "Mod Wheel";
    default:
      const iplug::IParam* param = plugin.GetParam(target);
      return param ? param->Name() : "Param " + std::to_string(target);
  }
}

std::string ArrangementEditor::LaneName(const AutomationLane& lane) const {
  const bool isMacro = lane.target >= kParamMacro && lane.target < kParamMacro + kMacros;
  return isMacro || lane.name.empty() ? AutomationTargetName(lane.target) : lane.name;
}

float ArrangementEditor::ParamPosition(int param) const {
  const iplug::IParam* known = plugin.GetParam(param);
  return known ? float(known->Normalized()) : 0.5f;
}

// Where a new lane starts, so that it changes nothing yet.
float ArrangementEditor::PresentValue(int track, int target) const {
  switch (target) {
    case kVolumeTarget:
      return tracks[size_t(track)].gain / 2;
    case kPanTarget:
    case kPitchBendTarget:
      return 0.5f;
    case kModWheelTarget:
      return 0;
    default:
      return ParamPosition(target);
  }
}

float ArrangementEditor::LaneValueAt(int track, const AutomationLane& lane, float beat) const {
  return lane.points.empty() ? PresentValue(track, lane.target) : lane.ValueAt(beat);
}

bool ArrangementEditor::AddAutomationLane(int track, bool withPoints) {
  const std::vector<int> targets = LaneTargets(track);
  if (targets.empty()) return false;
  std::vector<AutomationLane>& lanes = tracks[size_t(track)].lanes;
  const auto isFree = [&](int target) {
    return std::none_of(lanes.begin(), lanes.end(),
                        [&](const AutomationLane& lane) { return lane.target == target; });
  };
  const auto free = std::find_if(targets.begin(), targets.end(), isFree);
  if (free == targets.end() && IsAudioTrack(track)) return false;
  const int target = free == targets.end() ? targets.front() : *free;
  AutomationLane lane{target, AutomationTargetName(target), {}, false};
  const float value = PresentValue(track, target);
  if (withPoints) lane.points = {{0, value}, {lengthBeats, value}};
  tracks[size_t(track)].selectedLane = int(lanes.size());
  lanes.push_back(std::move(lane));
  return true;
}

void ArrangementEditor::DeleteAutomationLane(int track, int index) {
  if (!IsTrack(track) || !BeforeEdit()) return;
  SeqTrack& owner = tracks[size_t(track)];
  if (index < 0 || index >= int(owner.lanes.size())) return;
  ClearPointState();
  owner.lanes.erase(owner.lanes.begin() + index);
  if (track == kGlobalTrack && owner.lanes.empty()) AddAutomationLane(track, false);
  owner.selectedLane = std::clamp(owner.selectedLane, 0, std::max(int(owner.lanes.size()) - 1, 0));
  Edited();
}

void ArrangementEditor::SetLaneTarget(int track, int index, int target) {
  if (!IsTrack(track)) return;
  std::vector<AutomationLane>& lanes = tracks[size_t(track)].lanes;
  if (index < 0 || index >= int(lanes.size())) return;
  const bool isTaken = std::any_of(lanes.begin(), lanes.end(), [&](const AutomationLane& lane) {
    return lane.target == target;
  });
  if (isTaken && IsAudioTrack(track)) return;
  AutomationLane& lane = lanes[size_t(index)];
  // A new lane moves nothing yet, and goes on doing so. An open filter would be a volume of 500 %.
  const float before = PresentValue(track, lane.target), now = PresentValue(track, target);
  const bool isUntouched =
      std::all_of(lane.points.begin(), lane.points.end(),
                  [&](const AutomationPoint& point) { return point.value == before; });
  for (AutomationPoint& point : lane.points) point.value = isUntouched ? now : point.value;
  lane.target = target;
  lane.name = AutomationTargetName(target);
  Edited();
}

// ---- Points

void ArrangementEditor::DeleteSelectedPoints(SeqRange visible) {
  AutomationLane* lane = ActiveLane();
  if (!lane || selectedPoints.empty()) return;
  std::vector<AutomationPoint> kept;
  std::set<int> keptSelection;
  for (int i = 0; i < int(lane->points.size()); ++i) {
    const AutomationPoint& point = lane->points[size_t(i)];
    if (selectedPoints.contains(i)) {
      if (point.beat >= visible.start && point.beat <= visible.end) continue;
      keptSelection.insert(int(kept.size()));
    }
    kept.push_back(point);
  }
  lane->points = std::move(kept);
  selectedPoints = std::move(keptSelection);
  Edited();
}

void ArrangementEditor::NextCurveType() {
  AutomationLane* lane = ActiveLane();
  if (!lane || selectedPoints.empty()) return;
  const AutomationPoint& first = lane->points[size_t(*selectedPoints.begin())];
  const CurveType type = NextType(AutomationCurve::EffectiveType(first));
  for (const int index : selectedPoints) {
    AutomationPoint& point = lane->points[size_t(index)];
    point.type = type;
    point.curve = type == CurveType::Power ? 0.5f : 0;
  }
  Edited();
}

std::string ArrangementEditor::FormatLaneValue(int target, float value) const {
  const iplug::IParam* param = plugin.GetParam(target);
  const float plain = param ? float(param->Plain(value)) : 0;
  switch (target) {
    case kPitchBendTarget:
      return BendText(value);
    case kModWheelTarget:
      return Print("%.1f%%", value * 100);
    case kVolumeTarget:
      return Print("%.1f%%", value * 200);
    case kPanTarget:
      return PanText(value);
    case kParamMasterCutoff:
    case kParamMasterResonance:
      return Print("%.1f%%", plain * 100);
    default:
      if (target >= kParamMacro && target < kParamMacro + kMacros) {
        return Print("%.1f%%", plain * 200);
      }
      return param ? param->DisplayWithLabel(plain) : "";
  }
}

}  // namespace zarvine
