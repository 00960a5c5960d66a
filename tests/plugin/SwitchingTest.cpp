// Whatever is switched under held notes, nothing clicks.
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "engine/fx/FXDelay.h"
#include "engine/fx/FXDistortion.h"
#include "engine/fx/FXEq.h"
#include "engine/fx/FXFilter.h"
#include "engine/fx/FXReverb.h"
#include "engine/fx/PedalBoard.h"
#include "engine/fx/PedalBreaks.h"
#include "persistence/History.h"
#include "plugin/ModLinks.h"
#include "plugin/PlayedInstrument.h"
#include "plugin/Settings.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/ClickSearch.h"

namespace zarvine {
namespace {

constexpr int Param(int pedal, int own) { return kPedalTypeParams[pedal] + own; }
constexpr int MixOf(int pedal) { return Param(pedal, kPedalMix[pedal]); }
constexpr int kDistortionType = Param(kPedalDistortion, FXDistortion::kType),
              kFilterPedalType = Param(kPedalFilter, FXFilter::kType),
              kFilterPedalStyle = Param(kPedalFilter, FXFilter::kStyle),
              kDelayType = Param(kPedalDelay, FXDelay::kType);

// Each sound has an instrument of its own, so that its seed alone makes it.
class Switched : public PlayedInstrument {
 public:
  static constexpr int kPlaying = 3;

  explicit Switched(int seed) : random(unsigned(seed)) {}
  void TestBody() override {}

  using PlayedInstrument::host;
  using PlayedInstrument::Off;
  using PlayedInstrument::On;
  using PlayedInstrument::Set;
  using PlayedInstrument::synth;

  std::mt19937 random;
  int Below(int n) { return int(random() % unsigned(n)); }
  bool Chance(int percent) { return Below(100) < percent; }
  void SetGlobal(int param, double value) {
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  }

  void MakeSound() {
    for (int o = 0; o < kOscillators; ++o) {
      Set(o, kSlotOscOn, o < kPlaying);
      for (int slot : {kSlotDfm, kSlotAfm, kSlotAm, kSlotSolo, kSlotFxOn, kSlotArpOn})
        Set(o, slot, Chance(20) && slot != kSlotArpOn);
      Set(o, kSlotVolume, 20);
      Set(o, kSlotOctave, -Below(2));
      Set(o, kSlotWaveform, Below(kWaveCustom + 1));
      Set(o, kSlotUnison, Chance(70) ? 1 : 1 + Below(8));
      Set(o, kSlotDetune, Below(50));
      Set(o, kSlotPan, Below(200) - 100);
      Set(o, kSlotSendTo, Chance(40) ? Below(8) : 0);
      Set(o, kSlotBlend, Chance(20) ? Below(23) : 0);
      Set(o, kSlotFilterType, Below(4));
      Set(o, kSlotFilterStyle, Below(4));
      Set(o, kSlotCutoff, 200 + Below(4000));
      Set(o, kSlotFxDrive, Below(20));
      Set(o, kSlotFxMix, Below(101));
      Set(o, kSlotLegato, Chance(20));
    }
    for (FxNodeId node = 0; node < 10; ++node)
      for (int o = 0; o < kPlaying; ++o)
        SetGlobal(ParamIndex::RoutingMatrixParam(node, o), Chance(20));
    for (int param = kParamFirstPedal; param < kPedalTypeParams[kPedalTypes]; ++param)
      synth.HostSetParameter(param, Below(101) / 100.0);
    ProjectSnapshot song;
    song.length = 4;
    SeqItem item;
    item.length = 4;
    item.notes = {{0.1f, 0.7f, 48, 100, -1}, {0.8f, 2.2f, 52, 90, -1}, {2.3f, 3.9f, 55, 90, -1}};
    song.tracks[0].items = {item};
    synth.SubmitProject(song, 0);
    synth.HostSaveState(mSaved);
  }

  int AnyKnob() {
    constexpr int kPedalParams = kPedalTypeParams[kPedalTypes] - kParamFirstPedal;
    return Chance(50) ? kParamFirstPedal + Below(kPedalParams)
                      : ParamIndex::Block(Below(kPlaying), Below(kModulationSlots));
  }

  // Says what it switched.
  std::string Switch() {
    const struct {
      const char* name;
      int slot, values;
    } kSwitches[] = {{"waveform", kSlotWaveform, kWaveCustom + 1},
                     {"unison", kSlotUnison, 9},
                     {"filter", kSlotFilterType, 4},
                     {"filter style", kSlotFilterStyle, 4},
                     {"effect", kSlotFxOn, 2},
                     {"effect's type", kSlotFxType, 4},
                     {"send to", kSlotSendTo, 8},
                     {"DFM", kSlotDfm, 2},
                     {"AFM", kSlotAfm, 2},
                     {"AM", kSlotAm, 2},
                     {"blend", kSlotBlend, 24},
                     {"solo", kSlotSolo, 2}};
    constexpr int kOscillatorSwitches = int(std::size(kSwitches));
    const int o = Below(kPlaying), what = Below(kOscillatorSwitches + 14);
    if (what < kOscillatorSwitches) {
      Set(o, kSwitches[what].slot, Below(kSwitches[what].values));
      return kSwitches[what].name;
    }
    const FxNodeId node = Below(10);
    switch (what - kOscillatorSwitches) {
      case 0:
        synth.engines[size_t(o)].mirrorWave = !synth.engines[size_t(o)].mirrorWave;
        return "mirror";
      case 1:
        SetGlobal(ParamIndex::RoutingMatrixParam(node, o), Chance(50));
        return "pedal";
      case 2:
        synth.pedals.SetBypassed(!synth.pedals.IsBypassed());
        return "bypass";
      case 3:
        SetGlobal(MixOf(node), Chance(50) ? 0 : Below(101));
        return "mix of pedal " + std::to_string(node);
      case 4: {
        constexpr int kTypes[] = {kDistortionType, kFilterPedalType, kFilterPedalStyle,
                                  Param(kPedalDelay, FXDelay::kType),
                                  Param(kPedalReverb, FXReverb::kType)};
        synth.HostSetParameter(kTypes[Below(5)], Below(101) / 100.0);
        return "pedal's type";
      }
      case 5: {
        Settings& settings = synth.settings;
        auto& setting = Chance(50) ? settings.enableDCBlocker : settings.enableFilterOversampling;
        setting = !setting;
        synth.UpdateDcBlockerCoefficient();
        synth.ApplyOversamplingSettings();
        return "setting";
      }
      case 6:
        synth.HostSetParameter(AnyKnob(), Below(101) / 100.0);
        return "knob";
      case 7:
        synth.HostSetParameter(kParamMacro + Below(kMacros), Below(101) / 100.0);
        return "macro";
      case 8: {
        const int source =
            Chance(60) ? kSourceMacro + Below(kMacros) : kSourceLfo + Below(kPlaying * kLfos);
        ToggleLink(synth, source, AnyKnob());
        return "link";
      }
      case 9: {
        const int param = AnyKnob();
        if (Chance(50) || !synth.history.Undo())
          synth.EditParam(param, synth.GetParam(param)->Plain(Below(101) / 100.0));
        return "edit or undo";
      }
      case 10:
        synth.HostLoadState(mSaved.data(), mSaved.size());
        return "load";
      case 11:
        synth.SetSequencerPlaying(Chance(60), Below(4));
        return "transport";
      case 12: {
        ProjectSnapshot song = synth.project;
        song.tracks[size_t(Below(kPlaying))].muted = Chance(50);
        song.loopStart = Below(2);
        song.loopEnd = 2 + Below(2);
        synth.SubmitProject(song, 0);
        return "song";
      }
      default:
        On(36 + Below(12));
        return "note";
    }
  }

  std::vector<double> Edges(int frames) { return mEdges.Find(host.Render(frames, 256)); }

 private:
  std::vector<uint8_t> mSaved;
  EdgeFinder mEdges;
};

struct PlayedSound : Switched {
  explicit PlayedSound(int seed) : Switched(seed) {
    MakeSound();
    for (int note = 0; note < 3; ++note) On(36 + 5 * note + Below(5));
  }
};

TEST(Switching, HeldNotesGoOnWithoutAClick) { SearchForClicks<PlayedSound>(); }

// A sine hides nothing.
TEST(Switching, LinksAndLeapsComeSoftly) {
  const struct {
    int slot;
    double before, after;  // of the knob, 0..1; equal: a macro that is turned up gets a link to it
  } kCases[] = {{kSlotVolume, 0.3, 0.3},
                {kSlotPulseWidth, 0.5, 0.5},
                {kSlotFxBias, 0.5, 0.5},
                {kSlotFilterEnvAmount, 0.1, 0.9}};
  for (const auto& [slot, before, after] : kCases) {
    Switched played(1);
    played.Set(0, kSlotFilterType, kFilterLowPass);
    played.Set(0, kSlotFxOn, 1);
    played.Set(0, kSlotFxMix, 50);
    played.SetGlobal(kParamMacro, 0.2);
    const int param = ParamIndex::Block(0, slot);
    played.synth.HostSetParameter(param, before);
    played.On(45);
    played.Edges(24000);
    if (before == after)
      ToggleLink(played.synth, kSourceMacro, param);
    else
      played.synth.HostSetParameter(param, after);
    const std::vector<double> edges = played.Edges(4800);
    EXPECT_LT(Highest(edges, 0, 480), 0.03) << "slot " << slot;
  }
}

// Its bands ring on, whatever they hear from then on.
TEST(Switching, AVocoderPlaysOnSoftly) {
  Sound voice;
  voice.channels.assign(2, std::vector<double>(48000));
  for (auto& channel : voice.channels)
    for (size_t i = 0; i < channel.size(); ++i) channel[i] = double(i % 400) / 1000 - 0.2;
  for (const auto& [slot, value] : {std::pair(kSlotWaveform, int(kWaveSquare)),
                                    {kSlotUnison, 5},
                                    {kSlotOctave, -2},
                                    {kSlotFilterType, int(kFilterLowPass)},
                                    {kSlotFxOn, 1},
                                    {kSlotVocBands, 9}}) {
    Switched played(1);
    played.Set(0, kSlotWaveform, kWaveSawUp);
    played.Set(0, kSlotCutoff, 500);
    played.Set(0, kSlotFxDrive, 20);
    played.Set(0, kSlotFxMix, 100);
    played.Set(0, kSlotVocoder, 1);
    played.host.Input(voice);
    played.On(45);
    const std::vector<double> before = played.Edges(24000);
    played.Set(0, slot, value);
    const std::vector<double> after = played.Edges(24000);
    const double usual = std::max(Highest(before, 12000, 24000), Highest(after, 12000, 24000));
    EXPECT_LT(Highest(after, 0, 480), usual + 0.01) << "slot " << slot;
  }
}

TEST(Switching, AnLfoThatMovesTheVolumeGoesOnSoftly) {
  constexpr int kGain = LfoSlot(0, kLfoGain), kMacroOne = -1, kWheel = -2, kWheelOnMacro = -3;
  const struct {
    int slot;
    double before, after;
  } kCases[] = {{LfoSlot(0, kLfoWave), kLfoSquare, kLfoSawUp},
                {LfoSlot(0, kLfoSync), 0, 1},
                {kSlotLfoHold, 0, 1},
                {kGain, 0, 100},
                {kMacroOne, 0, 1},
                {kWheel, 0, 1},
                {kWheelOnMacro, 0, 1}};
  for (int retrigger : {kLfoRetrigOff, kLfoRetrig}) {
    for (const auto& [slot, before, after] : kCases) {
      Switched played(1);
      const auto turn = [&, slot = slot](double value) {
        if (slot <= kWheel) {
          const auto wheel = uint8_t(127 * value);
          played.host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 1, wheel));
        } else {
          slot == kMacroOne ? played.SetGlobal(kParamMacro, value) : played.Set(0, slot, value);
        }
      };
      ToggleLink(played.synth, kSourceLfo, ParamIndex::Block(0, kSlotVolume));
      ToggleLink(played.synth, slot == kWheel ? kSourceModWheel : kSourceMacro,
                 ParamIndex::Block(0, kGain));
      if (slot == kWheelOnMacro) ToggleLink(played.synth, kSourceModWheel, kParamMacro);
      played.Set(0, LfoSlot(0, kLfoWave), kLfoSquare);
      played.Set(0, LfoSlot(0, kLfoRetrigger), retrigger);
      played.Set(0, LfoSlot(0, kLfoRate), 0.7);
      played.Set(0, kGain, slot < 0 ? 0 : 50);
      turn(before);
      played.On(45);
      played.Edges(9600);
      turn(after);
      EXPECT_LT(Highest(played.Edges(4800), 0, 4800), 0.02) << slot << ", " << retrigger;
    }
  }
}

TEST(Switching, ABendThatLeapsMovesLinksSoftly) {
  for (int slot : {kSlotPulseWidth, kSlotSustain, kSlotVelSens}) {
    Switched played(1);
    played.SetGlobal(kParamPitchBendRange, 0);
    ToggleLink(played.synth, kSourcePitchBend, ParamIndex::Block(0, slot));
    played.On(45);
    played.Edges(24000);
    played.host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, 96));
    EXPECT_LT(Highest(played.Edges(4800), 0, 4800), 0.002) << "slot " << slot;
  }
}

TEST(Switching, ABendOfOneNoteTurnsItsLfosGainSoftly) {
  constexpr int kChannel = 1, kGain = LfoSlot(0, kLfoGain);
  Switched played(1);
  played.SetGlobal(kParamPitchBendRange, 12);
  ToggleLink(played.synth, kSourceLfo, ParamIndex::Block(0, kSlotVolume));
  ToggleLink(played.synth, kSourcePitchBend, ParamIndex::Block(0, kGain));
  played.Set(0, LfoSlot(0, kLfoWave), kLfoSquare);
  played.Set(0, LfoSlot(0, kLfoRetrigger), kLfoRetrig);
  played.Set(0, LfoSlot(0, kLfoRate), 0.7);
  played.Set(0, kGain, 0);
  played.host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kNoteOn, kChannel, 45, 100));
  played.Edges(9600);
  played.host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, kChannel, 0, 96));
  EXPECT_LT(Highest(played.Edges(4800), 0, 4800), 0.02);
}

// As controllers and a host's automation turn them: all the way at once.
TEST(Switching, KnobsGlide) {
  const auto enter = [](Switched& played, FxNodeId node, double send) {
    played.SetGlobal(ParamIndex::RoutingMatrixParam(node, 0), send);
  };
  const auto wet = [&](Switched& played, FxNodeId node) {
    enter(played, node, 1);
    played.SetGlobal(MixOf(node), 100);
  };
  const struct {
    const char* name;
    int param;
    double before, after;  // 0..1
    std::function<void(Switched&)> prepare;
  } kCases[] = {{"Vel Sens", ParamIndex::Block(0, kSlotVelSens), 0, 1, [](Switched&) {}},
                {"Crush Mix", ParamIndex::Block(0, kSlotCrushMix), 0, 1,
                 [](Switched& played) {
                   played.Set(0, kSlotFxOn, 1);
                   played.Set(0, kSlotAntiAlias, 50);  // Hz: all that it does
                 }},
                {"AA Filter", ParamIndex::Block(0, kSlotAntiAlias), 0, 1,
                 [](Switched& played) {
                   played.Set(0, kSlotFxOn, 1);
                   played.Set(0, kSlotCrushMix, 100);
                 }},
                {"Width", ParamIndex::Block(0, kSlotWidth), 0, 1,
                 [](Switched& played) { played.Set(0, kSlotUnison, 2); }},
                {"Dist Volume", Param(kPedalDistortion, FXDistortion::kVolume), 1, 0.1,
                 [&](Switched& played) { wet(played, kPedalDistortion); }},
                {"EQ High", Param(kPedalEq, FXEq::kHigh), 0, 1,
                 [&](Switched& played) { wet(played, kPedalEq); }},
                {"Reverb Width", Param(kPedalReverb, FXReverb::kWidth), 0, 1,
                 [&](Switched& played) { wet(played, kPedalReverb); }},
                {"fader", ParamIndex::RoutingMatrixParam(kPedalEq, 0), 1, 0.2, [](Switched&) {}},
                {"fader from 0", ParamIndex::RoutingMatrixParam(kPedalEq, 0), 0, 0.01,
                 [](Switched& played) { played.SetGlobal(MixOf(kPedalEq), 0); }}};
  for (const auto& knob : kCases) {
    Switched played(1);
    knob.prepare(played);
    played.synth.HostSetParameter(knob.param, knob.before);
    played.On(45);
    played.Edges(48000);
    const std::vector<double> before = played.Edges(24000);
    played.synth.HostSetParameter(knob.param, knob.after);
    const std::vector<double> after = played.Edges(24000);
    const double usual = std::max(Highest(before, 0, 24000), Highest(after, 12000, 24000));
    EXPECT_LT(Highest(after, 0, 2400), usual + 0.003) << knob.name;
  }
}

// A delay behind a pedal would give back the step that the pedal makes.
TEST(Switching, EchoesDontRepeatIt) {
  for (const auto& [param, type] : {std::pair(kDistortionType, int(FXDistortion::kFuzz)),
                                    {kFilterPedalType, 2},
                                    {kFilterPedalStyle, int(kFilterNinetyDegrees)},
                                    {kDelayType, int(FXDelay::kTape)}}) {
    Switched played(1);
    const auto enter = [&](FxNodeId node) {
      played.SetGlobal(ParamIndex::RoutingMatrixParam(node, 0), 1);
    };
    enter(param == kDistortionType ? kPedalDistortion : kPedalFilter);
    enter(kPedalDelay);
    for (int pedal : {kPedalDistortion, kPedalFilter, kPedalDelay})
      played.SetGlobal(MixOf(pedal), 100);
    played.SetGlobal(Param(kPedalDistortion, FXDistortion::kDrive), 30);
    for (int time : {kParamDelayTime1, kParamDelayTime2}) played.SetGlobal(time, 50);  // ms
    played.On(45);
    const std::vector<double> before = played.Edges(48000);
    played.SetGlobal(param, type);
    const std::vector<double> after = played.Edges(24000);
    const double usual = Highest(before, 24000, 48000) + Highest(after, 14400, 24000);
    EXPECT_LT(Highest(after, 2000, 4000), usual + 0.005) << param;
  }
}

// Opened under a note, a delay takes that in from its middle on.
TEST(Switching, EchoesOfAnOpenedDelayBeginSoftly) {
  Switched played(1);
  played.SetGlobal(MixOf(kPedalDelay), 50);
  for (int time : {kParamDelayTime1, kParamDelayTime2}) played.SetGlobal(time, 50);  // ms
  played.On(45);
  played.Edges(48000);
  played.SetGlobal(ParamIndex::RoutingMatrixParam(kPedalDelay, 0), 1);
  const std::vector<double> after = played.Edges(24000);
  EXPECT_LT(Highest(after, 2000, 4000), Highest(after, 14400, 24000) + 0.005);
}

// Its echoes come two seconds later.
struct Swallowed : Switched {
  std::vector<uint8_t> dry;

  Swallowed() : Switched(1) {
    Set(0, kSlotWaveform, kWaveSine);
    synth.HostSaveState(dry);
    for (int time : {kParamDelayTime1, kParamDelayTime2}) SetGlobal(time, 2000);  // ms
    SetGlobal(MixOf(kPedalDelay), 100);
    Number(1);
    host.Render(4800);
  }
  void Number(bool on) { SetGlobal(ParamIndex::RoutingMatrixParam(kPedalDelay, 0), on); }
};

TEST(Switching, AHeldNoteThatADelaySwallowedComesBackSoftly) {
  for (bool preset : {false, true}) {
    Swallowed played;
    played.On(45);
    played.Edges(8030);
    if (preset)
      played.synth.HostLoadState(played.dry.data(), played.dry.size());
    else
      played.Number(false);
    const std::vector<double> after = played.Edges(4800);
    EXPECT_LT(Highest(after, 0, 480), Highest(after, 2400, 4800) + 0.001) << preset;
  }
}

TEST(Switching, ANoteThatBeginsWithASwitchKeepsItsAttack) {
  for (bool afterAnother : {false, true}) {  // whose key is still held, though its string has died
    Sound sounds[2];
    for (bool switched : {false, true}) {
      Swallowed played;
      played.Set(0, kSlotDecay, 20);
      played.Set(0, kSlotSustain, 0);
      played.Number(false);
      if (afterAnother) played.On(40);
      played.host.Render(48000);
      played.Number(switched);
      played.host.Render(4800);
      played.Number(false);
      played.On(45);
      sounds[switched] = played.host.Render(4800);
    }
    EXPECT_GT(sounds[0].Peak(), 0.01);
    for (size_t i = 0; i < 4800; ++i)
      ASSERT_NEAR(sounds[1].channels[0][i], sounds[0].channels[0][i], 1e-6) << i;
  }
}

// Where nothing breaks off, what a delay takes in goes on as it was.
TEST(Switching, EchoesOfATurnedMixAreClean) {
  for (int param : {MixOf(kPedalDelay), MixOf(kPedalReverb)}) {
    Switched played(1);
    for (FxNodeId node : {kPedalDelay, kPedalReverb}) {
      played.SetGlobal(ParamIndex::RoutingMatrixParam(node, 0), 1);
    }
    played.SetGlobal(MixOf(kPedalDelay), 50);
    for (int time : {kParamDelayTime1, kParamDelayTime2}) played.SetGlobal(time, 50);  // ms
    played.On(81);
    const std::vector<double> before = played.Edges(48000);
    played.SetGlobal(param, param == MixOf(kPedalDelay) ? 100 : 30);
    const std::vector<double> after = played.Edges(24000);
    const double usual = std::max(Highest(before, 24000, 48000), Highest(after, 14400, 24000));
    EXPECT_LT(Highest(after, 2000, 4000), usual + 0.001) << param;
  }
}

// The fingers don't leave together.
TEST(Switching, ChordsOfAModulatorEndSoftly) {
  Switched played(1);
  played.Set(1, kSlotOscOn, 1);
  played.Set(1, kSlotSendTo, 1);
  played.Set(1, kSlotBlend, kBlendMultiply);
  for (int o : {0, 1}) played.Set(o, kSlotRelease, 2000);
  played.SetGlobal(ParamIndex::RoutingMatrixParam(kPedalEq, 1), 1);
  for (int key : {45, 52}) played.On(key);
  played.Edges(48000);
  played.Off(45);
  const std::vector<double> before = played.Edges(4800);
  played.Off(52);
  EXPECT_LT(Highest(played.Edges(4800), 0, 480), Highest(before, 480, 4800) + 0.001);
}

// It hears another note of the oscillator that moves it then.
TEST(Switching, ALegatoNoteMovedByAnotherOscillatorGoesOn) {
  Switched played(1);
  played.Set(1, kSlotOscOn, 1);
  played.Set(1, kSlotVolume, 10);
  played.Set(0, kSlotLegato, 1);
  for (int o : {0, 1}) {
    played.Set(o, kSlotSplitOn, 1);
    played.Set(o, o == 0 ? kSlotSplitHigh : kSlotSplitLow, 50 + o);
  }
  ToggleLink(played.synth, kSourceOscillator + 1, ParamIndex::Block(0, kSlotVolume));
  played.On(45);
  played.On(69);
  played.Edges(48000);
  const std::vector<double> before = played.Edges(4800);
  played.On(74);
  EXPECT_LT(Highest(played.Edges(4800), 0, 480), Highest(before, 0, 4800) + 0.003);
}

TEST(Switching, WhatChangesNoSoundIsNotHeard) {
  Sound unchanged;
  const std::function<void(Switched&)> kChanges[] = {
      [](Switched&) {},
      [](Switched& played) {  // the macro rests
        ToggleLink(played.synth, kSourceMacro, ParamIndex::Block(0, kSlotVolume));
      },
      [](Switched& played) { played.Set(0, kSlotFilterEnvAmount, 100); },  // of no filter
      [](Switched& played) { played.Set(0, LfoSlot(0, kLfoWave), kLfoSquare); }};
  for (const auto& change : kChanges) {
    Switched played(1);
    played.On(45);
    played.host.Render(24000);
    change(played);
    const Sound sound = played.host.Render(4800);
    if (unchanged.channels.empty()) unchanged = sound;
    EXPECT_EQ(sound.channels, unchanged.channels);
  }
}

}  // namespace
}  // namespace zarvine
