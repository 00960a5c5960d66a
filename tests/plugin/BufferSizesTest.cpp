// The same music sounds the same in buffers of any size.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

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

// One performance: an instrument, and how it is played.
struct Take : TestHost {
  Zarvine& synth = Make<Zarvine>();

  void Set(int param, double value) const {  // in its own unit
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  }
  void Set(int oscillator, int slot, double value) const {
    Set(ParamIndex::Block(oscillator, slot), value);
  }
  // The first ones. Their waves begin with each note.
  void SwitchOn(int oscillators) const {
    for (int o = 0; o < oscillators; ++o) {
      for (int slot : {kSlotOscOn, kSlotRetrigger}) Set(o, slot, 1);
    }
  }
  void Link(int source, int target, double depth) const {
    SetLinkDepth(synth, source, target, depth);
  }
  void Light(FxNodeId pedal, std::initializer_list<int> oscillators) const {
    for (int o : oscillators) Set(ParamIndex::RoutingMatrixParam(pedal, o), 1);
  }
  void TakeLinksOver() { Render(256); }
};

constexpr int kLargest = 4096;  // frames

// Sets the instrument up and gives it its notes.
using Play = std::function<void(Take&)>;

// So many of the largest buffers, rendered in those of `size`.
std::vector<double> Render(int buffers, const Play& play, int size) {
  Take take;
  play(take);
  return take.Render(buffers * kLargest, size).channels[0];
}

void ExpectNear(const std::vector<double>& a, const std::vector<double>& b, double tolerance) {
  EXPECT_GT(*std::max_element(b.begin(), b.end()), 0.1);
  for (size_t i = 0; i < b.size(); ++i) ASSERT_NEAR(a[i], b[i], tolerance) << i;
}

void ExpectTheSame(int buffers, const Play& play, double tolerance = 1e-5) {
  ExpectNear(Render(buffers, play, 32), Render(buffers, play, kLargest), tolerance);
}

// Arpeggiator, chorus, reverb, macros and the master's cutoff all have clocks of their own.
TEST(Buffers, OfAnySizeSoundTheSame) {
  ExpectTheSame(10, [](Take& take) {
    take.Set(0, kSlotWaveform, kWaveSawUp);
    take.Set(0, kSlotFilterType, 1);
    take.Set(0, kSlotCutoff, 900);
    take.Set(0, kSlotArpOn, 1);
    take.Set(0, kSlotArpRate, 8);
    take.Set(0, kSlotStepJoint + 1, 1);
    take.Set(0, kSlotStepPitch + 2, 7);
    for (FxNodeId pedal : {kPedalChorus, kPedalReverb}) take.Light(pedal, {0});
    take.Set(2247, 50);  // "Chorus Mix"
    take.Set(kParamReverbMix, 40);
    take.Link(kSourceMacro, kSlotPhase, 0.5);
    take.TakeLinksOver();
    take.Automate(kParamMasterCutoff, 0.7, 4096);
    take.Automate(kParamMacro, 0.8, 3 * 4096);
    for (int i = 0; i < 4; ++i) take.Note(48 + 5 * i, 100, 1000 + 7000 * i, 9000);
  });
}

// A crusher that is turned down is heard until it has faded.
TEST(Buffers, OfAnySizeFadeTheCrusherOutTheSame) {
  ExpectTheSame(
      2,
      [](Take& take) {
        take.Set(0, kSlotFxOn, 1);
        take.Set(0, kSlotCrushMix, 100);
        take.Set(0, kSlotRateReduction, 20);
        take.TakeLinksOver();
        take.Note(72, 100, 0);
        take.Automate(kSlotCrushMix, 0, 4096);
      },
      1e-6);
}

// What steps of an arpeggiator move changes at their frames.
TEST(Buffers, OfAnySizeModulateByStepsTheSame) {
  ExpectTheSame(
      5,
      [](Take& take) {
        ZarvineDSP& engine = take.synth.engines[0];
        engine.SetParam(kSlotFilterType, 1);
        engine.SetParam(kSlotArpOn, 1);
        engine.SetParam(kSlotArpRate, 8);
        engine.arpeggiator.settings.stepVelocity[1] = 0.4;
        engine.modulation.depths.own[kOwnArpVelocity][kSlotCutoff] = -0.6;
        engine.modulation.routesDirty = true;
        take.Note(60, 100, 1000);
      },
      1e-6);
}

// A single voice returns to a key that is still held, and takes that key's decay with it.
TEST(Buffers, OfAnySizeReturnToAHeldKeyTheSame) {
  ExpectTheSame(
      4,
      [](Take& take) {
        take.SwitchOn(1);
        take.Set(kParamPolyphony, 1);
        take.Link(kSourceKeytrack, kSlotDecay, 0.627);
        take.TakeLinksOver();
        take.Note(37, 93, 100, 20000);
        take.Note(59, 22, 3003, 7107);
      },
      1e-6);
}

// Curves move the cutoff and a macro at frames of the song; each note takes the LFO up where it is.
// Bends begin at their own frames.
TEST(Buffers, OfAnySizePlayASongTheSame) {
  ExpectTheSame(10, [](Take& take) {
    take.Set(kSlotWaveform, kWaveSawUp);
    take.Set(kSlotFilterType, 1);
    take.Set(LfoSlot(0, kLfoRate), 3);
    take.Set(LfoSlot(0, kLfoGain), 100);
    take.Set(LfoSlot(0, kLfoRetrigger), kLfoRetrigPRate);
    take.synth.engines[0].modulation.depths.own[kOwnLfo][kSlotVolume] = 0.3;
    take.synth.engines[0].UpdateLfoActive(0);
    ProjectSnapshot song;
    song.length = 4;
    AutomationLane lane;
    lane.target = kSlotCutoff;
    lane.points = {{.beat = 0, .value = 0.2f}, {.beat = 2, .value = 0.9f}};
    song.tracks[0].lanes = {lane};
    lane.target = kParamMacro;
    song.tracks[kGlobalTrack].lanes = {lane};
    take.synth.engines[0].modulation.depths.shared[kSharedMacro][kSlotCutoff] = 0.2;
    take.synth.SubmitProject(song, 0);
    take.synth.SetSequencerPlaying(true, 0);
    for (int i = 0; i < 4; ++i) take.Note(48 + 5 * i, 100, 1000 + 7000 * i, 9000);
    for (int bend : {80, 127, 30}) take.Midi({0, 0xE0, 0, uint8_t(bend)}, 130 * bend);
  });
}

// The player holds keys that the arrangement plays, too, and chords glide into one another.
TEST(Buffers, OfAnySizePlayKeysInOneOrder) {
  ExpectTheSame(5, [](Take& take) {
    take.SwitchOn(1);
    take.Set(kSlotSmartGlide, 1);
    take.Set(kSlotAlwaysGlide, 1);
    take.Set(kSlotGlissando, 400);
    ProjectSnapshot song;
    song.length = 4;
    song.tracks[0].items.resize(1);
    song.tracks[0].items[0].length = 4;
    for (int i = 0; i < 6; ++i)
      song.tracks[0].items[0].notes.push_back(
          {.start = 0.13f * i, .length = 0.2f, .pitch = 60 + i});
    take.synth.SubmitProject(song, 0);
    take.synth.SetSequencerPlaying(true, 0);
    for (int i = 0; i < 6; ++i) take.Note(65 - i, 100, 1000 + 2100 * i, 3000);
  });
}

// MPE bends a note of its own, which glides meanwhile, and a crusher counts from the note on.
TEST(Buffers, OfAnySizeBendAndCrushTheSame) {
  ExpectTheSame(3, [](Take& take) {
    take.Set(kSlotWaveform, kWaveSawUp);
    take.synth.ArrangePedals({{kPedalBitcrusher}});
    take.Light(kPedalBitcrusher, {0});
    take.Set(2226, 20.8);  // "Bit Redux"
    take.Set(2229, 50);    // "Bit Mix"
    take.Set(kSlotGlissando, 600);
    take.Link(kSourcePitchBend, kSlotPhase, 0.5);
    take.TakeLinksOver();
    take.Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 2, 50, 100), 500);
    take.Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 3, 60, 100), 1000);
    for (int t = 3000; t < 9000; t += 700) {
      take.Midi(IMidiMsg::Make(IMidiMsg::kPitchBend, 3, 0, 64 + t / 700), t);
      take.Midi(IMidiMsg::Make(IMidiMsg::kController, 3, 74, t / 100), t + 300);
    }
  });
}

// Its tone control begins to follow the sound with the step in which the mix leaves 0.
TEST(Buffers, OfAnySizeMixDistortionInTheSame) {
  ExpectTheSame(
      4,
      [](Take& take) {
        take.SwitchOn(1);
        take.Set(kSlotFxOn, 1);
        take.Set(kSlotFxBias, 50);
        take.Set(kSlotFxTone, 0.2);
        take.Set(kSlotFxMix, 0);
        take.Automate(kSlotFxMix, 0.2, 2 * kLargest);
        take.Note(50, 100, 1111);
      },
      1e-6);
}

// Links take their values at frames of the song, also to what isn't followed from frame to frame.
TEST(Buffers, OfAnySizeFollowLinksTheSame) {
  ExpectTheSame(7, [](Take& take) {
    take.SwitchOn(2);
    take.Set(kSlotFilterType, 1);
    take.Set(kSlotCutoff, 2000);
    take.Set(kSlotResonance, 30);
    take.Set(kParamMacro, 60);
    const int lfo = kSourceLfo, macro = kSourceMacro;
    take.Link(lfo, kSlotRelease, 0.1);
    take.Link(lfo, kSlotResonance, 0.3);
    take.Link(lfo, LfoSlot(1, kLfoRate), 0.2);
    take.Link(lfo + 1, kSlotPan, 0.5);
    take.Set(LfoSlot(2, kLfoGain), 100);
    take.Link(lfo + 2, kSlotLfoStartPhase + 1, 0.3);
    take.Link(macro, kSlotPulseWidth, 0.4);
    take.Link(kSourceModWheel, kSlotCutoff, 0.2);
    take.Light(kPedalChorus, {0});
    take.Link(lfo, 2247, 0.3);  // "Chorus Mix"
    take.Set(1, kSlotSendTo, 1);
    take.Set(1, kSlotBlend, 4);
    take.Link(lfo + 1, ParamIndex::Block(1, kSlotBlend), 0.05);
    take.TakeLinksOver();
    for (int i = 0; i < 4; ++i) take.Note(48 + 9 * i, 100, 1000 + 5000 * i, 4000);
    for (int wheel : {40, 90, 127}) take.Midi({0, 0xB0, 1, uint8_t(wheel)}, 110 * wheel);
  });
}

// A macro is turned while an LFO moves the same gain.
TEST(Buffers, OfAnySizeTurnLfosTheSame) {
  ExpectTheSame(20, [](Take& take) {
    take.SwitchOn(1);
    take.Link(kSourceLfo, kSlotVolume, 0.6);
    take.Link(kSourceLfo + 1, LfoSlot(0, kLfoGain), -0.8);
    take.Link(kSourceMacro, LfoSlot(0, kLfoGain), 0.3);
    take.Set(LfoSlot(1, kLfoRate), 8);
    take.TakeLinksOver();
    take.Note(60, 100, 1000);
    for (int i = 0; i < 5; ++i) take.Automate(kParamMacro, i % 2 ? 0.1 * i : 0.9, 4 * i * kLargest);
  });
}

// One that moves the unison is switched shortly before it would take another step.
TEST(Buffers, OfAnySizeSwitchLfosTheSame) {
  ExpectTheSame(6, [](Take& take) {
    take.SwitchOn(1);
    take.Link(kSourceLfo, kSlotUnison, 0.1);
    take.Set(LfoSlot(0, kLfoRate), 20);
    take.Render(200);
    take.Note(60, 100, 1000);
    for (int i = 1; i < 6; ++i) take.Automate(LfoSlot(0, kLfoSync), i % 2, i * kLargest);
  });
}

// Each step restarts the LFO that triggers the steps; another arpeggiator follows them, and keys
// take it back to its first one.
TEST(Buffers, OfAnySizeTriggerStepsTheSame) {
  ExpectTheSame(5, [](Take& take) {
    take.SwitchOn(2);
    for (int o : {0, 1}) {
      take.Set(o, kSlotArpOn, 1);
      take.Set(o, kSlotStepPitch + 1, 7);
      take.Set(o, kSlotStepVelocity + 1, 0.2);
    }
    take.Set(1, kSlotArpRetrigger, kArpKeyReset);
    take.Link(kSourceArp + 3 + 2, ParamIndex::Block(1, kSlotTune), 0.5);  // velocity
    take.Set(LfoSlot(0, kLfoRate), 9);
    take.Set(LfoSlot(0, kLfoRetrigger), kLfoRetrig);
    take.Set(LfoSlot(0, kLfoWave), kLfoSawDown);
    take.Link(kSourceLfo, ParamIndex::PerOscStepTrigger(0), -0.9);
    take.Link(kSourceArpStep, ParamIndex::PerOscStepTrigger(1), 0.9);
    take.TakeLinksOver();
    for (int key = 0; key < 5; ++key) take.Note(60 + key, 100, 1000 + 3500 * key);
  });
}

// An arpeggiator whose steps select its steps still plays notes that can be heard, and an LFO of
// theirs opens another oscillator's filter, whose notes are other ones.
TEST(Buffers, OfAnySizeTriggerThemselvesTheSame) {
  ExpectTheSame(4, [](Take& take) {
    take.SwitchOn(2);
    take.Set(kSlotArpOn, 1);
    take.Set(kSlotArpType, kArpUnlocked);
    take.Set(kSlotStepPitch + 3, 7);
    take.Set(LfoSlot(0, kLfoRetrigger), kLfoRetrigPRate);
    take.Set(LfoSlot(0, kLfoGain), 100);
    take.Link(kSourceArpStep, ParamIndex::PerOscStepTrigger(0), 0.6);
    take.Set(1, kSlotFilterType, 1);
    take.Set(1, kSlotCutoff, 700);
    take.Link(kSourceLfo, kParamMacro, 0.9);
    take.Link(kSourceMacro, ParamIndex::Block(1, kSlotCutoff), 0.9);
    take.TakeLinksOver();
    for (int i = 0; i < 3; ++i) take.Note(60 + 5 * i, 100, 1000 + 3001 * i, 5000);
  });
}

// A wheel moves the volume by a hair and comes to rest anywhere in a buffer.
TEST(Buffers, OfAnySizeComeToRestTheSame) {
  ExpectTheSame(2, [](Take& take) {
    take.SwitchOn(1);
    take.Link(kSourceModWheel, kSlotVolume, 0.1);
    take.TakeLinksOver();
    take.Note(72, 100, 1000);
    for (int i = 1; i < 8; ++i) take.Midi({0, 0xB0, 1, uint8_t(i % 2)}, 2000 + 401 * i);
  });
}

// The master's cutoff arrives, and a wheel's way to a filter's key track ends, anywhere in a
// buffer. The filter rings loudly, and an LFO moves it.
TEST(Buffers, OfAnySizeLetFiltersComeToRestTheSame) {
  ExpectTheSame(
      7,
      [](Take& take) {
        take.SwitchOn(1);
        take.Set(kSlotWaveform, kWaveSawDown);
        take.Set(kSlotFilterType, kFilterHighPass);
        take.Set(kSlotFilterStyle, kFilterStateVariable);
        take.Set(kSlotResonance, 100);
        take.Link(kSourceLfo, kSlotCutoff, 0.5);
        take.Link(kSourceModWheel, kSlotFilterKeyTrack, 0.02);
        take.TakeLinksOver();
        take.Note(72, 100, 1000);
        take.Automate(kParamMasterCutoff, 0.7, 4096);
        for (int i = 0; i < 8; ++i) take.Midi({0, 0xB0, 1, uint8_t(10 * i)}, 2000 + 1401 * i);
      },
      1e-9);
}

// The vocoder's bands follow each key from its own frame on.
TEST(Buffers, OfAnySizeSpeakTheSame) {
  ExpectTheSame(3, [](Take& take) {
    take.SwitchOn(1);
    for (int slot : {kSlotVocoder, kSlotVocTrack}) take.Set(slot, 1);
    take.Set(kSlotWaveform, kWaveSawUp);
    Sound voice;
    voice.channels.assign(2, std::vector<double>(3 * 4096));
    for (size_t i = 0; i < voice.channels[0].size(); ++i) {
      voice.channels[0][i] = voice.channels[1][i] = std::sin(double(i) * 0.04) * 0.5;
    }
    take.Input(voice);
    take.Note(48, 100, 1000, 4000);
    take.Note(60, 100, 5000, 4000);
  });
}

// They follow the input between notes, too, whatever wakes the other oscillators.
TEST(Buffers, OfAnySizeBeginToSpeakTheSame) {
  ExpectTheSame(4, [](Take& take) {
    take.SwitchOn(2);
    for (int slot : {kSlotVocoder, kSlotVocTrack}) take.Set(slot, 1);
    take.Set(kSlotWaveform, kWaveSawUp);
    take.Set(1, kSlotArpOn, 1);
    Sound voice;
    voice.channels.assign(2, std::vector<double>(4 * 4096));
    for (size_t i = 0; i < voice.channels[0].size(); ++i) {
      const double level = i < 2000 ? 0.05 : 0.5;
      voice.channels[0][i] = voice.channels[1][i] = std::sin(double(i) * 0.04) * level;
    }
    take.Input(voice);
    take.Note(55, 100, 9000, 6000);
  });
}

// A modulator ends before the note that it modulates; legato notes glide to another velocity.
TEST(Buffers, OfAnySizeEndModulatorsTheSame) {
  ExpectTheSame(
      5,
      [](Take& take) {
        take.SwitchOn(2);
        take.Set(0, kSlotLegato, 1);
        take.Set(0, kSlotRelease, 500);
        take.Set(1, kSlotSendTo, 1);
        take.Set(1, kSlotAfm, 1);
        take.Link(kSourceVelocity, kSlotOctave, 0.2);
        take.Link(kSourceVelocity, kSlotFine, 0.5);
        take.TakeLinksOver();
        take.Note(60, 120, 1000, 3000);
        take.Note(64, 30, 3000, 3000);
      },
      1e-9);
}

// A modulator blends in through a pedal and ends before the sine that it blends into; the same with
// an arpeggiator that an LFO steps.
TEST(Buffers, OfAnySizeEndBlendsTheSame) {
  for (bool steps : {false, true}) {
    SCOPED_TRACE(steps);
    ExpectTheSame(7, [steps](Take& take) {
      take.SwitchOn(2);
      take.Set(0, kSlotRelease, 500);
      take.Set(0, kSlotFilterType, 1);
      take.Set(0, kSlotFilterStyle, kFilterNinetyDegrees);
      take.Light(kPedalDelay, {1});
      take.Set(1, kSlotSendTo, 1);
      take.Set(1, kSlotBlend, 20);
      take.Set(1, kSlotArpOn, steps);
      take.Set(1, LfoSlot(3, kLfoWave), 1);
      take.Automate(ParamIndex::Block(1, LfoSlot(3, kLfoRate)), 0.2582);
      take.Link(kSourceLfo + 7, ParamIndex::PerOscStepTrigger(1), 0.321);
      take.Note(57, 92, 1263, 2681);
    });
  }
}

// Oscillators begin in a pedal that they share, go on apart, and are soloed for a while.
TEST(Buffers, OfAnySizeSharePedalsTheSame) {
  ExpectTheSame(4, [](Take& take) {
    take.SwitchOn(2);
    take.Light(kPedalChorus, {0, 1});
    take.Set(1, kSlotWaveform, kWaveSawUp);
    take.synth.ArrangePedals({{kPedalChorus}, {kPedalDistortion}});
    take.Light(kPedalDistortion, {1});
    take.Set(2219, 50);  // "Dist Drive"
    take.Set(2224, 80);  // "Dist Mix"
    take.Set(2247, 50);  // "Chorus Mix"
    take.Note(57, 100, 1263, 20000);
    take.Automate(ParamIndex::Block(0, kSlotSolo), 1, 4096);
    take.Automate(ParamIndex::Block(0, kSlotSolo), 0, 2 * 4096);
  });
}

// The first oscillator's notes move the master until it falls silent; then the other's take over.
TEST(Buffers, OfAnySizePassOnTheLeadTheSame) {
  ExpectTheSame(8, [](Take& take) {
    take.SwitchOn(2);
    take.Set(0, kSlotArpOn, 1);  // plays another number of notes
    take.Set(0, kSlotRelease, 30);
    take.Set(1, kSlotRelease, 800);
    take.Set(1, kSlotFilterType, 1);
    take.Set(1, kSlotCutoff, 800);
    take.Link(kSourceFlipFlop, kParamMasterCutoff, -0.3);
    take.Note(56, 100, 604, 15000);
  });
}

// A wheel that moves nothing doesn't give the lead to an oscillator that is silent.
TEST(Buffers, KeepTheLeadWhileAWheelTurns) {
  const auto play = [](Take& take) {
    take.SwitchOn(2);
    for (int o : {0, 1}) take.Set(o, kSlotSplitOn, 1);
    take.Set(0, kSlotSplitHigh, 59);
    take.Set(1, kSlotSplitLow, 60);
    take.Set(1, kSlotFilterType, 1);
    take.Set(1, kSlotCutoff, 500);
    take.Link(kSourceVelocity, kParamMasterCutoff, 0.6);
    take.TakeLinksOver();
    take.Note(40, 20, 1000, 2000);
    take.Note(64, 120, 1000, 30000);
  };
  const auto playWithWheel = [&](Take& take) {
    play(take);
    take.Midi({0, IMidiMsg::kController, 1, 90}, 20100);
  };
  ExpectNear(Render(8, playWithWheel, kLargest), Render(8, play, kLargest), 1e-5);
}

// An arpeggiator glides to another rate, from anywhere in a buffer on: the song's loop has ended
// there.
TEST(Buffers, OfAnySizeCatchUpWithTheSongTheSame) {
  ExpectTheSame(8, [](Take& take) {
    take.Set(kSlotArpOn, 1);
    take.Set(kSlotArpSync, 0);
    take.synth.SetLoopRange(0, 0.51);
    take.synth.SetSequencerPlaying(true, 0);
    take.Automate(kSlotArpRate, 0.75, 4 * 4096);
    take.Note(57, 100, 1263);
  });
}

// A modulator's chorus rests between two notes; the modulator is switched off under the second.
TEST(Buffers, OfAnySizeRestModulatorsTheSame) {
  ExpectTheSame(4, [](Take& take) {
    take.SwitchOn(2);
    for (int o : {0, 1}) take.Set(o, kSlotRelease, 10);
    take.Set(1, kSlotSendTo, 1);
    take.Set(1, kSlotAfm, 1);
    take.Light(kPedalChorus, {1});
    take.Set(2247, 65);  // "Chorus Mix"
    take.Note(42, 100, 100, 500);
    take.Note(66, 100, 3500, 12000);
    take.Automate(ParamIndex::Block(1, kSlotOscOn), 0, 2 * 4096);
  });
}

// An LFO takes a filter's mix to 0 and back and chooses the delay's type, also for a modulator; an
// oscillator's sound moves another mix; a crusher holds unevenly.
TEST(Buffers, OfAnySizeSwitchPedalsTheSame) {
  ExpectTheSame(7, [](Take& take) {
    take.SwitchOn(2);
    take.Set(1, kSlotSendTo, 1);
    take.Set(1, kSlotAm, 1);
    take.synth.ArrangePedals({{kPedalBitcrusher}, {kPedalFilter}, {kPedalDelay}});
    take.Set(2226, 8);   // "Bit Redux"
    take.Set(2227, 80);  // "Bit Jitter"
    take.Set(2229, 50);  // "Bit Mix"
    take.Set(kParamDelayMix, 40);
    for (FxNodeId pedal : {kPedalBitcrusher, kPedalFilter, kPedalDelay}) take.Light(pedal, {0, 1});
    take.Link(kSourceLfo, 2252, 0.8);  // "FX Filter Mix"
    take.Link(kSourceLfo, 2258, 0.6);  // "Delay Type"
    take.Link(kSourceOscillator, 2229, 0.5);
    take.TakeLinksOver();
    for (int i = 0; i < 3; ++i) take.Note(48 + 9 * i, 100, 1000 + 7000 * i, 6000);
  });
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
    SCOPED_TRACE(&patch - patches);
    ExpectTheSame(5, [&](Take& take) {
      take.SwitchOn(2);
      take.Set(0, kSlotRelease, 300);
      take.Set(1, kSlotRelease, 0);
      take.Set(1, kSlotSendTo, 1);
      for (const auto [oscillator, slot, value] : patch) take.Set(oscillator, slot, value);
      take.TakeLinksOver();
      take.Note(60, 120, 1000, 9000);
      take.Note(64, 100, 4000, 1500);
      take.Note(55, 90, 7000, 8000);
    });
  }
}

// Steps draw their lengths, and their notes only while a macro wants these to vary; a knob turned
// between two steps holds for the next one.
TEST(Buffers, OfAnySizeVaryStepsTheSame) {
  const int macro = kSourceMacro + 4, randomNote = ParamIndex::PerOscArpRandom(0, 1);
  for (const double knobMoves : {0.0, 0.4}) {
    SCOPED_TRACE(knobMoves);
    ExpectTheSame(10, [&](Take& take) {
      take.SwitchOn(1);
      take.Set(kSlotArpOn, 1);
      take.Set(kSlotRelease, 0);
      take.Set(kSlotArpSync, 0);
      take.Set(kSlotArpRate, 40);
      take.Set(kSlotArpRetrigger, kArpKeyReset);
      for (int step = 0; step < kArpSteps; ++step) take.Set(kSlotStepGate + step, 0.5);
      if (knobMoves == 0) {
        take.Set(ParamIndex::PerOscArpRandom(0, 2), 20);
        take.Link(kSourceLfo, kParamMacro + 4, 0.3);
        take.Link(macro, randomNote, 0.4);
      }
      take.TakeLinksOver();
      take.Note(55, 100, 1000);
      for (int i = 1; i < 10; ++i)
        take.Automate(kSlotPulseWidth, 0.5 + knobMoves * (i % 2), 4096 * i);
    });
  }
}

// Waves of a unison drift apart, the further the higher they are.
TEST(Buffers, OfAnySizeDriftTheSame) {
  ExpectTheSame(5, [](Take& take) {
    take.SwitchOn(1);
    take.Set(kSlotUnison, 16);
    take.Set(kSlotOctave, 5);
    take.Note(72, 100, 1000);
  });
}

// The notes of one oscillator bend the pitch of another one's, which last longer, through a macro.
// The other one may modulate them: then neither can go first.
TEST(Buffers, OfAnySizeModulateNotesTheSame) {
  for (const bool inCircles : {false, true}) {
    SCOPED_TRACE(inCircles);
    ExpectTheSame(7, [inCircles](Take& take) {
      take.SwitchOn(3);
      take.Set(0, kSlotSendTo, inCircles ? 0b110 : 0b100);
      take.Set(0, kSlotDfm, 1);
      take.Set(1, kSlotRelease, 30);
      take.Set(1, LfoSlot(0, kLfoRate), 5);
      take.Set(1, LfoSlot(0, kLfoGain), 100);
      take.Set(1, LfoSlot(0, kLfoRetrigger), kLfoRetrig);
      take.Set(1, LfoSlot(0, kLfoEnvAmount), 100);
      take.Set(1, LfoSlot(0, kLfoAttack), 200);
      take.Link(kSourceLfo + kLfos, kParamMacro, 0.5);
      take.Link(kSourceMacro, kSlotFine, 0.5);
      take.Set(1, LfoSlot(1, kLfoWave), kLfoNoise);
      take.Set(1, LfoSlot(1, kLfoGain), 100);
      take.Set(1, kSlotLfoHold + 1, 1);
      take.Link(kSourceLfo + kLfos + 1, kParamMacro + 1, 0.5);
      take.Link(kSourceMacro + 1, kSlotAttack, 0.5);
      take.TakeLinksOver();
      for (int i = 0; i < 3; ++i) take.Note(48 + 9 * i, 100, 1000 + 7000 * i, 9000);
    });
  }
}

// Two oscillators blend into each other, and one of them falls silent earlier.
TEST(Buffers, OfAnySizeBlendInCirclesTheSame) {
  ExpectTheSame(4, [](Take& take) {
    take.SwitchOn(3);
    for (int o : {0, 1}) {
      take.Set(o, kSlotSendTo, 0b111 & ~(1 << o));
      take.Set(o, kSlotBlend, 2);
    }
    take.Set(1, kSlotRelease, 30);
    take.Note(57, 100, 500, 5000);
  });
}

// Two oscillators bend each other's pitch so far that the last bit of any value would be heard
// after some notes.
TEST(Buffers, OfAnySizeBendInCirclesTheSame) {
  ExpectTheSame(8, [](Take& take) {
    take.SwitchOn(2);
    for (int o : {0, 1}) {
      take.Set(o, kSlotOctave, 5);
      take.Set(o, kSlotSnapOctave, 0);
      take.Link(kSourceLfo + o * kLfos, ParamIndex::Block(o, kSlotFine), 0.3);
      Modulation& modulation = take.synth.engines[size_t(o)].modulation;
      modulation.depths.shared[kSharedOsc + 1 - o][kSlotOctave] = 0.5;
      modulation.routesDirty = true;
    }
    take.TakeLinksOver();
    take.Note(57, 100, 500);
  });
}

// One arpeggiator follows another. Its own oscillator may be off, and so hear no keys, while its
// steps move a pitch; or an LFO triggers the steps.
TEST(Buffers, OfAnySizeFollowArpeggiatorsTheSame) {
  const Play takes[] = {[](Take& take) {
                          for (int amount : {0, 1})
                            take.Set(ParamIndex::PerOscArpRandom(0, amount), 40);
                        },
                        [](Take& take) {
                          take.Set(1, kSlotOscOn, 0);
                          for (int step = 0; step < kArpSteps; ++step)
                            take.Set(kSlotStepPitch + step, 9 - step);
                          take.Link(kSourceArp + 3 + 1, kParamMacro, 0.5);
                          take.Link(kSourceMacro, kSlotFine, 0.5);
                        },
                        [](Take& take) {
                          take.Set(LfoSlot(0, kLfoRate), 9);
                          take.Link(kSourceLfo, ParamIndex::PerOscStepTrigger(0), 1);
                        }};
  for (const Play& setUp : takes) {
    SCOPED_TRACE(&setUp - takes);
    ExpectTheSame(7, [&](Take& take) {
      take.SwitchOn(2);
      take.Set(kSlotArpOn, 1);
      take.Set(kSlotArpRate, 70);
      take.Set(kSlotArpSync, 0);
      take.Set(kSlotArpRetrigger, kArpKeyReset);
      take.synth.arpLink[1] = 0;
      setUp(take);
      take.TakeLinksOver();
      take.Note(60, 100, 1050);
    });
  }
}

}  // namespace
}  // namespace zarvine
