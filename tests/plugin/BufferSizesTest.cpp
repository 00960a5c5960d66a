// The same music sounds the same in buffers of any size.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "dsp/MultiModeFilter.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/GlobalLinks.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

// Sets parameters in their own units.
struct Knobs {
  Zarvine& synth;
  void operator()(int param, double value) const {
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  }
  void operator()(int oscillator, int slot, double value) const {
    (*this)(ParamIndex::Block(oscillator, slot), value);
  }
};

// `play` makes an instrument and returns what it plays in buffers of so many frames.
template <typename Play>
void ExpectTheSame(const Play& play, double tolerance = 1e-5) {
  const std::vector<double> small = play(32), large = play(4096);
  ASSERT_EQ(small.size(), large.size());
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], tolerance) << i;
}

// Arpeggiator, chorus, reverb, macros and the master's cutoff all have clocks of their own.
TEST(Buffers, OfAnySizeSoundTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    set(ParamIndex::Block(0, kSlotWaveform), kWaveSawUp);
    set(ParamIndex::Block(0, kSlotFilterType), 1);
    set(ParamIndex::Block(0, kSlotCutoff), 900);
    set(ParamIndex::Block(0, kSlotArpOn), 1);
    set(ParamIndex::Block(0, kSlotArpRate), 8);
    set(ParamIndex::Block(0, kSlotStepJoint + 1), 1);
    set(ParamIndex::Block(0, kSlotStepPitch + 2), 7);
    for (FxNodeId node : {kPedalChorus, kPedalReverb})
      set(ParamIndex::RoutingMatrixParam(node, 0), 1);
    set(2247, 50);  // "Chorus Mix"
    set(kParamReverbMix, 40);
    SetLinkDepth(synth, kSourceMacro, kSlotPhase, 0.5);
    host.Render(256);  // takes the link over
    host.Automate(kParamMasterCutoff, 0.7, 4096);
    host.Automate(kParamMacro, 0.8, 3 * 4096);
    for (int i = 0; i < 4; ++i) host.Note(48 + 5 * i, 100, 1000 + 7000 * i, 9000);
    return host.Render(10 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// What steps of an arpeggiator move changes at their frames.
TEST(Buffers, OfAnySizeModulateByStepsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    ZarvineDSP& engine = host.Make<Zarvine>().engines[0];
    engine.SetParam(kSlotFilterType, 1);
    engine.SetParam(kSlotArpOn, 1);
    engine.SetParam(kSlotArpRate, 8);
    engine.arpeggiator.settings.stepVelocity[1] = 0.4;
    engine.modulation.depths.own[kOwnArpVelocity][kSlotCutoff] = -0.6;
    engine.modulation.routesDirty = true;
    host.Note(60, 100, 1000);
    return host.Render(5 * 4096, size).channels[0];
  };
  ExpectTheSame(play, 1e-6);
}

// Curves move the cutoff and a macro at frames of the song; each note takes the LFO up where it is.
// Bends begin at their own frames.
TEST(Buffers, OfAnySizePlayASongTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    set(kSlotWaveform, kWaveSawUp);
    set(kSlotFilterType, 1);
    set(LfoSlot(0, kLfoRate), 3);
    set(LfoSlot(0, kLfoGain), 100);
    set(LfoSlot(0, kLfoRetrigger), kLfoRetrigPRate);
    synth.engines[0].modulation.depths.own[kOwnLfo][kSlotVolume] = 0.3;
    synth.engines[0].UpdateLfoActive(0);
    ProjectSnapshot song;
    song.length = 4;
    AutomationLane lane;
    lane.target = kSlotCutoff;
    lane.points = {{.beat = 0, .value = 0.2f}, {.beat = 2, .value = 0.9f}};
    song.tracks[0].lanes = {lane};
    lane.target = kParamMacro;
    song.tracks[kGlobalTrack].lanes = {lane};
    synth.engines[0].modulation.depths.shared[kSharedMacro][kSlotCutoff] = 0.2;
    synth.SubmitProject(song, 0);
    synth.SetSequencerPlaying(true, 0);
    for (int i = 0; i < 4; ++i) host.Note(48 + 5 * i, 100, 1000 + 7000 * i, 9000);
    for (int bend : {80, 127, 30}) host.Midi({0, 0xE0, 0, uint8_t(bend)}, 130 * bend);
    return host.Render(10 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// The player holds keys that the arrangement plays, too, and chords glide into one another.
TEST(Buffers, OfAnySizePlayKeysInOneOrder) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    set(kSlotRetrigger, 1);
    set(kSlotSmartGlide, 1);
    set(kSlotAlwaysGlide, 1);
    set(kSlotGlissando, 0.2);
    ProjectSnapshot song;
    song.length = 4;
    song.tracks[0].items.resize(1);
    song.tracks[0].items[0].length = 4;
    for (int i = 0; i < 6; ++i)
      song.tracks[0].items[0].notes.push_back(
          {.start = 0.13f * i, .length = 0.2f, .pitch = 60 + i});
    synth.SubmitProject(song, 0);
    synth.SetSequencerPlaying(true, 0);
    for (int i = 0; i < 6; ++i) host.Note(65 - i, 100, 1000 + 2100 * i, 3000);
    return host.Render(5 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// MPE bends a note of its own, which glides meanwhile, and a crusher counts from the note on.
TEST(Buffers, OfAnySizeBendAndCrushTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    synth.HostSetParameter(kSlotWaveform, synth.GetParam(kSlotWaveform)->Normalize(kWaveSawUp));
    synth.ArrangePedals({{kPedalBitcrusher}});
    synth.HostSetParameter(ParamIndex::RoutingMatrixParam(kPedalBitcrusher, 0), 1);
    synth.HostSetParameter(2226, 0.2);  // "Bit Redux"
    synth.HostSetParameter(2229, 0.5);  // "Bit Mix"
    synth.HostSetParameter(kSlotGlissando, 0.3);
    SetLinkDepth(synth, kSourcePitchBend, kSlotPhase, 0.5);
    host.Render(256);  // takes the link over
    host.Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 2, 50, 100), 500);
    host.Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 3, 60, 100), 1000);
    for (int t = 3000; t < 9000; t += 700) {
      host.Midi(IMidiMsg::Make(IMidiMsg::kPitchBend, 3, 0, 64 + t / 700), t);
      host.Midi(IMidiMsg::Make(IMidiMsg::kController, 3, 74, t / 100), t + 300);
    }
    return host.Render(3 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// Links take their values at frames of the song, also to what isn't followed from frame to frame.
TEST(Buffers, OfAnySizeFollowLinksTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    set(kSlotRetrigger, 1);
    set(kSlotFilterType, 1);
    set(kSlotCutoff, 2000);
    set(kSlotResonance, 30);
    set(kParamMacro, 60);
    const int lfo = kSourceLfo, macro = kSourceMacro;
    SetLinkDepth(synth, lfo, kSlotRelease, 0.1);
    SetLinkDepth(synth, lfo, kSlotResonance, 0.3);
    SetLinkDepth(synth, lfo, LfoSlot(1, kLfoRate), 0.2);
    SetLinkDepth(synth, lfo + 1, kSlotPan, 0.5);
    set(LfoSlot(2, kLfoGain), 100);
    SetLinkDepth(synth, lfo + 2, kSlotLfoStartPhase + 1, 0.3);
    SetLinkDepth(synth, macro, kSlotPulseWidth, 0.4);
    SetLinkDepth(synth, kSourceModWheel, kSlotCutoff, 0.2);
    set(ParamIndex::RoutingMatrixParam(kPedalChorus, 0), 1);
    SetLinkDepth(synth, lfo, 2247, 0.3);  // "Chorus Mix"
    for (int slot : {kSlotOscOn, kSlotRetrigger, kSlotSendTo}) set(ParamIndex::Block(1, slot), 1);
    set(ParamIndex::Block(1, kSlotBlend), 4);
    SetLinkDepth(synth, lfo + 1, ParamIndex::Block(1, kSlotBlend), 0.05);
    host.Render(256);  // takes the links over
    for (int i = 0; i < 4; ++i) host.Note(48 + 9 * i, 100, 1000 + 5000 * i, 4000);
    for (int wheel : {40, 90, 127}) host.Midi({0, 0xB0, 1, uint8_t(wheel)}, 110 * wheel);
    return host.Render(7 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// Each step restarts the LFO that triggers the steps; another arpeggiator follows them, and keys
// take it back to its first one.
TEST(Buffers, OfAnySizeTriggerStepsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    set(ParamIndex::Block(1, kSlotOscOn), 1);
    for (int o : {0, 1}) {
      set(ParamIndex::Block(o, kSlotRetrigger), 1);
      set(ParamIndex::Block(o, kSlotArpOn), 1);
      set(ParamIndex::Block(o, kSlotStepPitch + 1), 7);
      set(ParamIndex::Block(o, kSlotStepVelocity + 1), 0.2);
    }
    set(ParamIndex::Block(1, kSlotArpRetrigger), kArpKeyReset);
    SetLinkDepth(synth, kSourceArp + 3 + 2, ParamIndex::Block(1, kSlotTune), 0.5);  // velocity
    set(LfoSlot(0, kLfoRate), 9);
    set(LfoSlot(0, kLfoRetrigger), kLfoRetrig);
    set(LfoSlot(0, kLfoWave), kLfoSawDown);
    SetLinkDepth(synth, kSourceLfo, ParamIndex::PerOscStepTrigger(0), -0.9);
    SetLinkDepth(synth, kSourceArpStep, ParamIndex::PerOscStepTrigger(1), 0.9);
    host.Render(256);  // takes the links over
    for (int key = 0; key < 5; ++key) host.Note(60 + key, 100, 1000 + 3500 * key);
    return host.Render(5 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// An arpeggiator whose steps select its steps still plays notes that can be heard, and an LFO of
// theirs opens another oscillator's filter, whose notes are other ones.
TEST(Buffers, OfAnySizeTriggerThemselvesTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    set(kSlotRetrigger, 1);
    set(kSlotArpOn, 1);
    set(kSlotArpType, kArpUnlocked);
    set(kSlotStepPitch + 3, 7);
    set(LfoSlot(0, kLfoRetrigger), kLfoRetrigPRate);
    set(LfoSlot(0, kLfoGain), 100);
    SetLinkDepth(synth, kSourceArpStep, ParamIndex::PerOscStepTrigger(0), 0.6);
    for (int slot : {kSlotOscOn, kSlotRetrigger, kSlotFilterType}) {
      set(ParamIndex::Block(1, slot), 1);
    }
    set(ParamIndex::Block(1, kSlotCutoff), 700);
    SetLinkDepth(synth, kSourceLfo, kParamMacro, 0.9);
    SetLinkDepth(synth, kSourceMacro, ParamIndex::Block(1, kSlotCutoff), 0.9);
    host.Render(256);  // takes the links over
    for (int i = 0; i < 3; ++i) host.Note(60 + 5 * i, 100, 1000 + 3001 * i, 5000);
    const std::vector<double> sound = host.Render(4 * 4096, size).channels[0];
    EXPECT_GT(*std::max_element(sound.begin(), sound.end()), 0.1);
    return sound;
  };
  ExpectTheSame(play);
}

// A wheel moves the volume by a hair and comes to rest anywhere in a buffer.
TEST(Buffers, OfAnySizeComeToRestTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    synth.HostSetParameter(kSlotRetrigger, 1);
    SetLinkDepth(synth, kSourceModWheel, kSlotVolume, 0.1);
    host.Render(256);  // takes the link over
    host.Note(72, 100, 1000);
    for (int i = 1; i < 8; ++i) host.Midi({0, 0xB0, 1, uint8_t(i % 2)}, 2000 + 401 * i);
    return host.Render(2 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// The master's cutoff arrives, and a wheel's way to a filter's key track ends, anywhere in a
// buffer. The filter rings loudly, and an LFO moves it.
TEST(Buffers, OfAnySizeLetFiltersComeToRestTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    set(kSlotRetrigger, 1);
    set(kSlotWaveform, kWaveSawDown);
    set(kSlotFilterType, kFilterHighPass);
    set(kSlotFilterStyle, kFilterStateVariable);
    set(kSlotResonance, 100);
    SetLinkDepth(synth, kSourceLfo, kSlotCutoff, 0.5);
    SetLinkDepth(synth, kSourceModWheel, kSlotFilterKeyTrack, 0.02);
    host.Render(256);  // takes the links over
    host.Note(72, 100, 1000);
    host.Automate(kParamMasterCutoff, 0.7, 4096);
    for (int i = 0; i < 8; ++i) host.Midi({0, 0xB0, 1, uint8_t(10 * i)}, 2000 + 1401 * i);
    return host.Render(7 * 4096, size).channels[0];
  };
  ExpectTheSame(play, 1e-9);
}

// The vocoder's bands follow each key from its own frame on.
TEST(Buffers, OfAnySizeSpeakTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    for (int slot : {kSlotRetrigger, kSlotVocoder, kSlotVocTrack}) synth.HostSetParameter(slot, 1);
    synth.HostSetParameter(kSlotWaveform, synth.GetParam(kSlotWaveform)->Normalize(kWaveSawUp));
    Sound voice;
    voice.channels.assign(2, std::vector<double>(3 * 4096));
    for (size_t i = 0; i < voice.channels[0].size(); ++i) {
      voice.channels[0][i] = voice.channels[1][i] = std::sin(double(i) * 0.04) * 0.5;
    }
    host.Input(voice);
    host.Note(48, 100, 1000, 4000);
    host.Note(60, 100, 5000, 4000);
    return host.Render(3 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// A modulator ends before the note that it modulates; legato notes glide to another velocity.
TEST(Buffers, OfAnySizeEndModulatorsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    set(0, kSlotRetrigger, 1);
    set(0, kSlotLegato, 1);
    set(0, kSlotRelease, 500);
    set(1, kSlotOscOn, 1);
    set(1, kSlotRetrigger, 1);
    set(1, kSlotSendTo, 1);
    set(1, kSlotAfm, 1);
    SetLinkDepth(synth, kSourceVelocity, kSlotOctave, 0.2);
    host.Render(256);  // takes the link over
    host.Note(60, 120, 1000, 3000);
    host.Note(64, 30, 3000, 3000);
    return host.Render(5 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// A modulator blends in through a pedal and ends before the sine that it blends into; the same with
// an arpeggiator that an LFO steps.
TEST(Buffers, OfAnySizeEndBlendsTheSame) {
  for (bool steps : {false, true}) {
    const auto play = [steps](int size) {
      TestHost host;
      Zarvine& synth = host.Make<Zarvine>();
      const Knobs set{synth};
      for (int o : {0, 1}) {
        set(o, kSlotOscOn, 1);
        set(o, kSlotRetrigger, 1);
      }
      set(0, kSlotRelease, 500);
      set(0, kSlotFilterType, 1);
      set(0, kSlotFilterStyle, kFilterNinetyDegrees);
      set(ParamIndex::RoutingMatrixParam(kPedalDelay, 1), 1);
      set(1, kSlotSendTo, 1);
      set(1, kSlotBlend, 20);
      set(1, kSlotArpOn, steps);
      set(1, LfoSlot(3, kLfoWave), 1);
      synth.HostSetParameter(ParamIndex::Block(1, LfoSlot(3, kLfoRate)), 0.2582);
      SetLinkDepth(synth, kSourceLfo + 7, ParamIndex::PerOscStepTrigger(1), 0.321);
      host.Note(57, 92, 1263, 2681);
      return host.Render(7 * 4096, size).channels[0];
    };
    SCOPED_TRACE(steps);
    ExpectTheSame(play);
  }
}

// Oscillators begin in a pedal that they share, go on apart, and are soloed for a while.
TEST(Buffers, OfAnySizeSharePedalsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    for (int o : {0, 1}) {
      set(o, kSlotOscOn, 1);
      set(o, kSlotRetrigger, 1);
      set(ParamIndex::RoutingMatrixParam(kPedalChorus, o), 1);
    }
    set(1, kSlotWaveform, kWaveSawUp);
    synth.ArrangePedals({{kPedalChorus}, {kPedalDistortion}});
    set(ParamIndex::RoutingMatrixParam(kPedalDistortion, 1), 1);
    set(2219, 50);  // "Dist Drive"
    set(2224, 80);  // "Dist Mix"
    set(2247, 50);  // "Chorus Mix"
    host.Note(57, 100, 1263, 20000);
    host.Automate(ParamIndex::Block(0, kSlotSolo), 1, 4096);
    host.Automate(ParamIndex::Block(0, kSlotSolo), 0, 2 * 4096);
    return host.Render(4 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// An arpeggiator glides to another rate.
TEST(Buffers, OfAnySizeCatchUpWithTheSongTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    synth.HostSetParameter(kSlotArpOn, 1);
    host.Automate(kSlotArpRate, 0.75, 4096);
    host.Note(57, 100, 1263);
    return host.Render(8 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// A modulator's chorus rests between two notes; the modulator is switched off under the second.
TEST(Buffers, OfAnySizeRestModulatorsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    for (int o : {0, 1}) {
      set(o, kSlotOscOn, 1);
      set(o, kSlotRetrigger, 1);
      set(o, kSlotRelease, 10);
    }
    set(1, kSlotSendTo, 1);
    set(1, kSlotAfm, 1);
    set(ParamIndex::RoutingMatrixParam(kPedalChorus, 1), 1);
    set(2247, 65);  // "Chorus Mix"
    host.Note(42, 100, 100, 500);
    host.Note(66, 100, 3500, 12000);
    host.Automate(ParamIndex::Block(1, kSlotOscOn), 0, 2 * 4096);
    return host.Render(4 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// An LFO takes a filter's mix to 0 and back and chooses the delay's type, also for a modulator; an
// oscillator's sound moves another mix; a crusher holds unevenly.
TEST(Buffers, OfAnySizeSwitchPedalsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const Knobs set{synth};
    for (int o : {0, 1}) {
      set(ParamIndex::Block(o, kSlotOscOn), 1);
      set(ParamIndex::Block(o, kSlotRetrigger), 1);
    }
    set(ParamIndex::Block(1, kSlotSendTo), 1);
    set(ParamIndex::Block(1, kSlotAm), 1);
    synth.ArrangePedals({{kPedalBitcrusher}, {kPedalFilter}, {kPedalDelay}});
    set(2226, 8);   // "Bit Redux"
    set(2227, 80);  // "Bit Jitter"
    set(2229, 50);  // "Bit Mix"
    set(kParamDelayMix, 40);
    for (FxNodeId node : {kPedalBitcrusher, kPedalFilter, kPedalDelay}) {
      for (int o : {0, 1}) set(ParamIndex::RoutingMatrixParam(node, o), 1);
    }
    SetLinkDepth(synth, kSourceLfo, 2252, 0.8);  // "FX Filter Mix"
    SetLinkDepth(synth, kSourceLfo, 2258, 0.6);  // "Delay Type"
    SetLinkDepth(synth, kSourceOscillator, 2229, 0.5);
    host.Render(256);  // takes the links over
    for (int i = 0; i < 3; ++i) host.Note(48 + 9 * i, 100, 1000 + 7000 * i, 6000);
    return host.Render(7 * 4096, size).channels[0];
  };
  ExpectTheSame(play);
}

// Notes of an arpeggiator or a legato find those that modulate them at their own frame, and steps
// faster than any buffer keep their pitches.
TEST(Buffers, OfAnySizeMatchNotesTheSame) {
  struct Setting {
    int oscillator, slot;
    double value;
  };
  const std::vector<Setting> patches[] = {
      {{1, kSlotAfm, 1}, {0, kSlotArpOn, 1}, {0, kSlotArpRate, 20}},
      {{1, kSlotAm, 1}, {1, kSlotLegato, 1}},
      {{1, kSlotBlend, 8}, {0, kSlotLegato, 1}},
      {{1, kSlotAm, 1},
       {1, kSlotLegato, 1},
       {1, kSlotRelease, 300},
       {1, kSlotArpOn, 1},
       {1, kSlotArpRate, 40},
       {1, kSlotStepGate, 0.3}},
      {{0, kSlotArpOn, 1}, {0, kSlotArpRate, 100}, {0, kSlotStepPitch, 7}},
  };
  for (const auto& patch : patches) {
    const auto play = [&](int size) {
      TestHost host;
      Zarvine& synth = host.Make<Zarvine>();
      const Knobs set{synth};
      for (int o : {0, 1}) {
        set(o, kSlotOscOn, 1);
        set(o, kSlotRetrigger, 1);
        set(o, kSlotRelease, o == 0 ? 300 : 0);
      }
      set(1, kSlotSendTo, 1);
      for (const auto [oscillator, slot, value] : patch) set(oscillator, slot, value);
      host.Render(256);
      host.Note(60, 120, 1000, 9000);
      host.Note(64, 100, 4000, 1500);
      host.Note(55, 90, 7000, 8000);
      return host.Render(5 * 4096, size).channels[0];
    };
    SCOPED_TRACE(&patch - patches);
    ExpectTheSame(play);
  }
}

// Steps draw their lengths, and their notes only while a macro wants these to vary; a knob turned
// between two steps holds for the next one.
TEST(Buffers, OfAnySizeVaryStepsTheSame) {
  const int macro = kSourceMacro + 4, randomNote = ParamIndex::PerOscArpRandom(0, 1);
  for (const double knobMoves : {0.0, 0.4}) {
    const auto play = [&](int size) {
      TestHost host;
      Zarvine& synth = host.Make<Zarvine>();
      const Knobs set{synth};
      for (int slot : {kSlotRetrigger, kSlotArpOn}) set(slot, 1);
      set(kSlotRelease, 0);
      set(kSlotArpSync, 0);
      set(kSlotArpRate, 40);
      set(kSlotArpRetrigger, kArpKeyReset);
      for (int step = 0; step < kArpSteps; ++step) set(kSlotStepGate + step, 0.5);
      if (knobMoves == 0) {
        set(ParamIndex::PerOscArpRandom(0, 2), 20);
        SetLinkDepth(synth, kSourceLfo, kParamMacro + 4, 0.3);
        SetLinkDepth(synth, macro, randomNote, 0.4);
      }
      host.Render(256);  // takes the links over
      host.Note(55, 100, 1000);
      for (int i = 1; i < 10; ++i)
        host.Automate(kSlotPulseWidth, 0.5 + knobMoves * (i % 2), 4096 * i);
      return host.Render(10 * 4096, size).channels[0];
    };
    SCOPED_TRACE(knobMoves);
    ExpectTheSame(play);
  }
}

}  // namespace
}  // namespace zarvine
