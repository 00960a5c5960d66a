#include "plugin/LinkReach.h"

#include <algorithm>
#include <cmath>

#include "engine/ZarvineDSP.h"
#include "plugin/GlobalLinks.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// What a whole link does to a parameter of an oscillator.
struct Travel {
  enum How { kNothing, kAdds, kTurns, kDoubles } how = kNothing;
  double amount = 0;  // in the parameter's unit, in turns of the knob, in octaves
};

struct SlotTravel {
  int slot;
  Travel travel;
};
constexpr SlotTravel kTravels[] = {
    {kSlotVolume, {Travel::kAdds, 100}},
    {kSlotTune, {Travel::kAdds, 24}},
    {kSlotFine, {Travel::kAdds, 100}},
    {kSlotOctave, {Travel::kAdds, 12}},
    {kSlotPulseWidth, {Travel::kAdds, 49}},
    {kSlotUnison, {Travel::kAdds, 63}},
    {kSlotWidth, {Travel::kAdds, 100}},
    {kSlotDetune, {Travel::kAdds, 100}},
    {kSlotAttack, {Travel::kTurns, 1}},
    {kSlotDecay, {Travel::kTurns, 1}},
    {kSlotSustain, {Travel::kAdds, 50}},
    {kSlotRelease, {Travel::kTurns, 1}},
    {kSlotGlissando, {Travel::kAdds, 1000}},
    {kSlotPan, {Travel::kAdds, 100}},
    {kSlotPhase, {Travel::kAdds, 360}},
    {kSlotVelSens, {Travel::kAdds, 50}},
    {kSlotBlend, {Travel::kAdds, 23}},
    {kSlotCutoff, {Travel::kDoubles, 4}},
    {kSlotResonance, {Travel::kAdds, 50}},
    {kSlotFilterEnvAmount, {Travel::kAdds, 100}},
    {kSlotFilterVelocity, {Travel::kAdds, 100}},
    {kSlotFilterKeyTrack, {Travel::kAdds, 100}},
    {kSlotFilterAttack, {Travel::kTurns, 1}},
    {kSlotFilterDecay, {Travel::kTurns, 1}},
    {kSlotFilterSustain, {Travel::kAdds, 50}},
    {kSlotFilterRelease, {Travel::kTurns, 1}},
    {kSlotArpSteps, {Travel::kAdds, 15}},
    {kSlotArpSwing, {Travel::kAdds, 100}},
    {kSlotArpType, {Travel::kAdds, 9}},
    {kSlotFxDrive, {Travel::kAdds, 40}},
    {kSlotFxBias, {Travel::kAdds, 100}},
    {kSlotFxTone, {Travel::kAdds, 1}},
    {kSlotFxMix, {Travel::kAdds, 100}},
    {kSlotBitDepth, {Travel::kAdds, 16}},
    {kSlotRateReduction, {Travel::kAdds, 50}},
    {kSlotJitter, {Travel::kAdds, 50}},
    {kSlotAntiAlias, {Travel::kDoubles, 5}},
    {kSlotCrushMix, {Travel::kAdds, 100}},
    {kSlotLoopStart, {Travel::kAdds, 1}},
    {kSlotLoopEnd, {Travel::kAdds, 1}},
    {kSlotLoopShift, {Travel::kAdds, 1}},
    {kSlotBlendGain, {Travel::kAdds, 100}},
    {kSlotDfmGain, {Travel::kAdds, 100}},
    {kSlotAfmGain, {Travel::kAdds, 100}},
    {kSlotAmGain, {Travel::kAdds, 100}},
    {kSlotArpRandomSpeed, {Travel::kTurns, 1}},
    {kSlotArpRandomNote, {Travel::kTurns, 1}},
    {kSlotArpRandomLength, {Travel::kTurns, 1}},
    {kSlotArpRandomVelocity, {Travel::kTurns, 1}},
};

bool IsOfLfo(int slot) { return slot >= kSlotLfo && slot < kSlotArpOn; }
bool IsOfArpClock(int slot) { return slot >= kSlotArpRate && slot <= kSlotArpType; }

Travel TravelOfLfo(int field) {
  const bool isTime = field == kLfoAttack || field == kLfoDecay || field == kLfoRelease;
  if (isTime) return {Travel::kAdds, 5000};
  return field == kLfoRate ? Travel{Travel::kTurns, 1} : Travel{Travel::kAdds, 100};
}

// How much of a macro's position arrives. The voices take it twice; what all notes share doesn't.
double MacroGain(int slot, const auto& isOn) {
  if (slot == kSlotBlend || IsOfArpClock(slot)) return 1;
  int lfo = -1;
  if (IsOfLfo(slot)) lfo = (slot - kSlotLfo) / kLfoFields;
  if (slot >= kSlotLfoStartPhase && slot < kSlotLfoHold) lfo = slot - kSlotLfoStartPhase;
  if (lfo < 0) return 2;
  return isOn(LfoSlot(lfo, kLfoRetrigger)) || isOn(kSlotLfoHold + lfo) ? 2 : 1;
}

double MoveInBlock(const Zarvine& plugin, int oscillator, int slot, const iplug::IParam& param,
                   const ModSource& source, double move) {
  const auto isOn = [&](int other) {
    return plugin.ParamValue(ParamIndex::Block(oscillator, other)) >= 0.5;
  };
  const bool isMacro = source.IsShared() && source.row < kMacros;
  const bool isWheel = source.IsShared() && source.row == kSharedModWheel;
  const bool isBend = source.IsShared() && source.row == kSharedPitchBend;
  if (isMacro) move *= MacroGain(slot, isOn);
  if (isWheel) move *= plugin.engines[size_t(oscillator)].modulation.modWheelRatio;

  Travel travel;
  for (const SlotTravel& row : kTravels) {
    if (row.slot == slot) travel = row.travel;
  }
  if (IsOfLfo(slot)) travel = TravelOfLfo((slot - kSlotLfo) % kLfoFields);
  if (slot >= kSlotLfoStartPhase && slot < kSlotLfoHold) travel = {Travel::kAdds, 360};
  if (slot == kSlotArpRate) {
    travel = isOn(kSlotArpSync) ? Travel{Travel::kTurns, 1} : Travel{Travel::kAdds, 99.9};
  }
  const bool isLfo = source.IsOwn() && source.row < kOwnArpLength;
  if (IsOfArpClock(slot) && !isMacro && !isWheel && !isBend && !isLfo) travel = {};
  const bool snaps =
      (slot == kSlotTune && isOn(kSlotSnapTune)) || (slot == kSlotOctave && isOn(kSlotSnapOctave));
  if (snaps) move = std::round(move * travel.amount) / travel.amount;

  const double plain = param.Value();
  switch (travel.how) {
    case Travel::kAdds:
      return param.Normalize(plain + travel.amount * move);
    case Travel::kTurns:
      return std::clamp(param.Normalized() + travel.amount * move, 0.0, 1.0);
    case Travel::kDoubles:
      return param.Normalize(plain * std::exp2(travel.amount * move));
    default:
      return param.Normalized();
  }
}

}  // namespace

double KnobMovedBy(const Zarvine& plugin, const ModLinkEntry& link, int param, double value) {
  const iplug::IParam& knob = *plugin.GetParam(param);
  const ModSource source = FindModSource(link.source);
  const double move = link.depth * value;
  const LinkPlace place = FindLinkPlace(param);
  if (place.oscillator >= 0) {
    return MoveInBlock(plugin, place.oscillator, place.slot, knob, source, move);
  }
  // Macros reach to both sides; an oscillator's own sources move them by half of that.
  const double range = source.IsOwn() && place.macro >= 0 ? 1 : knob.Max() - knob.Min();
  return knob.Normalize(knob.Value() + range * move);
}

}  // namespace zarvine
