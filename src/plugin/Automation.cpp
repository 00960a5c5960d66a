// Moves parameters as the arrangement says.
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/ZarvineDSP.h"
#include "framework/core/UiLoop.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/SongPlayer.h"

namespace zarvine {

namespace {

unsigned WheelBit(int oscillator, int source) {
  return 1u << (2 * oscillator + source - kSharedPitchBend);
}

}  // namespace

// Moves parameters and wheels to where the arrangement has them at the start of the block.
void Zarvine::ApplyAutomationLanes() {
  if (!player.IsPlaying() || !player.IsCurveDue()) return;
  const unsigned held = std::exchange(heldWheels, 0);
  const ProjectSnapshot& played = song.Played();
  const float beat = float(player.Position());
  const auto isSoloed = [](const TrackSlot& track) { return track.soloed; };
  const bool anySolo = std::any_of(played.tracks.begin(), played.tracks.end(), isSoloed);
  for (int t = 0; t < kTracks; ++t) {
    const TrackSlot& track = played.tracks[size_t(t)];
    if (track.muted || (anySolo && !track.soloed)) continue;
    for (const AutomationLane& lane : track.lanes) {
      const bool isHeldByUser = lane.target >= 0 && lane.target == touchedParam;
      if (lane.bypass || lane.points.empty() || isHeldByUser) continue;
      ApplyAutomationValue(t, lane.target, lane.ValueAt(beat, played.length));
    }
  }
  ReturnWheels(held & ~heldWheels);
}

void Zarvine::ReturnWheels(unsigned wheels) {
  for (int o = 0; wheels && o < kOscillators; ++o) {
    Modulation& modulation = engines[size_t(o)].modulation;
    for (int source : {kSharedPitchBend, kSharedModWheel}) {
      if (wheels & WheelBit(o, source)) modulation.ReturnWheel(source);
    }
  }
}

// The song has stopped. What it leaves sounding rings out as it was: a fade would come back at
// once.
void Zarvine::ReturnAutomation() {
  movedParams.TakeAll([this](int param) {
    GetParam(param)->Return();
    automatedParams.Mark(param);
    movedParams.Mark(param);  // until it settles
  });
  if (heldKeys.Any()) SettleAutomation();
}

void Zarvine::SettleAutomation() {
  if (player.IsPlaying()) return;
  ReturnWheels(std::exchange(heldWheels, 0));
  movedParams.TakeAll([this](int param) {
    iplug::IParam& moved = Params()[size_t(param)];
    if (moved.HeardValue() == moved.Value()) return;
    moved.Settle();
    AutomationMoved(param);
  });
}

void Zarvine::ApplyAutomationValue(int track, int target, float value) {
  if (!std::isfinite(value)) return;
  value = std::clamp(value, 0.0f, 1.0f);
  if (target == kPitchBendTarget || target == kModWheelTarget) {
    for (int o = 0; o < kOscillators; ++o) {
      if (track != o && track != kGlobalTrack) continue;
      const bool bends = target == kPitchBendTarget;
      const int source = bends ? kSharedPitchBend : kSharedModWheel;
      engines[size_t(o)].modulation.MoveWheel(source, bends ? 2 * value - 1 : value);
      heldWheels |= WheelBit(o, source);
    }
    return;
  }
  iplug::IParam* param = GetParam(target);
  if (!param) return;
  const double before = param->Value();
  param->Move(value);
  movedParams.Mark(target);  // also when a hand has moved it at this moment
  if (param->Value() != before) AutomationMoved(target);
}

void Zarvine::AutomationMoved(int param) {
  automationMoves = true;
  OnParamChange(param);
  automationMoves = false;
  automatedParams.Mark(param);
}

// What is linked to a parameter that lanes move goes along, and back with it.
void Zarvine::FollowAutomation(int follower, int param) {
  const iplug::IParam& leader = *GetParam(param);
  if (leader.Value() == leader.OwnValue()) {
    GetParam(follower)->Return();
  } else {
    GetParam(follower)->Move(leader.Normalized());
    movedParams.Mark(follower);
  }
  automatedParams.Mark(follower);
}

// UI thread: controls and host follow what the arrangement has moved.
void Zarvine::ShowAutomatedParams() {
  if (!iplug::IsUiThread()) return;  // a host loads a project: they would come later, as an edit
  pushingAutomatedValues = true;
  automatedParams.TakeAll([this](int param) {
    SendParameterValueFromDelegate(param, GetParam(param)->Normalized(), true);
  });
  pushingAutomatedValues = false;
}

}  // namespace zarvine
