#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <thread>

#include "engine/ZarvineDSP.h"
#include "framework/media/WavFile.h"
#include "persistence/History.h"
#include "plugin/Capture.h"
#include "plugin/GlobalLinks.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/Metronome.h"
#include "plugin/OfflineRender.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ArrangementPlayer.h"
#include "plugin/arrangement/MicTakes.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

constexpr int kBeat = 24000;  // frames at 120 BPM and 48 kHz

// The instrument, with what its editor is told of parameters.
struct Watched : Zarvine {
  using Zarvine::Zarvine;
  void OnParamChangeUI(int param, int source) override {
    Zarvine::OnParamChangeUI(param, source);
    shown.push_back(param);
  }
  std::vector<int> shown;
};

class ArrangementTest : public testing::Test {
 protected:
  TestHost host;
  Watched& synth = host.Make<Watched>();
  ProjectSnapshot project;

  void AddNote(int track, float beat, float length, int key) {
    auto& items = project.tracks[size_t(track)].items;
    if (items.empty()) items.emplace_back().length = project.length;
    items[0].notes.push_back({beat, length, key});
  }
  AutomationLane& AddLane(int track, int target, std::vector<AutomationPoint> points) {
    AutomationLane& lane = project.tracks[size_t(track)].lanes.emplace_back();
    lane.target = target;
    lane.points = std::move(points);
    return lane;
  }
  void Play(double beat = 0) {
    synth.SubmitProject(project, 0);
    synth.SetSequencerPlaying(true, beat);
  }
  void Set(int param, double value) {
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  }
};

// ---- Notes

TEST_F(ArrangementTest, NotesSoundAtTheirFrameInBlocksOfAnySize) {
  AddNote(0, 1, 0.5f, 69);
  for (int size : {64, 1, 480, 4096}) {
    Play();
    const Sound sound = host.Render(2 * kBeat, size);
    EXPECT_NEAR(sound.FirstSound(), kBeat, 1) << size;
    EXPECT_NEAR(sound.Frequency(0, kBeat + 2000, kBeat + 12000), 440, 0.5) << size;
    synth.SetSequencerPlaying(false, 0);
    host.Render(4 * kBeat);
  }
}

TEST_F(ArrangementTest, StoppingEndsTheNotesButNotThoseOfThePlayer) {
  AddNote(0, 0, 16, 60);
  AddNote(0, 0, 16, 64);
  host.Note(64, 100);
  host.Render(100);
  Play();
  host.Render(1000);
  EXPECT_TRUE(synth.engines[0].IsVoiceSoundingForKey(60));
  synth.SetSequencerPlaying(false, 37);
  EXPECT_EQ(synth.transport.position, 5);
  host.Render(2 * kBeat);
  EXPECT_FALSE(synth.engines[0].IsVoiceSoundingForKey(60));
  EXPECT_TRUE(synth.engines[0].IsVoiceSoundingForKey(64));
}

// ---- Submitting

TEST_F(ArrangementTest, AnEditOfAnOldProjectIsRefused) {
  const uint64_t first = synth.SubmitProject({}, 0);
  EXPECT_FALSE(synth.transport.hasContent);
  AddNote(0, 0, 1, 60);
  project.length = 8;
  const uint64_t second = synth.SubmitProject(project, first);
  EXPECT_EQ(second, first + 1);
  project.length = 4;
  EXPECT_EQ(synth.SubmitProject(project, first), 0u);
  EXPECT_EQ(synth.project.length, 8);
  EXPECT_TRUE(synth.transport.hasContent);
  EXPECT_EQ(synth.projectRevision, second);
  EXPECT_GT(synth.SubmitProject(project, 0), second);
}

TEST_F(ArrangementTest, TracksAndOscillatorsAreSoloedTogether) {
  const int solo = ParamIndex::Block(3, kSlotSolo);
  project.tracks[3].soloed = true;
  synth.SubmitProject(project, 0);
  EXPECT_TRUE(synth.GetParam(solo)->Bool());
  host.Render(2000);
  EXPECT_EQ(std::count(synth.shown.begin(), synth.shown.end(), solo), 1);

  const uint64_t revision = synth.projectRevision;
  Set(solo, 0);
  host.Render(64);
  EXPECT_FALSE(synth.project.tracks[3].soloed);
  EXPECT_EQ(synth.player.Schedule().audibleMask, 1023);
  EXPECT_EQ(synth.projectRevision, revision + 1);
}

TEST_F(ArrangementTest, ASoundLoadedOverASoloedOscillatorIsHeard) {
  std::vector<uint8_t> state;
  ASSERT_TRUE(synth.HostSaveState(state));
  Set(ParamIndex::Block(3, kSlotSolo), 1);
  host.Render(64);
  EXPECT_TRUE(synth.project.tracks[3].soloed);
  ASSERT_TRUE(synth.HostLoadState(state.data(), state.size()));
  host.Note(60, 100);
  EXPECT_GT(host.Render(4800).Peak(), 0.01);
}

TEST_F(ArrangementTest, TempoAndTimeSignatureKeepWithinTheirLimits) {
  synth.SetTempo(90);
  synth.SetTempo(400);
  EXPECT_EQ(synth.project.tempo, 90);
  EXPECT_EQ(synth.settings.masterTempo, 90);
  synth.SetTimeSignature(6, 8);
  synth.SetTimeSignature(0, 8);
  synth.SetTimeSignature(4, 129);
  EXPECT_EQ(synth.project.timeSigNumerator, 6);
  EXPECT_EQ(synth.project.timeSigDenominator, 8);
}

TEST_F(ArrangementTest, ListsTheAudioTracksThatSound) {
  project.audioTracks.resize(20);
  project.audioTracks[1].name = "Vocals";
  project.audioTracks[2].muted = true;
  synth.SubmitProject(project, 0);
  const auto tracks = synth.ListAudioTracks();
  ASSERT_EQ(tracks.size(), 14u);
  EXPECT_EQ(tracks[0], (std::pair<int, std::string>{1, "Vocals"}));
  EXPECT_EQ(tracks[1], (std::pair<int, std::string>{3, "AUDIO 3"}));
}

// The editor does whatever it can while the audio thread plays. The sanitizers watch.
TEST_F(ArrangementTest, EditsWhileItPlaysLeaveNothingBehind) {
  for (int o = 0; o < kOscillators; ++o) Set(ParamIndex::Block(o, kSlotOscOn), 1);
  std::atomic<bool> done{false};
  std::thread audio([&] {
    while (!done) host.Render(256);
  });
  std::mt19937 random(11);
  const auto below = [&](unsigned limit) { return int(random() % limit); };
  for (int i = 0; i < 400; ++i) {
    const double beat = below(160) / 10.0, end = beat + below(40) / 10.0;
    switch (below(12)) {
      case 0:
      case 1:
        for (TrackSlot& track : project.tracks) track = {};
        for (int n = 0; n < 60; ++n) {
          AddNote(below(9), float(below(150)) / 10, float(1 + below(30)) / 10, 48 + below(24));
        }
        AddLane(below(8), ParamIndex::Block(below(8), kSlotArpOn), {{0, 0}, {8, 1}});
        synth.SubmitProject(project, below(2) ? 0 : uint64_t(synth.projectRevision));
        break;
      case 2:
        synth.SetSequencerPlaying(below(4) > 0, beat);
        break;
      case 3:
        synth.QueueSequencerJump(beat, below(3), below(2) ? beat : -1, end);
        break;
      case 4:
        synth.SetLoopRange(beat, end);
        break;
      case 5:
        synth.SetLoopFromPlayhead(below(2) > 0, end, beat, end);
        break;
      case 6:
        synth.SetTempo(60 + below(200));
        break;
      case 7:
        Set(ParamIndex::Block(below(8), kSlotSolo), below(2));
        break;
      case 8:
        synth.arpLink[size_t(below(8))] = below(9) - 1;
        break;
      case 9:
        synth.StartCountIn(beat);
        break;
      case 10:
        synth.SetMicTrackArmed(below(2) > 0);
        for (MicTakeFrame frame; synth.micTakes.Read(frame);) continue;
        break;
      case 11:
        synth.ProcessMidiMsg(
            iplug::IMidiMsg::Make(below(2) ? iplug::IMidiMsg::kNoteOn : iplug::IMidiMsg::kNoteOff,
                                  0, 48 + below(24), 90));
        break;
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  done = true;
  audio.join();
  synth.StopCountIn();
  synth.SetSequencerPlaying(false, 0);
  {
    std::lock_guard lock(synth.engineMutex);
    synth.heldKeys.ReleaseAll();
    EXPECT_TRUE(synth.heldKeys.IsBalanced());
  }
  host.Render(4 * kBeat);
  for (const ZarvineDSP& engine : synth.engines) EXPECT_EQ(engine.notes.heldCount, 0);
  EXPECT_EQ(synth.SoundingVoices(), 0);
}

// ---- Loops and jumps

TEST_F(ArrangementTest, ALoopBehindThePlayheadIsEnteredAtTheBar) {
  Play(10);
  synth.SetLoopRange(2, 6);
  host.Render(2 * kBeat - 480, 480);
  EXPECT_NEAR(synth.transport.position, 11.98, 1e-6);
  host.Render(480, 480);
  EXPECT_NEAR(synth.transport.position, 2, 1e-6);
  host.Render(5 * kBeat, 480);
  EXPECT_NEAR(synth.transport.position, 3, 1e-6);
}

TEST_F(ArrangementTest, ArpeggiatorsTurnWithTheLoopInBlocksOfAnySize) {
  Set(ParamIndex::Block(0, kSlotArpOn), 1);
  Set(ParamIndex::Block(0, kSlotArpSync), 1);
  Set(ParamIndex::Block(0, kSlotArpRate), 3.1623);  // six steps a beat
  for (int step = 0; step < kArpSteps; ++step) {
    Set(ParamIndex::Block(0, kSlotStepPitch + step), step);
    Set(ParamIndex::Block(0, kSlotStepGate + step), 0.4);
  }
  Set(ParamIndex::Block(0, kSlotRelease), 1);
  synth.SetLoopRange(0, 3);
  host.Note(69, 100);
  for (int size : {64, 1024}) {
    synth.SetSequencerPlaying(true, 0);
    const Sound sound = host.Render(4 * kBeat, size);
    const int turn = 3 * kBeat;
    EXPECT_NEAR(sound.Frequency(0, turn - 3900, turn - 3000), 466.2, 4) << size;  // step 2 of 16
    EXPECT_NEAR(sound.Frequency(0, turn + 50, turn + 900), 440, 4) << size;
    synth.SetSequencerPlaying(false, 0);
  }
}

TEST_F(ArrangementTest, ArpeggiatorsKeepToTheSongWhereAHostIsTooFastForIt) {
  host.time.emplace();
  host.time->tempo = 600;
  Play();
  host.Render(512);
  const ZarvineDSP& engine = synth.engines[0];
  const double before = engine.beatPosition;
  host.Render(256);
  EXPECT_NEAR(engine.beatPosition - before, 256 / 48000.0 * engine.tempo / 60, 1e-9);
}

TEST_F(ArrangementTest, JumpsGoToWholeBeats) {
  Play(1);
  synth.QueueSequencerJump(5.5, 0, -1, -1);
  host.Render(3 * kBeat + 480, 480);
  EXPECT_NEAR(synth.transport.position, 6.02, 1e-6);
  synth.QueueSequencerJump(9, 1, -1, -1);
  synth.CancelSequencerJump();
  synth.SetLoopRange(3, std::numeric_limits<double>::quiet_NaN());
  host.Render(kBeat, 480);
  EXPECT_NEAR(synth.transport.position, 7.02, 1e-6);
}

// ---- Automation

TEST_F(ArrangementTest, AutomationMovesTheSoundAndTheEditorButNotTheUsersHand) {
  const int cutoff = ParamIndex::Block(0, kSlotCutoff);
  Set(ParamIndex::Block(0, kSlotFilterType), 1);
  AddNote(0, 0, 16, 57);
  AddLane(0, cutoff, {{0, 1}, {4, 0.1f}});
  Play();
  host.Render(kBeat);
  synth.stateModified = false;
  const double before = host.Render(kBeat).Rms();
  const double after = host.Render(3 * kBeat).Rms(0, 2 * kBeat);
  EXPECT_LT(after, 0.8 * before);
  EXPECT_NEAR(synth.GetParam(cutoff)->Normalized(), 0.1, 1e-6);
  EXPECT_GT(std::count(synth.shown.begin(), synth.shown.end(), cutoff), 50);
  EXPECT_FALSE(synth.stateModified);
  EXPECT_FALSE(synth.history.CanUndo());

  synth.SetSequencerPlaying(true, 0);
  synth.BeginInformHostOfParamChangeFromUI(cutoff);
  synth.SendParameterValueFromUI(cutoff, 0.5);
  host.Render(kBeat);
  EXPECT_NEAR(synth.GetParam(cutoff)->Normalized(), 0.5, 1e-6);
  synth.EndInformHostOfParamChangeFromUI(cutoff);
  host.Render(kBeat);
  EXPECT_NEAR(synth.GetParam(cutoff)->Normalized(), 0.55, 0.01);
}

TEST_F(ArrangementTest, AutomationReachesWhatItsTrackPlays) {
  const auto bends = [&] {
    std::string text;
    for (const ZarvineDSP& engine : synth.engines) {
      text += engine.modulation.pitchBend == 1 ? '1' : engine.modulation.pitchBend == 0 ? '0' : '?';
    }
    return text;
  };
  AddLane(2, kPitchBendTarget, {{0, 1}});
  AddLane(4, kPitchBendTarget, {{0, 1}}).bypass = true;
  AddLane(5, kModWheelTarget, {{0, 0.25f}});
  AddLane(6, kPitchBendTarget, {});
  project.tracks[7].muted = true;
  AddLane(7, kPitchBendTarget, {{0, 1}});
  Play();
  host.Render(64);
  EXPECT_EQ(bends(), "00100000");
  EXPECT_EQ(synth.engines[5].modulation.modWheel, 0.25);
  AddLane(kGlobalTrack, kPitchBendTarget, {{0, 1}});
  Play();
  host.Render(64);
  EXPECT_EQ(bends(), "11111111");

  // Soloed tracks alone are automated.
  project.tracks[1].soloed = true;
  AddLane(1, kPitchBendTarget, {{0, 1}});
  Play();
  host.Render(64);
  EXPECT_EQ(bends(), "01000000");
}

// Its own sound stays out of the mix, but what it does to others is heard as before.
TEST(SoloTest, WhatModulatesASoloedOscillatorPlaysOn) {
  struct Way {
    int automated;  // of the modulator
    std::function<void(Zarvine&)> connect;
  };
  const auto cutoff = [](Zarvine& synth, int source) {
    Modulation& modulation = synth.engines[0].modulation;
    modulation.depths.shared[source][kSlotCutoff] = 0.5;
    modulation.routesDirty = true;
  };
  const Way ways[] = {{kSlotVolume,
                       [](Zarvine& synth) {
                         for (int slot : {kSlotDfm, kSlotSendTo})
                           synth.EditParam(ParamIndex::Block(1, slot), 1);
                       }},
                      {kSlotVolume, [&](Zarvine& synth) { cutoff(synth, kSharedOsc + 1); }},
                      {LfoSlot(0, kLfoRate), [&](Zarvine& synth) {
                         cutoff(synth, kSharedMacro);
                         OwnedLink& link = synth.links.owned.macros[kOwnLfo][0];
                         link.depth = 0.5;
                         link.owner = 1;
                         synth.RefreshLfoSourceLinks(0);
                       }}};
  enum Play { kInTheMix, kSoloed, kWithoutModulator };
  const auto render = [](const Way& way, Play play) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    synth.EditParam(ParamIndex::Block(1, kSlotOscOn), 1);
    synth.EditParam(ParamIndex::Block(0, kSlotFilterType), 1);
    synth.EditParam(ParamIndex::Block(0, kSlotCutoff), 500);
    way.connect(synth);
    ProjectSnapshot project;
    for (size_t t : {0, 1}) {
      project.tracks[t].items.emplace_back().length = 4;
      project.tracks[t].items[0].notes = {{0, 1, 60}};
    }
    AutomationLane& lane = project.tracks[1].lanes.emplace_back();
    lane.target = ParamIndex::Block(1, way.automated);
    lane.points = {{0, 0.3f}, {1, 0.6f}};
    project.tracks[0].soloed = play != kInTheMix;
    project.tracks[1].muted = play == kWithoutModulator;
    synth.SubmitProject(project, 0);
    synth.engines[0].SetParam(kSlotSolo, 1);  // in the mix it is all that is heard, too
    host.Render(256);
    synth.SetSequencerPlaying(true, 0);
    return host.Render(kBeat);
  };
  for (const Way& way : ways) {
    const Sound mixed = render(way, kInTheMix);
    const auto differs = [&](Play play) {
      const Sound sound = render(way, play);
      double most = 0;
      for (size_t i = 0; i < size_t(kBeat); ++i) {
        most = std::max(most, std::abs(sound.channels[0][i] - mixed.channels[0][i]));
      }
      return most / mixed.Peak();
    };
    EXPECT_LT(differs(kSoloed), 1e-6) << &way - ways;
    EXPECT_GT(differs(kWithoutModulator), 0.01) << &way - ways;
  }
}

TEST_F(ArrangementTest, ARenderKnowsWhatWasSoloedJustBefore) {
  synth.HostSetParameter(ParamIndex::Block(3, kSlotSolo), 1);
  synth.BeginRenderedSong();
  EXPECT_TRUE(synth.project.tracks[3].soloed);
  synth.EndRenderedSong();
}

TEST_F(ArrangementTest, AutomatedSoloSilencesOtherTracks) {
  AddNote(0, 0, 16, 60);
  AddLane(kGlobalTrack, ParamIndex::Block(3, kSlotSolo), {{0, 0, 0, CurveType::Instant}, {1, 1}});
  Play();
  host.Render(kBeat / 2);
  EXPECT_TRUE(synth.engines[0].notes.held[60]);
  host.Render(kBeat);
  EXPECT_TRUE(synth.project.tracks[3].soloed);
  EXPECT_FALSE(synth.engines[0].notes.held[60]);
}

// ---- Audio clips

class ClipTest : public ArrangementTest {
 protected:
  ScratchFolder folder;

  SeqItem Tone(double hz, const std::string& name, size_t frames = 96000, double phase = 0) {
    iplug::WavWriter file(folder / name, 48000, 1, iplug::WavWriter::Format::Float32);
    std::vector<float> samples(frames);
    for (size_t i = 0; i < samples.size(); ++i) {
      samples[i] = float(0.5 * std::sin(2 * std::numbers::pi * (hz * double(i) / 48000 + phase)));
    }
    file.Write(samples.data(), samples.size());
    EXPECT_TRUE(file.Close());
    SeqItem clip;
    clip.length = 4;
    clip.filePath = folder / name;
    return clip;
  }
};

TEST_F(ClipTest, AClipAtTwiceTheRateSoundsAnOctaveHigher) {
  project.audioTracks.resize(2);
  project.audioTracks[1].clips = {Tone(440, "a.wav")};
  project.audioTracks[1].clips[0].rate = 2;
  Play();
  const Sound sound = host.Render(2 * kBeat);
  EXPECT_NEAR(sound.Frequency(0, 4800, 40000), 880, 0.5);
  EXPECT_GT(synth.capture.levels[kTrackMeter + 1], 0.4f);
  EXPECT_EQ(host.BlockWork().allocations, 0);

  synth.SetSequencerPlaying(false, 0);
  EXPECT_LT(host.Render(kBeat).Peak(0, 4800), 1e-3);
  EXPECT_EQ(synth.capture.levels[kTrackMeter + 1], 0);
}

TEST_F(ClipTest, AreCutWithoutAClick) {
  project.audioTracks.resize(2);
  AudioTrackSlot& track = project.audioTracks[1];
  const SeqItem tone = Tone(200, "a.wav");
  const std::function<void()> cuts[] = {
      [&] { synth.SetSequencerPlaying(false, 0); },
      [&] { synth.SetSequencerPlaying(true, 1.0013); },
      [&] { synth.SetLoopRange(0.2, 0.5013); },
      [&] { Set(ParamIndex::Block(4, kSlotSolo), 1); },
      [&] { track.muted = true, synth.SubmitProject(project, 0); },
      [&] { track.clips[0].length = 0.6013f, synth.SubmitProject(project, 0); },
  };
  for (const auto& cut : cuts) {
    track.clips = {tone};
    Play();
    Sound sound = host.Render(kBeat / 2 - 43);
    cut();
    sound.Append(host.Render(kBeat / 2));
    EXPECT_LT(sound.SharpestBend(), 0.05) << &cut - cuts;  // of the wave itself it is up to 0.5
  }
}

TEST_F(ClipTest, EndAsQuietlyAsTheSongHasFadedThem) {
  project.audioTracks.resize(2);
  project.audioTracks[1].clips = {Tone(440, "a.wav")};
  AddLane(kGlobalTrack, kParamMasterVolume, {{0, 0.5f}, {1, 0}});
  Play();
  host.Render(kBeat * 99 / 100);
  const double end = host.Render(100).Peak();
  synth.SetSequencerPlaying(false, 0);
  EXPECT_LT(host.Render(kBeat).Peak(), end);
}

// Beats are rounded, so a clip of a whole file is often longer than it by a frame.
TEST_F(ClipTest, ADrumKeepsItsFirstFrame) {
  project.audioTracks.resize(2);
  SeqItem drum = Tone(80, "a.wav", 6000, 0.25);
  drum.start = 0.5f;
  project.audioTracks[1].clips = {drum};
  Play();
  const std::vector<double> sound = host.Render(kBeat).channels[0];
  EXPECT_EQ(sound[kBeat / 2 - 1], 0);
  EXPECT_GT(sound[kBeat / 2], 0.3);
}

TEST_F(ClipTest, EndWithoutAClickWithTheirFile) {
  project.audioTracks.resize(2);
  SeqItem clip = Tone(200, "a.wav", 24060);  // at the top of a wave
  for (const float rate : {1.0f, 0.8f}) {
    clip.rate = rate;
    for (const bool resample : {true, false}) {
      clip.resample = resample;
      project.audioTracks[1].clips = {clip};
      Play();
      const Sound sound = host.Render(2 * kBeat);
      EXPECT_GT(sound.Peak(0, int(kBeat / rate) - 480), 0.45);
      EXPECT_LT(sound.SharpestBend(), 0.03) << rate << resample;
    }
  }
}

TEST_F(ClipTest, PlayOnWhereAHostReachesTheirOwnTempo) {
  project.audioTracks.resize(2);
  project.audioTracks[1].clips = {Tone(200, "a.wav")};
  project.audioTracks[1].clips[0].resample = false;
  Play();
  Sound sound;
  for (int i = 0; i < 60; ++i) {
    host.time = {.tempo = 123.0 - std::min(i / 10, 3)};
    sound.Append(host.Render(512));
  }
  EXPECT_LT(sound.SharpestBend(), 0.03);
}

TEST_F(ClipTest, PiecesOfOneSoundPlayLikeTheWhole) {
  project.audioTracks.resize(2);
  const SeqItem whole = Tone(5000, "a.wav");
  SeqItem first = whole, second = whole;
  first.length = second.start = second.offset = 1.5f;
  const auto play = [&](std::vector<SeqItem> clips) {
    project.audioTracks[1].clips = std::move(clips);
    synth.Panic();
    host.Render(kBeat);
    Play();
    return host.Render(2 * kBeat).channels[0];
  };
  const std::vector<double> pieces = play({first, second}), all = play({whole});
  for (size_t i = 0; i < all.size(); ++i) ASSERT_NEAR(pieces[i], all[i], 1e-9) << i;
}

TEST_F(ClipTest, StretchedClipsPlayOnWhileTheTempoIsTurned) {
  project.audioTracks.resize(2);
  project.audioTracks[1].clips = {Tone(200, "a.wav")};
  project.audioTracks[1].clips[0].rate = 0.7f;
  project.audioTracks[1].clips[0].resample = false;
  Play();
  host.Render(kBeat);
  Sound sound = host.Render(480);
  for (int bpm = 121; bpm < 150; ++bpm) {
    synth.SetTempo(bpm);
    sound.Append(host.Render(480));
  }
  EXPECT_LT(sound.SteepestStep(), 0.02);  // 0.013 of the tone itself
}

TEST_F(ClipTest, PicturesOfTracksGoOnInSilence) {
  project.audioTracks.resize(3);
  project.audioTracks[1].clips = project.audioTracks[2].clips = {Tone(440, "a.wav")};
  project.audioTracks[2].muted = true;
  synth.waveforms.wantedTracks = 0b1111;
  const auto taps = std::make_unique<WaveformTapSet>();
  synth.offlineRender.waveforms = taps.get();
  Play();
  host.Render(1000);
  for (const auto& rings : {&synth.waveforms.tracks, &taps->tracks}) {
    std::string sounds;
    for (size_t t = 0; t < 4; ++t) {
      const LiveWaveformRing& ring = (*rings)[t];
      EXPECT_EQ(ring.FramesWritten(), 1000u) << t;
      const uint32_t silence = 32767 | 32767 << 16;
      sounds += ring.Packed(100) == silence && ring.Packed(120) == silence ? '0' : '1';
    }
    EXPECT_EQ(sounds, "0100");
  }
  EXPECT_EQ(taps->writtenTracks, 0xffffu);
  synth.offlineRender.waveforms = nullptr;
}

TEST_F(ClipTest, SoloAndMuteReachClips) {
  project.audioTracks.resize(3);
  project.audioTracks[1].clips = {Tone(440, "a.wav")};
  const auto level = [&] {
    Play();
    return host.Render(kBeat).Peak(0, 4800);
  };
  EXPECT_GT(level(), 0.3);
  project.audioTracks[2].soloed = true;
  EXPECT_LT(level(), 1e-3);
  project.audioTracks[1].soloed = true;
  EXPECT_GT(level(), 0.3);
  project.audioTracks[1].muted = true;
  EXPECT_LT(level(), 1e-3);
  project.audioTracks[1].muted = project.audioTracks[1].soloed = false;
  project.audioTracks[2].soloed = false;
  project.tracks[5].soloed = true;  // an oscillator
  EXPECT_LT(level(), 1e-3);
}

TEST_F(ClipTest, TheMicrophonesClipsAreHeardOnlyThroughTheSidechain) {
  project.audioTracks[0].clips = {Tone(440, "a.wav")};
  Play();
  EXPECT_EQ(host.Render(kBeat).Peak(), 0);
  EXPECT_GT(synth.capture.levels[kTrackMeter], 0.4f);
  Set(ParamIndex::Block(0, kSlotSidechainAm), 1);
  host.Note(60, 100);
  const double modulated = host.Render(kBeat).Rms(0, 4800);
  project.tracks[0].soloed = true;
  Play();
  EXPECT_NEAR(host.Render(kBeat).Rms(0, 4800), modulated, 0.001);
  synth.SetSequencerPlaying(false, 0);
  EXPECT_GT(std::abs(host.Render(kBeat).Rms(0, 4800) - modulated), 0.01);
}

TEST_F(ClipTest, MissingFilesAreSilent) {
  project.audioTracks.resize(2);
  project.audioTracks[1].clips = {Tone(440, "a.wav")};
  project.audioTracks[1].clips[0].filePath += ".missing";
  Play();
  EXPECT_EQ(host.Render(kBeat).Peak(), 0);
}

// ---- Counting in, recording

class RecordingTest : public ArrangementTest {
 protected:
  struct Click {
    int frame;
    double level;
  };
  RecordingTest() {
    synth.metronome.accentClick.assign(1000, 1.0f);
    synth.metronome.beatClick.assign(500, 1.0f);
  }
  // Where the metronome clicks; nothing else may sound.
  static std::vector<Click> Clicks(const Sound& sound) {
    std::vector<Click> clicks;
    int quiet = 1000;
    for (int i = 0; i < sound.Frames(); ++i) {
      const bool sounds = std::abs(sound.channels[0][size_t(i)]) > 1e-7;
      if (sounds && quiet > 200) {
        clicks.push_back({i, std::abs(sound.channels[0][size_t(i)])});
      }
      quiet = sounds ? 0 : quiet + 1;
    }
    return clicks;
  }
};

TEST_F(RecordingTest, CountsInABarAndClicksWhileItRecords) {
  for (double tempo : {120.0, 97.3}) {
    for (int size : {480, 64, 4096}) {
      project.timeSigNumerator = 6;
      project.timeSigDenominator = 8;
      project.tempo = tempo;
      synth.SubmitProject(project, 0);
      synth.SetTempo(tempo);
      synth.metronome.enabled = true;
      synth.StartCountIn(0);
      EXPECT_EQ(synth.metronome.preCountBeat, 0);
      const double tick = 0.5 * 60 / tempo * 48000;
      const Sound sound = host.Render(int(20 * tick), size);
      const std::vector<Click> clicks = Clicks(sound);
      ASSERT_EQ(clicks.size(), 20u) << tempo << " " << size;
      for (int i = 0; i < 20; ++i) {
        EXPECT_NEAR(clicks[size_t(i)].frame, i * tick, 2) << tempo << " " << size;
        EXPECT_NEAR(clicks[size_t(i)].level, i % 6 == 0 ? 0.45 : 0.38, 1e-6) << i;
      }
      EXPECT_TRUE(synth.recordedMidi.recording);
      EXPECT_NEAR(synth.transport.position, 7, 1e-3);
      EXPECT_TRUE(synth.metronome.preCountFinished);
      EXPECT_EQ(synth.metronome.preCountBeat, -1);
      synth.SetSequencerPlaying(false, 0);
      synth.SetSequencerRecording(false);
      host.Render(kBeat);
    }
  }
}

TEST_F(RecordingTest, ClicksOnlyWhereTheyAreWanted) {
  synth.metronome.enabled = true;
  Play();
  EXPECT_TRUE(Clicks(host.Render(4 * kBeat)).empty()) << "nothing records";
  synth.SetSequencerRecording(true);
  EXPECT_EQ(Clicks(host.Render(4 * kBeat)).size(), 4u);
  synth.metronome.enabled = false;
  EXPECT_TRUE(Clicks(host.Render(4 * kBeat)).empty());
  synth.SetSequencerPlaying(false, 0);
  synth.SetSequencerRecording(false);

  synth.StartCountIn(3);
  host.Render(kBeat);
  synth.StopCountIn();
  host.Render(8 * kBeat);
  EXPECT_FALSE(synth.transport.playing);
  synth.StartCountIn(3);
  EXPECT_EQ(Clicks(host.Render(8 * kBeat)).size(), 4u) << "silent after the count-in";
  EXPECT_NEAR(synth.transport.position, 7, 1e-6);
}

TEST_F(RecordingTest, TakesHoldWhatIsPlayedToTheArrangement) {
  Sound input;
  input.channels = {std::vector<double>(96000, 0.25), std::vector<double>(96000, -0.5)};
  host.Input(input);
  synth.SetMicTrackArmed(true);
  const auto takes = [&] {  // of how many frames
    std::vector<int> lengths;
    MicTakeFrame last;
    for (MicTakeFrame frame; synth.micTakes.Read(frame); last = frame) {
      EXPECT_EQ(frame.left, 0.25f);
      EXPECT_EQ(frame.right, -0.5f);
      EXPECT_EQ(frame.beatsPerSample, 1.0 / kBeat);
      const bool goesOn =
          !lengths.empty() && frame.takeNumber == last.takeNumber &&
          std::abs(frame.beat - last.beat - frame.beatsPerSample) < frame.beatsPerSample / 2;
      if (!goesOn) lengths.push_back(0);
      ++lengths.back();
    }
    return lengths;
  };

  synth.SetTimeSignature(1, 4);
  synth.StartCountIn(3);
  host.Render(kBeat + 1000);
  EXPECT_EQ(takes(), std::vector<int>{1000}) << "not the bar before";
  synth.SetSequencerPlaying(false, 0);
  host.Render(1000);
  synth.SetSequencerPlaying(true, 15.99);
  host.Render(1000);
  EXPECT_EQ(takes(), (std::vector<int>{240, 760})) << "a loop begins a new one";
  synth.SetSequencerPlaying(false, 0);
  synth.SetSequencerPlaying(true, 0);
  host.Render(100);
  synth.SubmitProject({}, 0);
  host.Render(100);
  EXPECT_EQ(takes(), std::vector<int>{100}) << "another project ends all recording";
  EXPECT_FALSE(synth.transport.micTrackArmed);
}

TEST_F(RecordingTest, ATakeThatNobodyReadsEnds) {
  host.Input({48000, {std::vector<double>(96000, 1)}});
  synth.SetMicTrackArmed(true);
  synth.SetSequencerRecording(true);
  synth.SetSequencerPlaying(true, 0);
  const uint64_t take = synth.micTakes.takeNumber;
  host.Render(70000);
  int count = 0;
  for (MicTakeFrame frame; synth.micTakes.Read(frame);) ++count;
  EXPECT_EQ(count, 65535);
  EXPECT_TRUE(synth.micTakes.overflowed);
  EXPECT_FALSE(synth.transport.micTrackArmed);
  EXPECT_EQ(synth.micTakes.takeNumber, take + 1);
}

TEST_F(RecordingTest, TheMicrophoneKeepsOnlyWhatIsNew) {
  std::vector<float> ramp(20000), left, right;
  for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = float(i);
  synth.PushMicInput(nullptr, ramp.data(), int(ramp.size()));
  synth.capture.micEnabled = false;
  synth.PushMicInput(ramp.data(), ramp.data(), 100);
  std::vector<float> frames;
  EXPECT_EQ(synth.capture.mic.Drain(frames), 16384u);
  EXPECT_EQ(frames[0], 0) << "left";
  EXPECT_EQ(frames[1], 20000 - 16384) << "right";
  EXPECT_EQ(frames.back(), 19999);
}

// ---- Linked arpeggiators

TEST_F(ArrangementTest, LinkedOscillatorsPlayTheTrackOfTheirRoot) {
  synth.arpLink[2] = 1;
  Set(ParamIndex::Block(2, kSlotArpOn), 1);  // as the window does when it links
  synth.arpLink[1] = 0;
  synth.arpLink[5] = 6;
  synth.arpLink[6] = 5;
  EXPECT_EQ(synth.ResolveArpLinkRoot(2), 0);
  EXPECT_EQ(synth.ResolveArpLinkRoot(6), 5);
  for (int o : {1, 2}) Set(ParamIndex::Block(o, kSlotOscOn), 1);
  AddNote(0, 0, 16, 60);
  AddNote(2, 0, 16, 72);
  Play();
  host.Render(1000);
  EXPECT_TRUE(synth.engines[2].notes.held[60]);
  EXPECT_FALSE(synth.engines[2].notes.held[72]);

  // The root's arpeggiator takes the others along, with the notes that sound.
  Set(ParamIndex::Block(0, kSlotArpOn), 1);
  host.Render(1000);
  EXPECT_TRUE(synth.engines[2].arp.on);
  EXPECT_TRUE(synth.engines[2].arp.held[60]);
  synth.arpLink[2] = -1;
  host.Render(1000);
  EXPECT_TRUE(synth.engines[2].arp.held[72]);
  EXPECT_FALSE(synth.engines[2].arp.held[60]);
}

// No window is open.
TEST_F(ArrangementTest, TheHostHearsOfASwitchThatFollowsButNotOfARestoredOne) {
  const std::vector<TestHost::Call> isTold{{TestHost::Call::ParametersChanged}};
  synth.arpLink[2] = 0;
  host.Automate(ParamIndex::Block(0, kSlotArpOn), 1);
  host.Render(2000);
  EXPECT_EQ(host.calls, isTold);
  std::vector<uint8_t> state;
  synth.stateModified = false;
  ASSERT_TRUE(synth.HostSaveState(state));
  synth.HostSetParameter(ParamIndex::Block(0, kSlotVolume), 0.3);
  ASSERT_TRUE(synth.HostLoadState(state.data(), state.size()));
  host.Render(2000);
  EXPECT_EQ(host.calls, isTold);
  EXPECT_FALSE(synth.stateModified) << "what came before the state has gone";
  std::thread([&] { EXPECT_TRUE(synth.HostLoadState(state.data(), state.size())); }).join();
  host.Render(2000);
  EXPECT_FALSE(synth.stateModified) << "hosts load on any thread";
}

// Its notes would all begin again.
TEST_F(ArrangementTest, ALinkedArpeggiatorIsSwitchedByItsRootAlone) {
  const int own = ParamIndex::Block(2, kSlotArpOn);
  for (int o : {0, 2}) Set(ParamIndex::Block(o, kSlotOscOn), 1);
  Set(ParamIndex::Block(0, kSlotArpOn), 1);
  synth.arpLink[2] = 0;
  host.Note(60, 100);
  host.Render(2000);
  const double flip = synth.engines[2].modulation.flipFlop;  // turns with each note
  Set(own, 0);
  host.Render(100);
  EXPECT_TRUE(synth.engines[2].arp.on);
  EXPECT_EQ(synth.engines[2].modulation.flipFlop, flip);
}

TEST_F(ArrangementTest, AnArpeggiatorThatIsUnlinkedPlaysItsOwnStepsAgain) {
  Set(ParamIndex::Block(2, kSlotArpOn), 1);
  Set(ParamIndex::Block(2, kSlotStepPitch + 3), 7);
  synth.arpLink[2] = 0;
  host.Render(1000);
  EXPECT_FALSE(synth.engines[2].arp.on);
  EXPECT_EQ(synth.engines[2].arpeggiator.settings.stepPitch[3], 0);
  synth.arpLink[2] = -1;
  host.Render(1000);
  EXPECT_TRUE(synth.engines[2].arp.on);
  EXPECT_EQ(synth.engines[2].arpeggiator.settings.stepPitch[3], 7);
}

}  // namespace
}  // namespace zarvine
