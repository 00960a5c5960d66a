// Moves parameters as the arrangement says.
#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ArrangementPlayer.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

// Moves parameters to where the arrangement has them at the start of the block.
void Zarvine::ApplyAutomationLanes() {
  if (!player.IsPlaying() || !player.IsCurveDue()) return;
  const float beat = float(player.Position());
  const auto isSoloed = [](const TrackSlot& track) { return track.soloed; };
  const bool anySolo = std::any_of(project.tracks.begin(), project.tracks.end(), isSoloed);
  for (int t = 0; t < kTracks; ++t) {
    const TrackSlot& track = project.tracks[size_t(t)];
    if (track.muted || (anySolo && !track.soloed)) continue;
    for (const AutomationLane& lane : track.lanes) {
      const bool isHeldByUser = lane.target >= 0 && lane.target == touchedParam;
      if (lane.bypass || lane.points.empty() || isHeldByUser) continue;
      ApplyAutomationValue(t, lane.target, lane.ValueAt(beat, project.length));
    }
  }
}

void Zarvine::ApplyAutomationValue(int track, int target, float value) {
  if (!std::isfinite(value)) return;
  value = std::clamp(value, 0.0f, 1.0f);
  if (target == kPitchBendTarget || target == kModWheelTarget) {
    for (int o = 0; o < kOscillators; ++o) {
      if (track != o && track != kGlobalTrack) continue;
      Modulation& modulation = engines[size_t(o)].modulation;
      if (target == kPitchBendTarget) {
        modulation.Play(kSharedPitchBend, 2 * value - 1, 0);
      } else {
        modulation.Play(kSharedModWheel, value, 0);
      }
    }
    return;
  }
  iplug::IParam* param = GetParam(target);
  if (!param) return;
  const double before = param->Value();
  param->SetNormalized(value);
  if (param->Value() == before) return;
  OnParamChange(target);
  automatedParams.Mark(target);
}

// UI thread: controls and host follow what the arrangement has moved.
void Zarvine::ShowAutomatedParams() {
  pushingAutomatedValues = true;
  automatedParams.TakeAll([this](int param) {
    SendParameterValueFromDelegate(param, GetParam(param)->Normalized(), true);
  });
  pushingAutomatedValues = false;
}

}  // namespace zarvine
