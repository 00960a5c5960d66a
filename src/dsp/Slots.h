#pragma once

namespace zarvine {

constexpr int kOscillators = 8;
constexpr int kLfos = 4;
constexpr int kMacros = 8;
constexpr int kKeys = 128;
constexpr int kArpSteps = 16;

constexpr bool IsOscillator(int index) { return index >= 0 && index < kOscillators; }
constexpr bool IsKey(int key) { return key >= 0 && key < kKeys; }

// Parameters of one oscillator block, in the order of the parameter table: oscillator o's parameter
// is o * kBlockSlots + slot. Modulation tables use the same numbers.
enum Slot : int {
  kSlotVolume = 0,
  kSlotWaveform,
  kSlotTune,
  kSlotFine,
  kSlotOctave,
  kSlotPulseWidth,
  kSlotPulseWidthRandom,
  kSlotUnison,
  kSlotWidth,
  kSlotDetune,
  kSlotAttack,
  kSlotDecay,
  kSlotSustain,
  kSlotRelease,
  kSlotGlissando,
  kSlotAlwaysGlide,
  kSlotPan,
  kSlotPhase,
  kSlotOscOn,
  kSlotRetrigger,
  kSlotVelSens,
  kSlotLegato,
  kSlotDfm,
  kSlotAm,
  kSlotSidechainFm,
  kSlotSidechainAm,
  kSlotVocoder,
  kSlotKeyTrackPitch,  // "KT": off plays every key at the pitch of A4
  kSlotSendTo,         // bit mask of target oscillators
  kSlotSolo,
  kSlotBlend,
  kSlotVocLow,
  kSlotVocMid,
  kSlotVocHigh,
  kSlotVocBands,
  kSlotVocSibilance,
  kSlotVocAttack,
  kSlotVocRelease,
  kSlotVocSmooth,
  kSlotVocTrack,
  kSlotFilterType,
  kSlotCutoff,
  kSlotResonance,
  kSlotFilterEnvAmount,
  kSlotFilterVelocity,
  kSlotFilterKeyTrack,
  kSlotFilterStyle,
  kSlotFilterAttack,
  kSlotFilterDecay,
  kSlotFilterSustain,
  kSlotFilterRelease,
  kSlotMidiMap,  // 12-bit mask of pitch classes
  kSlotLfo,      // four groups of kLfoFields, see LfoSlot
  kSlotArpOn = 92,
  kSlotArpRate,
  kSlotArpSync,
  kSlotArpRetrigger,
  kSlotArpSteps,
  kSlotArpSwing,
  kSlotArpType,
  kSlotArpKeyStep,
  kSlotStepGate,         // 16 steps each
  kSlotStepPitch = 116,  // semitones
  kSlotStepVelocity = 132,
  kSlotStepJoint = 148,
  kSlotFxOn = 164,
  kSlotFxDrive,
  kSlotFxBias,
  kSlotFxType,
  kSlotFxTone,
  kSlotFxMix,
  kSlotBitDepth,
  kSlotRateReduction,
  kSlotJitter,
  kSlotAntiAlias,
  kSlotCrushMix,
  kSlotSplitOn,
  kSlotSplitLow,
  kSlotSplitHigh,
  kSlotNoteTuning,           // 12 pitch classes, semitones
  kSlotLfoStartPhase = 190,  // 4
  kSlotLfoHold = 194,        // 4
  kSlotSmartGlide = 198,
  kSlotSnapTune,
  kSlotSnapOctave,
  kSlotAfm,
  kSlotSampleLoop,
  kSlotLoopStart,
  kSlotLoopEnd,
  kSlotSampleBaseNote,
  kSlotSampleFadeIn,
  kSlotSampleFadeOut,
  kSlotFadeInCurve,
  kSlotFadeOutCurve,
  kSlotPingPong,
  kSlotSampleReverse,
  kSlotStartRandom,
  kSlotLoopShift,
  kSlotZeroCrossSnap,
  kSlotBlendGain,
  kSlotDfmGain,
  kSlotAfmGain,
  kSlotAmGain,
  kBlockSlots,

  // Beyond these: parameters of the global range that an oscillator's links reach.
  kSlotArpRandomSpeed = kBlockSlots,
  kSlotArpRandomNote,
  kSlotArpRandomLength,
  kSlotArpRandomVelocity,
  kModulationSlots
};
static_assert(kBlockSlots == 219 && kModulationSlots == 223);

enum LfoField : int {
  kLfoRate = 0,
  kLfoGain,
  kLfoSync,
  kLfoRetrigger,
  kLfoWave,
  kLfoEnvAmount,
  kLfoAttack,
  kLfoDecay,
  kLfoSustain,
  kLfoRelease,
  kLfoFields
};
constexpr int LfoSlot(int lfo, LfoField field) { return kSlotLfo + lfo * kLfoFields + field; }
static_assert(kSlotLfo == 52 && kSlotAmGain == 218 && kSlotAfm == 201 && kSlotFilterType == 40);

enum Waveform : int {
  kWaveSine = 0,
  kWaveTriangle,
  kWaveSawUp,
  kWaveSawDown,
  kWaveSquare,
  kWaveExpRampUp,
  kWaveExpRampDown,
  kWaveCustom,
  kWaveNoise,
  kWaveRandomSquare,
  kWaveSample,
  kWaveforms
};

// Sources that modulate a parameter by links. Own sources belong to one oscillator, shared ones to
// the whole instrument; both number the rows of the link depth tables.
enum OwnModSource : int {
  kOwnLfo = 0,  // 4
  kOwnArpLength = 4,
  kOwnArpNote,
  kOwnArpVelocity,
  kOwnArpStep,
  kOwnModSources
};
enum SharedModSource : int {
  kSharedMacro = 0,  // 8
  kSharedPitchBend = 8,
  kSharedModWheel,
  kSharedVelocity,
  kSharedAftertouch,
  kSharedKeytrack,
  kSharedFlipFlop,
  kSharedBreath,
  kSharedOsc,  // 8
  kSharedModSources = 23
};
constexpr int kPlayerSources = kSharedOsc - kSharedPitchBend;  // what the player's hands do

}  // namespace zarvine
