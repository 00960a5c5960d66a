// The modulation that all voices of an oscillator share, and the LFOs behind it.
#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/SharedLfo.h"
#include "engine/ZarvineDSP.h"

namespace zarvine {

void ZarvineDSP::SumMacros() {
  modulation.macroSum.Clear();
  for (int m = 0; m < kMacros; ++m) {
    const int source = kSharedMacro + m;
    modulation.macroSum.Add(2 * (modulation.macro[m] + modulation.macroModulation[m]),
                            modulation.routes.shared[source], modulation.depths.shared[source]);
  }
}

void ZarvineDSP::SumLfos(int frame) {
  modulation.lfoSum.Clear();
  if (blockCapacity == 0) return;  // before the first reset
  for (int l = 0; l < kLfos; ++l) {
    modulation.lfoSum.Add(lanes.lfo[l][frame], modulation.routes.own[kOwnLfo + l],
                          modulation.depths.own[kOwnLfo + l]);
  }
}

void ZarvineDSP::SumArpeggiator() {
  modulation.arpSum.Clear();
  if (!arp.on) return;
  for (int i = 0; i < 4; ++i) {
    modulation.arpSum.Add(arp.outputs[i], modulation.routes.own[kOwnArpLength + i],
                          modulation.depths.own[kOwnArpLength + i]);
  }
}

bool ZarvineDSP::IsMovedByArpeggiator() const {
  const SlotList* linked = &modulation.routes.own[kOwnArpLength];
  return arp.on && std::any_of(linked, linked + 4, [](const SlotList& l) { return l.count > 0; });
}

void ZarvineDSP::RefreshModulationSums() {
  SumMacros();
  SumLfos(std::max(mFrames - 1, 0));
  modulation.arpSum.Clear();
}

void ZarvineDSP::UpdateSampleLoopWindow() {
  const double shift = ComputeModulatedParam(kSlotLoopShift) + params[kSlotLoopShift];
  double start = ComputeModulatedParam(kSlotLoopStart) + params[kSlotLoopStart] + shift;
  double end = ComputeModulatedParam(kSlotLoopEnd) + params[kSlotLoopEnd] + shift;
  AdvanceSampleWavePhase(start, end, -1);
  loopStart = start;
  loopEnd = end;
}

void ZarvineDSP::UpdateLfoActive(int lfo) {
  if (lfo < 0 || lfo >= kLfos) return;
  const auto& depths = modulation.depths.own[kOwnLfo + lfo];
  lfoUsedInside[lfo] = std::any_of(std::begin(depths), std::end(depths),
                                   [](double depth) { return std::abs(depth) > kLinkThreshold; });
  modulation.routesDirty = true;
  if (!lfoUsedInside[lfo] && !lfoLinkedOutside[lfo]) StopLfo(lfo);
}

void ZarvineDSP::SetLfoExternallyUsed(int lfo, bool used) {
  if (lfo >= 0 && lfo < kLfos) lfoLinkedOutside[lfo] = used;
}

void ZarvineDSP::StopLfo(int l) {
  LfoGenerator& lfo = lfos[l];
  lfo.phase = 0;
  lfo.RestartCycle();
  lfo.envelope.Reset();
  lfo.output = lfoOutput[l] = 0;
  lfoDisplay[l].Clear();
  std::fill_n(mControls.LfoLane(l), mControls.Capacity(), 0.0);  // and so it stays
}

// What moves a parameter of LFO l.
double ZarvineDSP::LfoParamOffset(int slot, int l) const {
  double offset = modulation.SharedOffset(slot);
  for (int m = 0; m < kMacros; ++m) {
    const double value = modulation.macro[m] + modulation.macroModulation[m];
    if (std::abs(value) > kSilentSource) {
      offset += value * modulation.depths.shared[kSharedMacro + m][slot];
    }
  }
  for (int i = 0; arp.on && i < 4; ++i) {
    offset += arp.outputs[i] * modulation.depths.own[kOwnArpLength + i][slot];
  }
  const bool isPhase = slot == kSlotLfoStartPhase + l;
  const unsigned followed = isPhase ? modulation.routes.phaseSources[l] : 0;
  for (int k = 0; k < kLfos; ++k) {
    if (k != l && !(followed >> k & 1) && std::abs(lfoOutput[k]) > kSilentSource) {
      offset += lfoOutput[k] * modulation.depths.own[kOwnLfo + k][slot];
    }
  }
  return offset;
}

void ZarvineDSP::ProcessLfos() {
  for (int l = 0; l < kLfos; ++l) {
    if (mRests) lfos[l].gainLag = 0;
    if (!lfoUsedInside[l] && !lfoLinkedOutside[l]) {
      if (lfoOutput[l] != 0 || lfoDisplay[l].valid) StopLfo(l);
      continue;
    }
    LfoGenerator& lfo = lfos[l];
    if (stepsDue) {
      lfo.SetModulation(!mRests && modulation.IsTurned(LfoSlot(l, kLfoGain)),
                        [&](LfoField field) { return LfoParamOffset(LfoSlot(l, field), l); });
      lfo.startPhaseMod = LfoParamOffset(kSlotLfoStartPhase + l, l);
    }
  }
  for (int l : modulation.routes.lfoOrder) {  // all start from where the others were
    if (!lfoUsedInside[l] && !lfoLinkedOutside[l]) continue;
    mLfoStarts[l].gainLag = 0;
    if (modulation.routes.phaseSources[l] || lfos[l].gainLag != 0) mLfoStarts[l] = lfos[l];
    RenderLfo(l, 0);
  }
}

void ZarvineDSP::FindSwitchedLfos() {
  for (int l = 0; l < kLfos; ++l) {
    const LfoGenerator& lfo = lfos[l];
    const LfoWay way{lfo.shape, lfo.retrigMode, lfo.sync, lfo.hold, lfo.mirror};
    lfoSwitched[l] = std::exchange(mLfoWays[l], way) != way;
  }
}

// Whether one of them moves the notes, by its own links or through a macro.
bool ZarvineDSP::HearsSwitchedLfo() const {
  const auto isHeard = [](const OscillatorState& owner, int l) {
    const SlotList& linked = owner.modulation.routes.stepped;
    const int gain = LfoSlot(l, kLfoGain);
    return owner.lfoSwitched[l] && (owner.lfos[l].gain > 0 ||
                                    std::find(linked.begin(), linked.end(), gain) != linked.end());
  };
  for (int l = 0; l < kLfos; ++l) {
    if (lfoUsedInside[l] && isHeard(*this, l)) return true;
  }
  for (int m = 0; others && m < kMacros; ++m) {
    if (modulation.routes.shared[kSharedMacro + m].count == 0) continue;
    for (int l = 0; l < kMacroLinks; ++l) {
      const int source = modulation.macroLinks[m][l].source;
      if (IsOscillator(source) && isHeard(*others[source], l)) return true;
    }
  }
  return false;
}

void ZarvineDSP::RenderLfo(int l, int first) {
  LfoRestarts::Frames& noteOns = mLfoRestarts.offsets[l];
  std::sort(noteOns.begin(), noteOns.end());
  noteOns.rendered = noteOns.size();

  SharedLfoBlock block;
  block.frames = mFrames;
  block.first = first;
  block.sampleRate = sampleRate;
  block.tempo = tempo;
  block.beatPosition = beatPosition;
  block.swing = swing;
  block.customTable = lfoShapes[l].AudioTable();
  for (int k = 0; k < kLfos; ++k) {
    if (!(modulation.routes.phaseSources[l] >> k & 1)) continue;
    block.phaseSources[block.phaseSourceCount++] = {
        mControls.LfoLane(k), modulation.depths.own[kOwnLfo + k][kSlotLfoStartPhase + l]};
  }
  RenderSharedLfo(lfos[l], block, noteOns, mControls.LfoLane(l));
  lfoOutput[l] = lfos[l].output;
  lfoDisplay[l].PublishShared(lfos[l]);
}

// Notes that the arrangement and the arpeggiator have played since ProcessLfos. A restart leaves
// nothing of what came before it, so the LFO can go back to that frame. One whose start phase it
// moves, or whose gain glides, goes back to where the block began.
void ZarvineDSP::RestartLfos() {
  unsigned restarted = 0;
  for (int l : modulation.routes.lfoOrder) {
    if (!lfoUsedInside[l] && !lfoLinkedOutside[l]) continue;
    const bool follows = modulation.routes.phaseSources[l] & restarted;
    const int first = follows ? 0 : mLfoRestarts.offsets[l].FirstLate(mFrames);
    if (first >= mFrames) continue;
    const bool anew = follows || mLfoStarts[l].gainLag != 0;
    if (anew) static_cast<LfoMotion&>(lfos[l]) = mLfoStarts[l];
    RenderLfo(l, anew ? 0 : first);
    restarted |= 1u << l;
  }
}

// Knobs of the arpeggiator; its own outputs don't reach back to them.
void ZarvineDSP::FindArpModulation() {
  if (!arp.on || std::exchange(mHasArpModulation, true)) return;
  arpeggiator.masterSwing = swing;
  if (!stepsDue) return;
  SumMacros();
  SumLfos(0);
  SumArpeggiator();
  const auto offset = [&](int slot) {
    double sum = modulation.pitchBend * modulation.depths.shared[kSharedPitchBend][slot] +
                 modulation.modWheel * modulation.modWheelRatio *
                     modulation.depths.shared[kSharedModWheel][slot];
    for (int l = 0; l < kLfos; ++l) {
      sum += lanes.lfo[l][0] * modulation.depths.own[kOwnLfo + l][slot];
    }
    for (int m = 0; m < kMacros; ++m) {
      sum += modulation.macro[m] * modulation.depths.shared[kSharedMacro + m][slot];
    }
    return sum;
  };
  arpeggiator.rateMod = offset(kSlotArpRate);
  arpeggiator.stepsMod = offset(kSlotArpSteps);
  arpeggiator.swingMod = offset(kSlotArpSwing);
  arpeggiator.typeMod = offset(kSlotArpType);
  arpeggiator.speedRandomMod = ComputeModulatedParam(kSlotArpRandomSpeed);
  arpeggiator.noteRandomMod = ComputeModulatedParam(kSlotArpRandomNote);
  arpeggiator.lengthRandomMod = ComputeModulatedParam(kSlotArpRandomLength);
  arpeggiator.velocityRandomMod = ComputeModulatedParam(kSlotArpRandomVelocity);
}

}  // namespace zarvine
