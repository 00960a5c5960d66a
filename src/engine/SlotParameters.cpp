#include "engine/SlotParameters.h"

#include <algorithm>
#include <array>
#include <string>

#include "dsp/LfoShapes.h"
#include "dsp/Slots.h"
#include "engine/ParamFormat.h"

namespace zarvine {

using iplug::IParam;
using iplug::ParamShape;

namespace {

constexpr const char* kWaves[] = {"Sine",   "Triangle",    "Saw Up",        "Saw Down",
                                  "Square", "Exp Ramp Up", "Exp Ramp Down", "Custom",
                                  "Noise",  "Rnd Square",  "Sample"};
static_assert(std::size(kWaves) == kWaveforms);
constexpr const char* kFilterTypes[] = {"Off", "LP", "BP", "HP"};
constexpr const char* kFilterStyles[] = {"LDDR", "Diode", "StVar", "90DEG"};
constexpr const char* kDistortions[] = {"Tanh", "Sigmoid", "Hard Clip", "Foldback"};
constexpr auto kLfoWaves = [] {
  std::array<const char*, kLfoShapes> names{};
  for (size_t i = 0; i < names.size(); ++i) names[i] = kLfoShapeRows[i].name;
  return names;
}();
constexpr const char* kLfoRetriggers[] = {"Off", "Retrig", "P.rate"};
constexpr const char* kArpRetriggers[] = {"Transpt", "StepRes", "KeyRes"};
constexpr const char* kArpTypeNames[] = {"Up",  "Down",   "Up/Dn", "Dn/Up",    "Flip",
                                         "Rnd", "Played", "Poly",  "StepTrig", "Unlocked"};
constexpr const char* kNotes[] = {"C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};

constexpr ParamShape kSquare = iplug::ShapePowCurve(2), kCubic = iplug::ShapePowCurve(3);
constexpr const char* kAmp = "ADSR";
constexpr const char* kFilter = "VCF ADSR";

// "Gate " and 5 make "Gate 5"; "Volume" and " 1" make "Volume 1".
std::string Join(std::string start, const std::string& end) { return start += end; }

// All slots in their order. LFOs, steps and tunings repeat; they follow below.
constexpr ParamRow kBlock[] = {
    Number(kSlotVolume, "Volume", 50, 0, 500, 0.1, "%", kSquare),
    Choice(kSlotWaveform, "Waveform", kWaves),
    Whole(kSlotTune, "Tune", 0, -24, 24, "semi"),
    Number(kSlotFine, "Fine", 0, -100, 100, 0.1, "cts"),
    Whole(kSlotOctave, "Octave", 0, -12, 12, "oct"),
    Number(kSlotPulseWidth, "PW", 50, 1, 99, 0.1, "%"),
    Number(kSlotPulseWidthRandom, "PW Rnd", 0, 0, 100, 1, "%"),
    Whole(kSlotUnison, "Unison", 0, 0, 64),
    Number(kSlotWidth, "Width", 0, 0, 100, 0.1, "%"),
    Number(kSlotDetune, "Detune", 0, 0, 300, 0.1, "%"),
    Number(kSlotAttack, "Attack", 10, 0.001, 9999.9, 0.1, "ms", kCubic, kAmp),
    Number(kSlotDecay, "Decay", 100, 0.1, 9999.9, 0.1, "ms", kCubic, kAmp),
    Number(kSlotSustain, "Sustain", 70, 0, 100, 1, "%", iplug::ShapeLinear, kAmp),
    Number(kSlotRelease, "Release", 300, 0.1, 9999.9, 0.1, "ms", kCubic, kAmp),
    Number(kSlotGlissando, "Glissando", 0, 0, 2000, 1, "ms"),
    Switch(kSlotAlwaysGlide, "Always Glide"),
    Number(kSlotPan, "Pan", 0, -100, 100, 0.1, "%"),
    Number(kSlotPhase, "Phase", 0, 0, 360, 1, "deg"),
    Switch(kSlotOscOn, "Osc On"),  // on for the first oscillator
    Switch(kSlotRetrigger, "Retrigger"),
    Number(kSlotVelSens, "Vel Sens", 0, 0, 100, 0.1, "%"),
    Switch(kSlotLegato, "Legato"),
    Switch(kSlotDfm, "DFM"),
    Switch(kSlotAm, "AM"),
    Switch(kSlotSidechainFm, "SC-FM"),
    Switch(kSlotSidechainAm, "SC-AM"),
    Switch(kSlotVocoder, "Vocoder"),
    Switch(kSlotKeyTrackPitch, "KT", true),
    Whole(kSlotSendTo, "Send To", 0, 0, 255),
    Switch(kSlotSolo, "Solo"),
    Number(kSlotBlend, "Blend", 0, 0, 23, 0.01),
    Number(kSlotVocLow, "Voc Low", 0, -12, 12, 0.1, "dB"),
    Number(kSlotVocMid, "Voc Mid", 0, -12, 12, 0.1, "dB"),
    Number(kSlotVocHigh, "Voc High", 0, -12, 12, 0.1, "dB"),
    Whole(kSlotVocBands, "Voc Bands", 8, 4, 110, "bands"),
    Number(kSlotVocSibilance, "Voc Sib", 0, 0, 100, 1, "%"),
    Number(kSlotVocAttack, "Voc Atk", 0, -0.1, 0.1, 0.0001),
    Number(kSlotVocRelease, "Voc Rel", 0, -0.01, 0.01, 0.0001),
    Number(kSlotVocSmooth, "Voc Smooth", 50, 0, 100, 1, "%"),
    Number(kSlotVocTrack, "Voc Track", 0, 0, 100, 1, "%"),
    Choice(kSlotFilterType, "VCF Type", kFilterTypes),
    Number(kSlotCutoff, "Cutoff", 20000, 1, 20000, 1, "Hz", iplug::ShapeExp),
    Number(kSlotResonance, "Resonance", 0, 0, 100, 0.1, "%"),
    Number(kSlotFilterEnvAmount, "Env Amt", 0, -100, 100, 0.1, "%"),
    Number(kSlotFilterVelocity, "Filter Vel", 0, 0, 100, 0.1, "%"),
    Number(kSlotFilterKeyTrack, "Key Track", 0, 0, 100, 0.1, "%"),
    Choice(kSlotFilterStyle, "VCF Style", kFilterStyles),
    Number(kSlotFilterAttack, "F.Attack", 10, 0.001, 9999.9, 0.1, "ms", kCubic, kFilter),
    Number(kSlotFilterDecay, "F.Decay", 100, 0.1, 9999.9, 0.1, "ms", kCubic, kFilter),
    Number(kSlotFilterSustain, "F.Sustain", 70, 0, 100, 1, "%", iplug::ShapeLinear, kFilter),
    Number(kSlotFilterRelease, "F.Release", 300, 0.1, 9999.9, 0.1, "ms", kCubic, kFilter),
    Whole(kSlotMidiMap, "MIDI Map", 4095, 0, 4095),

    Switch(kSlotArpOn, "Arp On"),
    Number(kSlotArpRate, "Arp Rate", 2.1, 0.1, 100, 0.01, "", iplug::ShapeExp),
    Switch(kSlotArpSync, "Arp Sync", true),
    Choice(kSlotArpRetrigger, "Arp Retrig", kArpRetriggers),
    Whole(kSlotArpSteps, "Arp Steps", 16, 1, 16, "steps"),
    Number(kSlotArpSwing, "Arp Swing", 0, 0, 100, 0.1, "%"),
    Choice(kSlotArpType, "Arp Type", kArpTypeNames),
    Switch(kSlotArpKeyStep, "Arp KeySt"),

    Switch(kSlotFxOn, "FX On"),
    Number(kSlotFxDrive, "FX Drive", 0, 0, 40, 0.1, "dB"),
    Number(kSlotFxBias, "FX Bias", 0, -100, 100, 0.1, "%"),
    Choice(kSlotFxType, "FX Type", kDistortions),
    Number(kSlotFxTone, "FX Tone", 1, 0, 1, 0.01),
    Number(kSlotFxMix, "FX Mix", 0, 0, 100, 0.1, "%"),
    Number(kSlotBitDepth, "Bit Depth", 32, 2, 32, 0.1, "bits"),
    Number(kSlotRateReduction, "Rate Redux", 1, 1, 100, 0.1, "x"),
    Number(kSlotJitter, "Jitter", 0, 0, 100, 0.1, "%"),
    Number(kSlotAntiAlias, "AA Filter", 20000, 20, 20000, 1, "Hz", iplug::ShapeExp),
    Number(kSlotCrushMix, "Crush Mix", 0, 0, 100, 0.1, "%"),

    Switch(kSlotSplitOn, "Split On"),
    Whole(kSlotSplitLow, "Split Low", 0, 0, 127),
    Whole(kSlotSplitHigh, "Split High", 127, 0, 127),

    Switch(kSlotSmartGlide, "Smart Glide"),
    Switch(kSlotSnapTune, "Snap Tune", true),
    Switch(kSlotSnapOctave, "Snap Octave", true),
    Switch(kSlotAfm, "AFM"),
    Whole(kSlotSampleLoop, "Sample Loop", 0, 0, 2),
    Number(kSlotLoopStart, "Sample Loop Start", 0, 0, 1, 0.0001),
    Number(kSlotLoopEnd, "Sample Loop End", 1, 0, 1, 0.0001),
    Whole(kSlotSampleBaseNote, "Sample Base Note", 60, 0, 127),
    Number(kSlotSampleFadeIn, "Sample Fade In", 0, 0, 0.5, 0.0001),
    Number(kSlotSampleFadeOut, "Sample Fade Out", 0, 0, 0.5, 0.0001),
    Whole(kSlotFadeInCurve, "Sample Fade In Curve", 0, 0, 3),
    Whole(kSlotFadeOutCurve, "Sample Fade Out Curve", 0, 0, 3),
    Switch(kSlotPingPong, "Sample Ping Pong"),
    Switch(kSlotSampleReverse, "Sample Reverse"),
    Number(kSlotStartRandom, "Sample Start Random", 0, 0, 1, 0.0001),
    Number(kSlotLoopShift, "Sample Loop Shift", 0, -1, 1, 0.0001),
    // kSlotZeroCrossSnap has no name and the framework's defaults.
    Number(kSlotBlendGain, "Blend Gain", 100, 0, 100, 0.1, "%"),
    Number(kSlotDfmGain, "DFM Gain", 100, 0, 100, 0.1, "%"),
    Number(kSlotAfmGain, "AFM Gain", 100, 0, 100, 0.1, "%"),
    Number(kSlotAmGain, "AM Gain", 100, 0, 100, 0.1, "%"),
};

constexpr ParamRow kLfo[] = {
    // slots for the first LFO
    Number(LfoSlot(0, kLfoRate), "Rate", 2, 0.1, 100, 0.01, "", iplug::ShapeExp),
    Number(LfoSlot(0, kLfoGain), "Gain", 100, 0, 100, 0.1, "%"),
    Switch(LfoSlot(0, kLfoSync), "Sync"),
    Choice(LfoSlot(0, kLfoRetrigger), "Retrig", kLfoRetriggers),
    Choice(LfoSlot(0, kLfoWave), "Wave", kLfoWaves),
    Number(LfoSlot(0, kLfoEnvAmount), "Env Amt", 0, -100, 100, 0.1, "%"),
    Number(LfoSlot(0, kLfoAttack), "Attack", 1, 0, 9999.9, 0.1, "ms", kCubic, kAmp),
    Number(LfoSlot(0, kLfoDecay), "Decay", 100, 0.1, 9999.9, 0.1, "ms", kCubic, kAmp),
    Number(LfoSlot(0, kLfoSustain), "Sustain", 100, 0, 100, 1, "%", iplug::ShapeLinear, kAmp),
    Number(LfoSlot(0, kLfoRelease), "Release", 300, 0.1, 9999.9, 0.1, "ms", kCubic, kAmp),
};
constexpr ParamRow kLfoStartPhase = Number(kSlotLfoStartPhase, "Start Phase", 0, 0, 360, 1, "deg");
constexpr ParamRow kLfoHold = Switch(kSlotLfoHold, "Hold");

constexpr ParamRow kSteps[] = {
    // slots for the first step
    Number(kSlotStepGate, "Gate ", 1, 0, 1, 0.01),
    Whole(kSlotStepPitch, "Pitch ", 0, -24, 24, "st"),
    Number(kSlotStepVelocity, "Vel ", 1, 0, 1, 0.01),
    Switch(kSlotStepJoint, "Arp Joint "),
};

void ShowTexts(std::span<IParam> block) {
  const auto show = [&](int slot, int syncSlot, auto* format) {
    const IParam &rate = block[size_t(slot)], &sync = block[size_t(syncSlot)];
    block[size_t(slot)].SetDisplayFunction(
        [&rate, &sync, format](double value) { return format(rate, sync, value); });
  };
  for (int l = 0; l < kLfos; ++l) show(LfoSlot(l, kLfoRate), LfoSlot(l, kLfoSync), FormatLfoRate);
  show(kSlotArpRate, kSlotArpSync, FormatArpRate);
  if (block[kSlotBlend].Kind() == IParam::Type::Double) {
    block[kSlotBlend].SetDisplayFunction(FormatBlendMorph);
  }
  for (int n = 0; n < 12; ++n) block[size_t(kSlotNoteTuning + n)].SetDisplayFunction(FormatCents);
}

}  // namespace

void DefineSlotParameters(std::span<IParam> block, int number, const SlotVariant& variant) {
  const std::string end = Join(" ", std::to_string(number));
  const int keptFromHosts = variant.allAutomated ? 0 : IParam::kCannotAutomate;
  // `offset` is for rows that repeat.
  const auto define = [&](const ParamRow& row, int offset, const std::string& nameEnd, int flags) {
    const auto own = std::find_if(variant.rows.begin(), variant.rows.end(),
                                  [&](const ParamRow& other) { return other.slot == row.slot; });
    const ParamRow& used = own == variant.rows.end() ? row : *own;
    used.Define(block[size_t(row.slot + offset)], Join(used.name, nameEnd), flags);
  };
  for (const ParamRow& row : kBlock) {
    if (row.slot >= int(block.size())) break;
    define(row, 0, end, row.slot == kSlotMidiMap ? keptFromHosts : 0);
  }
  if (number == 1) block[kSlotOscOn].DefineBool("Osc On 1", true);

  for (int l = 0; l < kLfos; ++l) {
    const std::string lfoEnd = Join(Join(" LFO ", std::to_string(l + 1)), end);
    for (const ParamRow& row : kLfo) define(row, l * kLfoFields, lfoEnd, 0);
    for (const ParamRow& row : {kLfoStartPhase, kLfoHold}) define(row, l, lfoEnd, 0);
  }
  for (const ParamRow& row : kSteps) {
    for (int step = 0; step < kArpSteps; ++step) {
      define(row, step, Join(std::to_string(step + 1), end), keptFromHosts);
    }
  }
  for (int n = 0; n < 12; ++n) {
    const char* note = kNotes[(variant.firstNote + n) % 12];
    block[size_t(kSlotNoteTuning + n)].DefineDouble(Join(note, end), 0, -1, 1, 0.001, "cents",
                                                    keptFromHosts);
  }
  ShowTexts(block);
}

}  // namespace zarvine
