#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <future>
#include <map>
#include <random>
#include <thread>
#include <vector>

#include "engine/ZarvineDSP.h"
#include "framework/os/Files.h"
#include "persistence/History.h"
#include "plugin/OfflineRender.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/ScratchFolder.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

constexpr int kBeat = 24000;  // frames at 120 BPM and 48 kHz

class AutomationTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  ProjectSnapshot project;
  ScratchFolder folder;

  AutomationLane& AddLane(int track, int target, std::vector<AutomationPoint> points) {
    AutomationLane& lane = project.tracks[size_t(track)].lanes.emplace_back();
    lane.target = target;
    lane.points = std::move(points);
    return lane;
  }
  void Submit() { synth.SubmitProject(project, 0); }
  void Play(double beat = 0) { synth.SetSequencerPlaying(true, beat); }
  void Stop() { synth.SetSequencerPlaying(false, 0); }

  // What a file or a host's project would bring back.
  std::vector<double> SavedParams() {
    std::vector<uint8_t> state;
    EXPECT_TRUE(synth.HostSaveState(state));
    TestHost other;
    Zarvine& copy = other.Make<Zarvine>();
    EXPECT_TRUE(copy.HostLoadState(state.data(), state.size()));
    std::vector<double> values;
    for (const iplug::IParam& param : copy.Params()) values.push_back(param.Value());
    return values;
  }
  std::string RenderSong(float beats, bool cancels = false) {
    const std::string path = folder / "song.wav";
    std::promise<void> done;
    OfflineRenderJob job;
    job.endBeat = beats;
    job.path = path;
    job.completion = [&](bool) { done.set_value(); };
    EXPECT_TRUE(synth.StartOfflineRender(std::move(job)));
    synth.offlineRender.cancel = cancels;
    done.get_future().wait();
    std::string bytes;
    iplug::ReadWholeFile(path, bytes);
    return bytes;
  }
};

TEST_F(AutomationTest, ASongThatFadesLeavesTheInstrumentAsLoudAsBefore) {
  const std::vector<std::vector<AutomationPoint>> fades = {{{0, 0.5f}, {8, 0}},
                                                           {{0, 0}, {8, 0.5f}}};
  const iplug::IParam& volume = *synth.GetParam(kParamMasterVolume);
  synth.HostSetParameter(kParamMasterVolume, 0.4);
  SeqItem& item = project.tracks[0].items.emplace_back();
  item.length = 16;
  item.notes = {{0, 16, 60}};
  const double before = volume.Value();
  for (const auto& fade : fades) {
    project.tracks[kGlobalTrack].lanes.clear();
    AddLane(kGlobalTrack, kParamMasterVolume, fade);
    Submit();
    host.Render(kBeat);
    synth.stateModified = false;
    host.calls.clear();

    Play();
    host.Render(7 * kBeat);
    EXPECT_NE(volume.Value(), before);
    EXPECT_EQ(SavedParams()[kParamMasterVolume], before);
    Stop();
    EXPECT_EQ(volume.Value(), before);

    const std::string first = RenderSong(7);
    EXPECT_EQ(volume.Value(), before);
    RenderSong(7, true);
    EXPECT_EQ(volume.Value(), before);
    EXPECT_EQ(RenderSong(7), first);
    host.Render(kBeat);
    EXPECT_FALSE(synth.stateModified);
    EXPECT_TRUE(host.calls.empty());
  }
}

// Hosts load on any thread, and without a window it ticks there.
TEST_F(AutomationTest, ASoundThatEndsTheSongIsNotChangedByIt) {
  AddLane(kGlobalTrack, kParamMasterVolume, {{0, 1}, {4, 0}});
  Submit();
  Play();
  host.Render(kBeat);
  std::vector<uint8_t> state;
  ASSERT_TRUE(synth.HostSaveState(state));
  synth.stateModified = false;
  std::thread([&] {
    EXPECT_TRUE(synth.HostLoadState(state.data(), state.size()));
    synth.Tick();
  }).join();
  host.Render(kBeat);
  EXPECT_FALSE(synth.stateModified);
}

TEST_F(AutomationTest, AFadeIsNotHeardBackwardsWhenTheSongStops) {
  SeqItem& item = project.tracks[0].items.emplace_back();
  item.length = 16;
  item.notes = {{0, 16, 60}};
  AddLane(kGlobalTrack, kParamMasterVolume, {{0, 1}, {4, 0}});
  AddLane(0, kPitchBendTarget, {{0, 1}});
  Submit();
  Play();
  host.Render(int(3.9 * kBeat));
  const double end = host.Render(100).Peak();
  Stop();
  EXPECT_LT(host.Render(100).Peak(), 1.1 * end);
  host.Note(69, 100);
  const Sound played = host.Render(kBeat);
  EXPECT_GT(played.Peak(), 10 * end);
  EXPECT_NEAR(played.Frequency(0, kBeat / 2, kBeat), 440, 0.5);
}

TEST_F(AutomationTest, LinkedAndSoloedSwitchesGoBackToo) {
  const auto isOn = [&](int o, int slot) {
    return synth.GetParam(ParamIndex::Block(o, slot))->Bool();
  };
  synth.arpLink[1] = 0;
  synth.ApplyArpLinkChange();
  AddLane(0, ParamIndex::Block(0, kSlotArpOn), {{0, 1}});
  AddLane(0, ParamIndex::Block(0, kSlotSolo), {{0, 1}});
  Submit();
  for (const bool wasOn : {false, true}) {
    synth.HostSetParameter(ParamIndex::Block(1, kSlotArpOn), wasOn);
    Play();
    host.Render(kBeat);
    EXPECT_TRUE(isOn(0, kSlotArpOn) && isOn(1, kSlotArpOn) && isOn(0, kSlotSolo));
    EXPECT_TRUE(synth.project.tracks[0].soloed);
    EXPECT_EQ(SavedParams()[ParamIndex::Block(0, kSlotSolo)], 0);
    Stop();
    EXPECT_FALSE(isOn(0, kSlotArpOn) || isOn(0, kSlotSolo));
    EXPECT_EQ(isOn(1, kSlotArpOn), wasOn);
    host.Render(kBeat);
    EXPECT_FALSE(synth.engines[0].arp.on || synth.engines[1].arp.on);
    EXPECT_FALSE(synth.project.tracks[0].soloed);
  }
}

TEST_F(AutomationTest, WhatNoLaneMovesAnyMoreGoesBackWhileTheSongPlaysOn) {
  const auto isOn = [&](int o, int slot) {
    return synth.GetParam(ParamIndex::Block(o, slot))->Bool();
  };
  const iplug::IParam& volume = *synth.GetParam(kParamMasterVolume);
  const double before = volume.Value();
  synth.arpLink[1] = 0;
  synth.ApplyArpLinkChange();
  const std::function<void(AutomationLane&)> ends[] = {
      [](AutomationLane& lane) { lane.bypass = true; },
      [](AutomationLane& lane) { lane.points.clear(); },
      [](AutomationLane& lane) { lane.target = kParamTune; },
      [&](AutomationLane&) { project.tracks[0].lanes.clear(); },
      [&](AutomationLane&) { project.tracks[0].muted = true; },
      [&](AutomationLane&) { project.tracks[kGlobalTrack].soloed = true; },
  };
  for (const auto& end : ends) {
    project = {};
    AddLane(0, kParamMasterVolume, {{0, 0}, {16, 0.1f}});
    AddLane(0, ParamIndex::Block(0, kSlotArpOn), {{0, 1}});
    Submit();
    Play();
    host.Render(kBeat);
    EXPECT_LT(volume.Value(), before / 2);
    EXPECT_TRUE(isOn(0, kSlotArpOn) && isOn(1, kSlotArpOn));
    for (size_t lane = project.tracks[0].lanes.size(); lane-- > 0;) {
      if (lane < project.tracks[0].lanes.size()) end(project.tracks[0].lanes[lane]);
    }
    Submit();
    host.Render(1000);
    EXPECT_EQ(volume.Value(), before) << &end - ends;
    EXPECT_FALSE(isOn(0, kSlotArpOn) || isOn(1, kSlotArpOn)) << &end - ends;
    EXPECT_FALSE(synth.engines[0].arp.on || synth.engines[1].arp.on) << &end - ends;
    Stop();
  }
}

TEST_F(AutomationTest, ATrackThatHasFadedOutIsNotLoudWhenItIsMuted) {
  const int volume = ParamIndex::Block(0, kSlotVolume);
  synth.HostSetParameter(ParamIndex::Block(0, kSlotRelease), 0.5);
  const double before = synth.GetParam(volume)->Value();
  for (const bool bySolo : {false, true}) {
    project = {};
    SeqItem& item = project.tracks[0].items.emplace_back();
    item.length = 16;
    item.notes = {{0, 16, 60}};
    AddLane(0, volume, {{0, 0.01f}});
    Submit();
    Play();
    const double faded = host.Render(kBeat).Peak();
    (bySolo ? project.tracks[3].soloed : project.tracks[0].muted) = true;
    Submit();
    EXPECT_LT(host.Render(kBeat, 441).Peak(), 1.1 * faded);
    while (synth.engines[0].AreVoicesActive()) host.Render(441, 441);
    host.Render(1000, 441);
    EXPECT_EQ(synth.GetParam(volume)->Value(), before);
    Stop();
  }
}

// Whoever plays, on whichever oscillator; the key itself is heard as its knobs say.
TEST_F(AutomationTest, AFadedTrackStaysQuietUnderAKey) {
  const int volume = ParamIndex::Block(1, kSlotVolume);
  synth.EditParam(ParamIndex::Block(1, kSlotOscOn), 1);
  synth.EditParam(ParamIndex::Block(1, kSlotRelease), 2000);
  constexpr double kSong = 261.63, kKey = 659.26;  // Hz
  const struct {
    int track, param;  // whose lane has faded
  } fades[] = {{1, volume}, {kGlobalTrack, kParamMasterVolume}};
  for (const auto& fade : fades) {
    for (const bool stops : {false, true}) {
      for (const int playedTracks : {1, 2, -1}) {  // -1: all, and the pedal holds them
        project = {};
        project.tracks[1].items.emplace_back().length = 16;
        project.tracks[1].items[0].notes = {{0, 16, 60}};
        AddLane(fade.track, fade.param, {{0, 0.01f}});
        Submit();
        synth.SetRecordTrackMask(playedTracks, playedTracks);
        Play();
        const auto pedal = [&](int down) {
          host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 64, down));
        };
        pedal(127);
        host.Note(76, 100, 0, 2 * kBeat);
        const double faded = host.Render(kBeat).LevelAt(kSong, 0, kBeat / 2);
        project.tracks[1].muted = true;
        stops ? Stop() : Submit();
        const Sound after = host.Render(kBeat);
        EXPECT_LT(after.LevelAt(kSong, 0, kBeat / 4, kBeat / 2), faded + 0.01)
            << fade.param << stops << playedTracks;
        const bool isHeard = stops || fade.param == volume;
        EXPECT_EQ(after.LevelAt(kKey, 0, kBeat / 2) > 0.05, isHeard);
        Stop();
        pedal(0);
        host.Render(10 * kBeat);
      }
    }
  }
}

// Others would be too quiet as long as a release lasts, which may be ten seconds.
TEST_F(AutomationTest, WhatOthersAreHeardThroughDoesntWaitUntilAMutedTrackHasRungOut) {
  const int ofAnother = ParamIndex::Block(1, kSlotVolume);
  const double master = synth.GetParam(kParamMasterVolume)->Value();
  const double volume = synth.GetParam(ofAnother)->Value();
  synth.HostSetParameter(ParamIndex::Block(0, kSlotRelease), 1);
  for (const bool bySolo : {false, true}) {
    project = {};
    SeqItem& item = project.tracks[0].items.emplace_back();
    item.length = 16;
    item.notes = {{0, 16, 60}};
    AddLane(0, kParamMasterVolume, {{0, 0.01f}});
    AddLane(0, ofAnother, {{0, 0.01f}});
    Submit();
    Play();
    const double faded = host.Render(kBeat).Peak();
    (bySolo ? project.tracks[1].soloed : project.tracks[0].muted) = true;
    Submit();
    EXPECT_LT(host.Render(1000).Peak(0, 500), 1.1 * faded) << "it ends instead";
    EXPECT_EQ(synth.GetParam(kParamMasterVolume)->Value(), master);
    EXPECT_EQ(synth.GetParam(ofAnother)->Value(), volume);
    Stop();
  }
}

// A solo may silence the track whose lane moves it.
TEST_F(AutomationTest, ASoloThatALaneMovesStaysUntilTheLaneIsGone) {
  const int solo = ParamIndex::Block(2, kSlotSolo);
  AddLane(0, solo, {{0, 1}});
  Submit();
  Play();
  for (int i = 0; i < 10; ++i) {
    host.Render(300);
    EXPECT_TRUE(synth.GetParam(solo)->Bool());
  }
  synth.HostSetParameter(ParamIndex::Block(3, kSlotSolo), 1);
  host.Render(kBeat);
  EXPECT_FALSE(synth.GetParam(solo)->Bool()) << "a hand silences the lane";
  synth.HostSetParameter(ParamIndex::Block(3, kSlotSolo), 0);
  host.Render(kBeat);
  EXPECT_TRUE(synth.GetParam(solo)->Bool());

  project = synth.project;
  project.tracks[0].lanes.clear();
  synth.SubmitProject(project, synth.projectRevision);
  host.Render(1000);
  EXPECT_FALSE(synth.GetParam(solo)->Bool());
  EXPECT_FALSE(synth.project.tracks[2].soloed);
}

// In turns they would crackle.
TEST_F(AutomationTest, ALaneThatPlaysIsHeardAloneWhenTheHostMovesTheSameKnob) {
  AddLane(0, ParamIndex::Block(0, kSlotVolume), {{0, 1}, {16, 0.5f}});
  Submit();
  Play();
  for (int i = 0; i < 20; ++i) {
    host.Automate(ParamIndex::Block(0, kSlotVolume), 0.1);
    host.Render(100);
    const iplug::IParam& volume = *synth.GetParam(ParamIndex::Block(0, kSlotVolume));
    ASSERT_GT(volume.Normalize(volume.HeardValue()), 0.9) << i;
    EXPECT_NEAR(volume.OwnNormalized(), 0.1, 1e-6);
  }
}

// Who records the wheel for all at the song's end keeps what one track has before.
TEST_F(AutomationTest, AGlobalWheelAtRestLeavesTracksToTheirOwnLanes) {
  constexpr CurveType kStands = CurveType::Instant;
  AddLane(0, kPitchBendTarget, {{0, 1}});
  AddLane(kGlobalTrack, kPitchBendTarget, {{0, 0.5f, 0, kStands}, {1, 0.75f, 0, kStands}});
  Submit();
  Play();
  const double expected[][2] = {{1, 0}, {0.5, 0.5}};  // of both oscillators, beat by beat
  for (const auto& bends : expected) {
    host.Render(kBeat / 2);
    for (size_t o : {0, 1}) EXPECT_EQ(synth.engines[o].modulation.pitchBend, bends[o]) << o;
    host.Render(kBeat / 2);
  }
}

// Hosts tell where the wheels are when they start or loop.
TEST_F(AutomationTest, AWheelThatALaneMovesIsNotPulledAway) {
  AddLane(0, kPitchBendTarget, {{0, 0.75f}, {16, 1}});
  Submit();
  Play();
  for (const int position : {0, 64}) {
    host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, position), 100);
    for (int part = 0; part < 20; ++part) {
      host.Render(30);
      ASSERT_GE(synth.engines[0].modulation.pitchBend, 0.5) << part;
    }
  }
  Stop();
  host.Render(kBeat);
  EXPECT_EQ(synth.engines[0].modulation.pitchBend, 0);
}

// Whatever is done while lanes move parameters and wheels: the hand's last word holds after it.
TEST_F(AutomationTest, LeavesAllToTheHand) {
  std::mt19937 random(7);
  const auto below = [&](int count) { return int(random() % unsigned(count)); };
  const auto chance = [&](int percent) { return below(100) < percent; };
  const std::array<int, 5> params = {
      kParamMasterVolume, kParamMacro + 2, ParamIndex::Block(0, kSlotCutoff),
      ParamIndex::Block(1, kSlotArpOn), ParamIndex::RoutingMatrixParam(2, 0)};

  // The model: what hands have set, and what they can take back.
  std::map<int, double> own;
  double wheels[kOscillators][2] = {};
  struct Step {
    int param;
    double before;
  };
  std::vector<Step> steps;
  for (int param : params) own[param] = synth.GetParam(param)->Value();

  const auto isHeard = [&](const TrackSlot& track) {
    const bool anySolo = std::any_of(project.tracks.begin(), project.tracks.end(),
                                     [](const TrackSlot& other) { return other.soloed; });
    return !track.muted && (!anySolo || track.soloed);
  };
  const auto expectedWheel = [&](int o, int wheel) {
    double value = wheels[o][wheel];
    for (int t : {o, int(kGlobalTrack)}) {
      const TrackSlot& track = project.tracks[size_t(t)];
      for (const AutomationLane& lane : track.lanes) {
        const int target = wheel == 0 ? kPitchBendTarget : kModWheelTarget;
        const bool holds = isHeard(track) && !lane.bypass && lane.target == target;
        if (holds && synth.transport.playing) {
          value = wheel == 0 ? 2 * lane.points[0].value - 1 : lane.points[0].value;
        }
      }
    }
    return value;
  };

  const auto isMoved = [&](int param) {
    return synth.transport.playing &&
           std::any_of(project.tracks.begin(), project.tracks.end(), [&](const TrackSlot& track) {
             return isHeard(track) && std::any_of(track.lanes.begin(), track.lanes.end(),
                                                  [&](const AutomationLane& lane) {
                                                    return !lane.bypass && lane.target == param;
                                                  });
           });
  };

  for (int round = 0; round < 2000; ++round) {
    const int param = params[size_t(below(int(params.size())))];
    iplug::IParam& moved = *synth.GetParam(param);
    const double value = below(5) / 4.0;
    TrackSlot& track = project.tracks[size_t(below(kGlobalTrack + 1))];
    switch (below(12)) {
      case 0:
        Play(below(16));
        break;
      case 1:
        Stop();
        break;
      case 2:
      case 3: {
        const int target = chance(50) ? param : chance(50) ? kPitchBendTarget : kModWheelTarget;
        const bool moves = target >= 0;
        track.lanes.push_back({target, "", {{0, float(value)}}, false});
        if (moves) track.lanes.back().points.push_back({16, 1});
        break;
      }
      case 4:
        if (!track.lanes.empty()) track.lanes.pop_back();
        break;
      case 5:
        track.muted = !track.muted;
        break;
      case 6:
        track.soloed = !track.soloed;
        break;
      case 7:
        if (!track.lanes.empty()) track.lanes.back().bypass = !track.lanes.back().bypass;
        break;
      case 8:
        synth.HostSetParameter(param, value);
        own[param] = moved.Constrain(moved.Plain(value));
        break;
      case 9:
        synth.BeginInformHostOfParamChangeFromUI(param);
        if (chance(50)) host.Render(300);
        synth.SendParameterValueFromUI(param, value);
        synth.EndInformHostOfParamChangeFromUI(param);
        if (own[param] != moved.OwnValue()) steps.push_back({param, own[param]});
        own[param] = moved.Constrain(moved.Plain(value));
        break;
      case 10: {
        const int wheel = below(2), position = below(128);
        host.Midi(wheel == 0 ? iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, position)
                             : iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 1, position));
        for (auto& mine : wheels) {
          mine[wheel] = wheel == 0 ? ((position << 7) - 8192) / 8192.0 : position / 127.0;
        }
        break;
      }
      case 11:
        if (steps.empty() || !chance(50)) break;
        ASSERT_TRUE(synth.history.Undo());
        own[steps.back().param] = steps.back().before;
        steps.pop_back();
        break;
    }
    Submit();
    if (round % 200 == 0) RenderSong(4, chance(50));
    host.Render(1000 + below(700));  // a tick at the least
    for (const auto& [index, set] : own) {
      ASSERT_EQ(synth.GetParam(index)->OwnValue(), set) << round;
      ASSERT_TRUE(isMoved(index) || synth.GetParam(index)->Value() == set) << round;
    }
    for (int o = 0; o < kOscillators; ++o) {
      const Modulation& modulation = synth.engines[size_t(o)].modulation;
      ASSERT_EQ(modulation.pitchBend, expectedWheel(o, 0)) << round;
      ASSERT_EQ(modulation.modWheel, expectedWheel(o, 1)) << round;
    }
    if (round % 100 == 0) {
      const std::vector<double> saved = SavedParams();
      for (const auto& [index, set] : own) ASSERT_EQ(saved[size_t(index)], set) << round;
    }
  }
}

}  // namespace
}  // namespace zarvine
