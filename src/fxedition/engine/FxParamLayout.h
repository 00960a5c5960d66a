/*
 * Gives each parameter its number. The blocks come first, each with a run of kBlockSlots, so a
 * parameter is found from its block and slot by Block. Those above the blocks have fixed numbers
 * from kFirstGlobal on, and a table that holds only these is indexed by the number less
 * kFirstGlobal. The pedals' parameters are one unbroken range among them, which IsPedalParam
 * relies on.
 */
#pragma once

#include "dsp/Slots.h"

namespace fxedition {

using zarvine::kArpSteps, zarvine::kKeys, zarvine::kLfos, zarvine::kMacros, zarvine::IsKey;

// The blocks fill 0 to 1607, as 8 * 201 = 1608. Numbers from there up to kFirstGlobal belong to
// neither group.
constexpr int kBlocks = 8;
// Equals kFirstGlobal + kGlobals, 2200 + 150; the three have to change together.
constexpr int kParameters = 2350;

// The slots of a block are numbered as those of the instrument, which has some more.
constexpr int kBlockSlots = 201;
using zarvine::kLfoRate, zarvine::kLfoGain, zarvine::kLfoSync, zarvine::kLfoRetrigger,
    zarvine::kLfoWave, zarvine::kLfoEnvAmount, zarvine::kLfoAttack, zarvine::kLfoDecay,
    zarvine::kLfoSustain, zarvine::kLfoRelease;
using zarvine::kSlotVolume, zarvine::kSlotWaveform, zarvine::kSlotTune, zarvine::kSlotFine,
    zarvine::kSlotOctave, zarvine::kSlotPulseWidth, zarvine::kSlotPulseWidthRandom,
    zarvine::kSlotUnison, zarvine::kSlotWidth, zarvine::kSlotDetune, zarvine::kSlotAttack,
    zarvine::kSlotDecay, zarvine::kSlotSustain, zarvine::kSlotRelease, zarvine::kSlotGlissando,
    zarvine::kSlotAlwaysGlide, zarvine::kSlotPan, zarvine::kSlotPhase, zarvine::kSlotOscOn,
    zarvine::kSlotRetrigger, zarvine::kSlotVelSens, zarvine::kSlotLegato, zarvine::kSlotAm,
    zarvine::kSlotSidechainFm, zarvine::kSlotSidechainAm, zarvine::kSlotVocoder,
    zarvine::kSlotKeyTrackPitch, zarvine::kSlotSendTo, zarvine::kSlotSolo, zarvine::kSlotBlend,
    zarvine::kSlotVocLow, zarvine::kSlotVocMid, zarvine::kSlotVocHigh, zarvine::kSlotVocBands,
    zarvine::kSlotVocSibilance, zarvine::kSlotVocAttack, zarvine::kSlotVocRelease,
    zarvine::kSlotVocSmooth, zarvine::kSlotVocTrack, zarvine::kSlotFilterType, zarvine::kSlotCutoff,
    zarvine::kSlotResonance, zarvine::kSlotFilterEnvAmount, zarvine::kSlotFilterVelocity,
    zarvine::kSlotFilterKeyTrack, zarvine::kSlotFilterStyle, zarvine::kSlotFilterAttack,
    zarvine::kSlotFilterDecay, zarvine::kSlotFilterSustain, zarvine::kSlotFilterRelease,
    zarvine::kSlotMidiMap, zarvine::kSlotLfo, zarvine::kSlotArpOn, zarvine::kSlotArpRate,
    zarvine::kSlotArpSync, zarvine::kSlotArpRetrigger, zarvine::kSlotArpSteps,
    zarvine::kSlotArpSwing, zarvine::kSlotArpType, zarvine::kSlotArpKeyStep, zarvine::kSlotStepGate,
    zarvine::kSlotStepPitch, zarvine::kSlotStepVelocity, zarvine::kSlotStepJoint,
    zarvine::kSlotFxOn, zarvine::kSlotFxDrive, zarvine::kSlotFxBias, zarvine::kSlotFxType,
    zarvine::kSlotFxTone, zarvine::kSlotFxMix, zarvine::kSlotBitDepth, zarvine::kSlotRateReduction,
    zarvine::kSlotJitter, zarvine::kSlotAntiAlias, zarvine::kSlotSplitOn, zarvine::kSlotSplitLow,
    zarvine::kSlotSplitHigh, zarvine::kSlotNoteTuning, zarvine::kSlotLfoStartPhase,
    zarvine::kSlotLfoHold, zarvine::kSlotSmartGlide, zarvine::kSlotSnapTune,
    zarvine::kSlotSnapOctave;
using zarvine::LfoSlot, zarvine::kLfoFields;
// Left out of the using list above, where the same names would clash with these.
constexpr int kSlotFm = 22, kSlotGate = 174;  // other meanings than in the instrument

// The parameters above the blocks.
constexpr int kFirstGlobal = 2200, kGlobals = 150;
// An entry without a number follows the one before it, so inserting one moves its neighbours up to
// the next written number.
enum GlobalParam : int {
  kParamMasterVolume = kFirstGlobal,
  kParamMasterCutoff,
  kParamMasterResonance,
  // The first of the macros, which take 2203 to 2210; the next entry therefore has its number
  // written out.
  kParamMacro,  // 8
  kParamPitchBendRange = 2211,
  kParamModWheelRatio,
  kParamPolyphony,
  kParamFirstPedal = 2214,
  kParamEqMix = 2218,
  kParamDelayTime1 = 2253,
  kParamDelayTime2,
  kParamReverbSize = 2260,
  kParamReverbPage = 2269,    // which of its knobs are shown
  kParamFirstRouting = 2270,  // reserved: they are stored, and have no name and no effect
};
constexpr int kPedals = 10;
// 2270 - 2214 = 56, the page of the reverb included.
constexpr int kPedalParams = kParamFirstRouting - kParamFirstPedal;  // of all ten

namespace FxParamLayout {

// Slot 5 of block 2 is 2 * 201 + 5 = 407. Nothing is checked: slot 201 would be slot 0 of the next
// block.
constexpr int Block(int block, int slot) { return block * kBlockSlots + slot; }
constexpr bool IsBlockParam(int param) { return param >= 0 && param < kBlocks * kBlockSlots; }
constexpr bool IsPedalParam(int param) {
  return param >= kParamFirstPedal && param < kParamFirstRouting;
}

}  // namespace FxParamLayout

}  // namespace fxedition
