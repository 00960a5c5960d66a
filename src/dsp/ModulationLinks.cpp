#include "dsp/ModulationLinks.h"

#include <algorithm>
#include <utility>

#include "dsp/SourceOrder.h"

namespace zarvine {

namespace {

// What voices follow from frame to frame.
constexpr int kFollowed[] = {
    kSlotVolume,         kSlotTune,           kSlotFine,          kSlotOctave,
    kSlotPulseWidth,     kSlotSustain,        kSlotGlissando,     kSlotPan,
    kSlotVelSens,        kSlotCutoff,         kSlotResonance,     kSlotFilterEnvAmount,
    kSlotFilterVelocity, kSlotFilterKeyTrack, kSlotFilterSustain, kSlotLoopStart,
    kSlotLoopEnd,        kSlotLoopShift,      kSlotBlendGain,     kSlotDfmGain,
    kSlotAfmGain,        kSlotAmGain,         kSlotFxDrive,       kSlotFxBias,
    kSlotFxTone,         kSlotFxMix};

bool IsFollowed(int slot) {
  return std::find(std::begin(kFollowed), std::end(kFollowed), slot) != std::end(kFollowed);
}

void Collect(const iplug::Relaxed<double>* depths, SlotList& list, uint8_t* sourcesOfSlot,
             int sourceBit) {
  list.count = 0;
  for (int slot = 0; slot < kModulationSlots; ++slot) {
    if (!(std::abs(depths[slot]) > kLinkThreshold)) continue;
    list.Add(slot);
    if (sourcesOfSlot) sourcesOfSlot[slot] |= uint8_t(1 << sourceBit);
  }
}
}  // namespace

void ModulationSum::Clear() {
  if (std::exchange(mIsClear, true)) return;
  for (auto& offset : mOffsets) offset = 0.0;
}

void ModulationSum::Add(double value, const SlotList& linked,
                        const iplug::Relaxed<double>* depths) {
  if (linked.count == 0 || std::abs(value) <= kSilentSource) return;
  mIsClear = false;
  for (int slot : linked) mOffsets[slot] = mOffsets[slot] + value * depths[slot];
}

void ModulationRoutes::Rebuild(const OscLinkDepths& depths) {
  for (int slot = 0; slot < kModulationSlots; ++slot) macros[slot] = lfos[slot] = oscs[slot] = 0;
  for (int i = 0; i < kOwnModSources; ++i) {
    const bool isLfo = i < kOwnLfo + kLfos;
    Collect(depths.own[i], own[i], isLfo ? lfos : nullptr, i);
  }
  for (int i = 0; i < kSharedModSources; ++i) {
    const bool isMacro = i < kSharedMacro + kMacros, isOsc = i >= kSharedOsc;
    Collect(depths.shared[i], shared[i],
            isMacro ? macros
            : isOsc ? oscs
                    : nullptr,
            isOsc ? i - kSharedOsc : i);
  }

  OrderLfos();
  FindUses();

  bool isStepped[kModulationSlots] = {}, isFollowed[kModulationSlots] = {};
  followedLinks = 0;
  const auto findSteps = [&](const SlotList& linked) {
    bool found = false;
    for (int slot : linked) {
      if (IsFollowed(slot)) {
        isFollowed[slot] = true;
        followedLinks = (followedLinks ^ uint64_t(slot + 1)) * 0x100000001b3;
      } else {
        isStepped[slot] = found = true;
      }
    }
    followedLinks = followedLinks * 31 + 1;  // the next source
    return found;
  };
  movesSteps = playerSteps = false;
  macroSteps = 0;
  for (const SlotList& linked : own) movesSteps |= findSteps(linked);
  for (int i = 0; i < kSharedModSources; ++i) {
    const bool found = findSteps(shared[i]);
    if (i < kSharedPitchBend) {
      macroSteps |= uint8_t(found << i);
    } else {
      (i < kSharedOsc ? playerSteps : movesSteps) |= found;
    }
  }
  followedOscs = 0;
  for (int slot : kFollowed) followedOscs |= oscs[slot];
  stepped.count = followed.count = 0;
  for (int slot = 0; slot < kModulationSlots; ++slot) {
    if (isStepped[slot]) stepped.Add(slot);
    if (isFollowed[slot]) followed.Add(slot);
  }
}

// Each block asks for these, and the lists lie far apart.
void ModulationRoutes::FindUses() {
  linkedOscs = 0;
  for (int k = 0; k < kOscillators; ++k)
    linkedOscs |= uint8_t((shared[kSharedOsc + k].count > 0) << k);
  const auto hasBlend = [](const SlotList& linked) {
    return std::find(linked.begin(), linked.end(), kSlotBlend) != linked.end();
  };
  movesBlend = std::any_of(std::begin(own), std::end(own), hasBlend) ||
               std::any_of(std::begin(shared), std::end(shared), hasBlend);
}

void ModulationRoutes::OrderLfos() {
  std::array<unsigned, kLfos> sources;
  for (int l = 0; l < kLfos; ++l) {
    sources[size_t(l)] = lfos[kSlotLfoStartPhase + l] & ~(1u << l);
  }
  lfoOrder = OrderBySources(sources);
  unsigned before = 0;
  for (int l : lfoOrder) {
    phaseSources[l] = uint8_t(sources[size_t(l)] & before);
    before |= 1u << l;
  }
}

bool OscLinkDepths::IsMovedByNotes(int slot) const {
  for (int source = kSharedVelocity; source <= kSharedBreath; ++source) {
    if (std::abs(shared[source][slot]) > kLinkThreshold) return true;
  }
  return false;
}

void Modulation::RebuildRoutes() {
  routesDirty = false;
  routes.Rebuild(depths);
}

bool Modulation::IsTurned(int slot) const {
  if (routes.macros[slot] & glidingMacros) return true;
  for (unsigned left = MovingHands(); left; left &= left - 1) {
    const int source = kSharedPitchBend + __builtin_ctz(left);
    if (std::abs(depths.shared[source][slot]) > kLinkThreshold) return true;
  }
  return false;
}

// ---- The player

iplug::Relaxed<double>& Modulation::Player(int source) {
  iplug::Relaxed<double>* const values[] = {&pitchBend, &modWheel, &velocity, &aftertouch,
                                            &keytrack,  &flipFlop, &breath};
  return *values[source - kSharedPitchBend];
}

void Modulation::Play(int source, double value, int frame) {
  if (source <= kSharedModWheel) mOwnWheels[source - kSharedPitchBend] = value;
  Change(source, value, frame);
}

void Modulation::MoveWheel(int source, double value) { Change(source, value, 0); }

void Modulation::ReturnWheel(int source) {
  Change(source, mOwnWheels[source - kSharedPitchBend], 0);
}

unsigned Modulation::MovingHands() const {
  unsigned moving = 0;
  for (const int source : {kSharedPitchBend, kSharedModWheel, kSharedAftertouch, kSharedBreath}) {
    const int i = source - kSharedPitchBend;
    moving |= unsigned(mGlides[size_t(i)] > 0) << i;
  }
  return moving;
}

void Modulation::FollowHand(int source, int frame) {
  playerMoves = true;
  mGlides[size_t(source - kSharedPitchBend)] = frame + kPlayerGlides;
}

void Modulation::Change(int source, double value, int frame) {
  FollowHand(source, frame);
  const auto isOfSource = [&](const PlayerChange& change) { return change.source == source; };
  const bool waits = std::any_of(playerChanges.begin(), playerChanges.end(), isOfSource);
  if ((frame <= now && !waits) || playerChanges.size() == playerChanges.capacity()) {
    Player(source) = value;
    return;
  }
  const auto later =
      std::upper_bound(playerChanges.begin() + ptrdiff_t(played), playerChanges.end(), frame,
                       [](int f, const PlayerChange& change) { return f < change.frame; });
  playerChanges.insert(later, {frame, source, PlayerValue(source, frame), value});
}

void Modulation::GoTo(int frame) {
  now = frame;
  for (; played < playerChanges.size() && playerChanges[played].frame <= frame; ++played) {
    Player(playerChanges[played].source) = playerChanges[played].value;
  }
}

void Modulation::EndBlock(int frames) {
  GoTo(frames);
  playerChanges.erase(playerChanges.begin(), playerChanges.begin() + ptrdiff_t(played));
  for (PlayerChange& change : playerChanges) change.frame -= frames;
  for (int& left : mGlides) left = std::max(left - frames, 0);
  played = 0;
  now = 0;
}

double Modulation::PlayerValue(int source, int frame) const {
  const PlayerChange* last = nullptr;
  for (const PlayerChange& change : playerChanges) {
    if (change.source != source) continue;
    if (change.frame > frame) return last ? last->value : change.before;
    last = &change;
  }
  return last ? last->value : PlayerValues()[size_t(source - kSharedPitchBend)];
}

std::array<double, kPlayerSources> Modulation::PlayerValues(int frame) const {
  if (playerChanges.empty()) return PlayerValues();
  std::array<double, kPlayerSources> values;
  for (size_t k = 0; k < values.size(); ++k) {
    values[k] = PlayerValue(kSharedPitchBend + int(k), frame);
  }
  return values;
}

// ---- Offsets

double Modulation::Offset(int slot) const {
  return lfoSum[slot] + macroSum[slot] + arpSum[slot] + SharedOffset(slot);
}

double Modulation::SharedOffset(int slot) const {
  const auto depth = [&](int source) { return double(depths.shared[source][slot]); };
  double offset = pitchBend * depth(kSharedPitchBend);
  offset += modWheel * modWheelRatio * depth(kSharedModWheel);
  offset += velocity * depth(kSharedVelocity);
  offset += aftertouch * depth(kSharedAftertouch);
  offset += keytrack * depth(kSharedKeytrack);
  offset += flipFlop * depth(kSharedFlipFlop);
  offset += breath * depth(kSharedBreath);
  for (int k = 0; k < kOscillators; ++k) {
    const double d = depth(kSharedOsc + k);
    if (std::abs(d) > kLinkThreshold) offset += d * osc[k] * 10;
  }
  return offset;
}

}  // namespace zarvine
