#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <future>

#include "engine/ZarvineDSP.h"
#include "framework/media/AudioDecoder.h"
#include "framework/media/WavFile.h"
#include "media/OscillatorMedia.h"
#include "media/RenderCommands.h"
#include "media/VideoMedia.h"
#include "plugin/OfflineRender.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ArrangementPlayer.h"
#include "plugin/arrangement/ProjectLimits.h"
#include "songedit/ArrangementEditor.h"
#include "support/FullDisk.h"
#include "support/MediaFiles.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

using namespace zarvine;

namespace {

struct WavContent {
  int rate = 0;
  std::vector<float> samples;  // interleaved stereo
  int Peak() const {
    float peak = 0;
    for (float sample : samples) peak = std::max(peak, std::abs(sample));
    return int(std::lround(peak * 32768));
  }
};

class OfflineRenders : public testing::Test {
 protected:
  void AddNote(ProjectSnapshot& project, float start, float length = 0.5f) {
    std::vector<SeqItem>& items = project.tracks[0].items;
    if (items.empty()) items.emplace_back().length = 512;
    items[0].notes.push_back({start, length, 69, 100});
  }
  bool Render(float start, float end, const std::string& path,
              std::function<void(float)> progress = nullptr) {
    std::promise<bool> result;
    OfflineRenderJob job;
    job.startBeat = start;
    job.endBeat = end;
    job.path = path;
    job.withVideo = path.ends_with(".mp4");
    job.forTrack = forTrack;
    job.progress = std::move(progress);
    job.completion = [&](bool succeeded) { result.set_value(succeeded); };
    EXPECT_TRUE(synth.StartOfflineRender(std::move(job)));
    return result.get_future().get();
  }
  WavContent Read(const std::string& path) {
    const Sound sound = Sound::Load(path);
    EXPECT_EQ(sound.channels.size(), 2u);
    return {int(sound.rate), sound.Interleaved()};
  }
  int FilesLeft() {
    int count = 0;
    for ([[maybe_unused]] const auto& file : std::filesystem::directory_iterator(folder.Path())) {
      ++count;
    }
    return count;
  }

  void AddTone(SeqTrack& track) {
    iplug::WavWriter file(folder / "tone.wav", 44100, 1, iplug::WavWriter::Format::Float32);
    std::vector<float> samples(44100);
    for (size_t i = 0; i < samples.size(); ++i)
      samples[i] = float(0.3 * std::sin(0.05 * double(i)));
    file.Write(samples.data(), samples.size());
    EXPECT_TRUE(file.Close());
    SeqItem& clip = track.items.emplace_back();
    clip.start = 2;
    clip.length = 2;
    clip.filePath = folder / "tone.wav";
  }

  bool forTrack = false;
  UserFolder user;
  ScratchFolder folder;
  TestHost host{iplug::Deliverable::Vst3, 44100, 256};
  Zarvine& synth = host.Make<Zarvine>();
};

TEST_F(OfflineRenders, SoundIsAsLongAsItsBeatsAndAsLoudAsItGets) {
  ProjectSnapshot project;
  AddNote(project, 1);
  synth.SubmitProject(project, 0);
  const std::string path = folder / "song.wav";
  ASSERT_TRUE(Render(0, 8, path));
  const WavContent song = Read(path);
  EXPECT_EQ(song.rate, 44100);
  ASSERT_EQ(song.samples.size(), 2u * 176'400);
  EXPECT_EQ(song.Peak(), 32767);
  const auto first = std::find_if(song.samples.begin(), song.samples.end(),
                                  [](float sample) { return sample != 0; });
  EXPECT_NEAR(double(first - song.samples.begin()) / 2, 22050, 5);

  ASSERT_TRUE(Render(3, 3, path));
  EXPECT_EQ(Read(path).samples.size(), 2u * 23);
  ASSERT_TRUE(Render(4, 8, path));
  EXPECT_EQ(Read(path).Peak(), 0) << "silence stays silent";
  EXPECT_EQ(FilesLeft(), 1);
  EXPECT_FALSE(Render(0, 1, folder / "missing/song.wav"));
}

TEST_F(OfflineRenders, ASongSoundsTheSameInEveryRender) {
  const auto set = [&](int param, double value) {
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  };
  set(ParamIndex::Block(0, kSlotUnison), 4);
  set(ParamIndex::Block(0, kSlotRetrigger), 1);
  set(ParamIndex::Block(0, kSlotArpOn), 1);
  set(ParamIndex::PerOscArpRandom(0, 1), 100);  // notes
  set(ParamIndex::RoutingMatrixParam(kPedalReverb, 0), 1);
  set(kParamReverbMix, 50);
  ArrangementEditor editor(synth);
  AddTone(editor.tracks[size_t(editor.AddAudioTrack())]);
  editor.tracks[0].items.emplace_back().length = 8;
  editor.tracks[0].items[0].notes = {{0, 4, 69}};
  editor.Edited();
  synth.SetTempo(150);  // the clip plays faster
  ASSERT_TRUE(Render(0, 4, folder / "song.wav"));
  host.Note(50, 100, 0, 5000);
  host.Render(12345);
  ASSERT_TRUE(Render(0, 4, folder / "again.wav"));
  EXPECT_EQ(Read(folder / "song.wav").samples, Read(folder / "again.wav").samples);
}

TEST_F(OfflineRenders, TheInstrumentIsAsBeforeButForWhatWasEdited) {
  ProjectSnapshot project;
  AddNote(project, 0);
  project.loopStart = 2;
  project.loopEnd = 6;
  const uint64_t revision = synth.SubmitProject(project, 0);
  synth.SetSequencerPlaying(false, 3);
  bool isEdited = false;
  const auto edit = [&](float) {
    if (std::exchange(isEdited, true)) return;
    ProjectSnapshot next = project;
    AddNote(next, 5);
    next.loopStart = 4;
    // As from the window's thread.
    std::thread([&] {
      EXPECT_GT(synth.SubmitProject(next, revision), revision);
      synth.SetSequencerPlaying(false, 0);
      std::vector<double> silence(256, 1);
      std::vector<double*> outputs(size_t(synth.ConnectedOutputs()), silence.data());
      synth.ProcessBlock(nullptr, outputs.data(), 256);
      EXPECT_EQ(silence[7], 0);
    }).join();
  };
  ASSERT_TRUE(Render(0, 8, folder / "song.wav", edit));
  const WavContent song = Read(folder / "song.wav");
  const size_t sixthBeat = 5 * 22050 * 2;
  EXPECT_EQ(
      *std::max_element(song.samples.begin() + sixthBeat, song.samples.begin() + sixthBeat + 10000),
      0);

  EXPECT_FALSE(synth.offlineRender.active);
  EXPECT_FALSE(synth.transport.playing);
  EXPECT_EQ(synth.transport.position, 3);
  EXPECT_EQ(synth.player.Schedule().loop, (BeatRange{4, 6}));
  EXPECT_LT(host.Render(2000).Peak(), 1e-12);
  synth.SetSequencerPlaying(true, 4.5);
  EXPECT_GT(host.Render(22050).Peak(), 0.001) << "the edit plays on";
}

TEST_F(OfflineRenders, WhatIsEditedMeanwhileIsInTheSongButNotInTheFile) {
  ArrangementEditor editor(synth);
  AddTone(editor.tracks[size_t(editor.AddAudioTrack())]);
  editor.tracks[0].items.emplace_back().length = 8;
  editor.tracks[0].items[0].notes = {{0, 2, 57}, {4, 4, 60}};
  editor.tracks[0].lanes = {{kPitchBendTarget, "", {{0, 0.5f}, {8, 1}}, false}};
  editor.Edited();
  ASSERT_TRUE(Render(0, 8, folder / "song.wav"));

  const std::function<void()> edits[] = {
      [&] { editor.tracks[0].items.clear(); },
      [&] { editor.tracks[0].lanes.clear(); },
      [&] { editor.tracks[1].soloed = true; },
      [&] { editor.tracks[kMicTrack + 1].items.clear(); },
      [&] { editor.SetLengthBars(1); },
      [&] { synth.SetTempo(90); },
      [&] { synth.Panic(); },
      [&] { editor.preview.Play(1, 80, 100); },
  };
  for (const auto& edit : edits) {
    const auto now = [&, isDone = false](float) mutable {
      if (std::exchange(isDone, true)) return;
      std::thread([&] {
        edit();
        editor.Edited();
      }).join();
    };
    const ProjectSnapshot before = synth.project;
    ASSERT_TRUE(Render(0, 8, folder / "again.wav", now));
    EXPECT_EQ(Read(folder / "song.wav").samples, Read(folder / "again.wav").samples)
        << &edit - edits;
    const bool isEdit = &edit - edits < 6;
    EXPECT_EQ(synth.project == before, !isEdit) << &edit - edits;
    synth.SetTempo(120);
    synth.SubmitProject(before, 0);
    editor.FollowProject();
  }
}

TEST_F(OfflineRenders, PedalAndWheelsStandAfterItWhereTheyWereLeft) {
  const auto control = [](int number, int value) {
    return iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, number, value);
  };
  const auto bend = [](int value) {
    return iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, value & 127, value >> 7);
  };
  ProjectSnapshot project;
  AddNote(project, 0);
  synth.SubmitProject(project, 0);
  for (const bool isLifted : {false, true}) {
    for (const auto& message : {control(64, 127), control(1, 127), bend(0)}) host.Midi(message);
    host.Render(1000);
    const auto play = [&, isDone = false](float) mutable {
      if (std::exchange(isDone, true)) return;
      for (int moves = 0; moves < 5000; ++moves) synth.ProcessMidiMsg(bend(moves));
      synth.ProcessMidiMsg(bend(8192));
      synth.ProcessMidiMsg(control(1, 0));
      if (isLifted) synth.ProcessMidiMsg(control(64, 0));
    };
    ASSERT_TRUE(Render(0, 4, folder / "song.wav", play));
    host.Note(60, 100, 0, 1000);
    host.Render(22050);
    EXPECT_EQ(synth.engines[0].modulation.pitchBend, 0);
    EXPECT_EQ(synth.engines[0].modulation.modWheel, 0);
    EXPECT_EQ(synth.engines[0].IsVoiceSoundingForKey(60), !isLifted);
  }
}

// Hosts that stop end the notes of all channels.
TEST_F(OfflineRenders, APedalThatWentDownLastIsDownAfterIt) {
  synth.SubmitProject({}, 0);
  const auto play = [&](float) {
    for (int channel = 0; channel < 16; ++channel) {
      synth.ProcessMidiMsg(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, channel, 123, 0));
    }
    synth.ProcessMidiMsg(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 64, 127));
  };
  ASSERT_TRUE(Render(0, 4, folder / "song.wav", play));
  host.Note(60, 100, 0, 1000);
  host.Render(22050);
  EXPECT_TRUE(synth.engines[0].IsVoiceSoundingForKey(60));
}

TEST_F(OfflineRenders, OnlyOneRunsAndACancelledOneLeavesNothing) {
  for (const char* name : {"song.wav", "film.mp4"}) {
    SCOPED_TRACE(name);
    OfflineRenderJob job;
    job.endBeat = 512;
    job.path = folder / name;
    job.withVideo = job.path.ends_with(".mp4");
    std::promise<void> begun;
    job.progress = [&, isFirst = true](float) mutable {
      if (std::exchange(isFirst, false)) begun.set_value();
    };
    std::atomic<int> result{-1};
    job.completion = [&](bool succeeded) { result = succeeded; };
    ASSERT_TRUE(synth.StartOfflineRender(job));
    begun.get_future().wait();
    EXPECT_FALSE(synth.StartOfflineRender(OfflineRenderJob{}));
    EXPECT_GT(FilesLeft() + !job.withVideo, 0);
    std::vector<uint8_t> state;
    EXPECT_TRUE(synth.HostSaveState(state));
    EXPECT_TRUE(synth.HostLoadState(state.data(), state.size()));  // ends it
    EXPECT_EQ(result, 0);
    EXPECT_EQ(FilesLeft(), 0);
  }
}

// What the master turns down is far louder before it, and a track's gain has an end.
TEST_F(OfflineRenders, ATrackComesBackAsLoudAsALoudSongWas) {
  ProjectSnapshot project;
  for (int voice = 0; voice < 8; ++voice) AddNote(project, 0, 2);
  for (int voice = 0; voice < 8; ++voice) project.tracks[0].items[0].notes[voice].pitch += voice;
  synth.HostSetParameter(ParamIndex::Block(0, kSlotVolume), 1);
  synth.HostSetParameter(kParamMasterVolume, 0.1);
  const auto play = [&] {
    synth.SubmitProject(project, 0);
    host.Render(4410);
    synth.SetSequencerPlaying(true, 0);
    const Sound sound = host.Render(44100);
    synth.SetSequencerPlaying(false, 0);
    return sound;
  };
  const Sound before = play();
  forTrack = true;
  const std::string path = folder / "track.wav";
  ASSERT_TRUE(Render(0, 2, path));
  ASSERT_GT(synth.offlineRender.peak, 8);

  project.tracks[0].items.clear();
  AudioTrackSlot& track = project.audioTracks.emplace_back();
  track.gain = ProjectLimits::kLoudestGain;
  SeqItem& clip = track.clips.emplace_back();
  clip.filePath = path;
  clip.length = 2;
  synth.GetClipSample(path);
  const Sound again = play();
  for (const size_t frame : {5000u, 20000u, 40000u}) {
    EXPECT_NEAR(again.channels[0][frame], before.channels[0][frame], 1e-3);
  }
}

// The text that ffprobe prints of a film.
std::string Probe(const std::string& path) {
  const std::string command =
      "ffprobe -v error -count_frames -of csv=p=0 -show_entries stream=codec_name,width,height,"
      "sample_rate,channels,nb_read_frames,r_frame_rate " +
      path;
  FILE* pipe = popen(command.c_str(), "r");
  std::string text;
  for (int c; (c = fgetc(pipe)) != EOF;) text += char(c);
  pclose(pipe);
  return text;
}

std::vector<float> SoundOf(const std::string& film) {
  iplug::AudioDecoder sound(film);
  std::vector<float> samples, piece;
  while (sound.Read(piece)) samples.insert(samples.end(), piece.begin(), piece.end());
  return samples;
}

TEST_F(OfflineRenders, AFilmShowsWhatSoundsWhenItSounds) {
  ProjectSnapshot project;
  AddNote(project, 3, 0.1f);
  synth.SubmitProject(project, 0);
  float progress = 0;
  const std::string path = folder / "film.mp4";
  ASSERT_TRUE(Render(0, 8, path, [&](float now) {
    EXPECT_GE(now, progress);
    progress = now;
  })) << synth.offlineRender.error;
  EXPECT_EQ(progress, 1);
  EXPECT_EQ(FilesLeft(), 1);
  const std::string streams = Probe(path);
  EXPECT_EQ(streams.substr(0, streams.find('\n')), "h264,1280,720,30/1,120");
  EXPECT_NE(streams.find("aac,44100,2,"), std::string::npos) << streams;

  const std::vector<float> samples = SoundOf(path);
  EXPECT_NEAR(double(samples.size()) / 2 / 44100, 4, 0.03);
  const auto first = std::find_if(samples.begin(), samples.end(),
                                  [](float sample) { return std::abs(sample) > 0.01f; });
  const double heard = double(first - samples.begin()) / 2 / 44100;
  EXPECT_NEAR(heard, 1.5, 0.01);

  std::string error;
  const auto reader = ZarvineVideoMedia::CreateReader(path, error, 0, false);
  ZarvineVideoMedia::SharedFrame frame, before;
  ASSERT_TRUE(reader->ReadFrame(0, before, error));
  double seen = 0;
  for (bool isSeen = false; !isSeen && seen < 4; seen += 1 / 30.0) {
    ASSERT_TRUE(reader->ReadFrame(seen, frame, error));
    for (size_t i = 0; i < frame->pixels.size(); i += 4) {
      isSeen |= std::abs(frame->pixels[i + 1] - before->pixels[i + 1]) > 60;
    }
  }
  EXPECT_NEAR(seen - 1 / 30.0, heard, 1 / 30.0);
}

TEST_F(OfflineRenders, ALoudSongIsNotCutOffInItsFilm) {
  ProjectSnapshot project;
  AddNote(project, 0, 4);
  synth.SubmitProject(project, 0);
  synth.HostSetParameter(ParamIndex::Block(0, kSlotVolume), 1);
  const std::string path = folder / "film.mp4";
  ASSERT_TRUE(Render(0, 2, path)) << synth.offlineRender.error;
  const std::vector<float> samples = SoundOf(path);
  const auto highest = std::count_if(samples.begin(), samples.end(),
                                     [](float sample) { return std::abs(sample) > 0.9f; });
  EXPECT_GT(highest, 0);
  EXPECT_LT(double(highest) / double(samples.size()), 0.3) << "a sine stays one";
}

TEST_F(OfflineRenders, FilmsFollowTheWindowAndVideosTheirSample) {
  // It becomes brighter each second.
  const std::string video = folder / "video.mp4";
  MakeMediaFile(
      video, "-f lavfi -i color=gray:s=64x64:r=10:d=4 -vf 'geq=lum=40+floor(T)*50:cb=128:cr=128'");
  const auto set = [&](int slot, double value) {
    const int param = ParamIndex::Block(0, slot);
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  };
  set(kSlotWaveform, kWaveSample);
  set(kSlotPhase, 270);  // where notes would start
  synth.media[0].Update([&](OscillatorMedia& media) {
    media.videoPath = video;
    media.videoTrimEnd = 0.9;
  });
  synth.offlineRender.pictureAspect = 0.5f;
  const std::string path = folder / "film.mp4";
  ASSERT_TRUE(Render(0, 0.1f, path)) << synth.offlineRender.error;
  std::string error;
  const auto reader = ZarvineVideoMedia::CreateReader(path, error, 0, false);
  EXPECT_EQ(reader->Info().width, 640);
  EXPECT_EQ(reader->Info().height, 1280);
  ZarvineVideoMedia::SharedFrame frame;
  ASSERT_TRUE(reader->ReadFrame(0, frame, error));
  EXPECT_NEAR(frame->pixels[640 * 640 * 4 + 1280 + 1], (40 + 2 * 50 - 16) * 255 / 219.0, 4);
}

TEST_F(OfflineRenders, AFullDiskLeavesNothing) {
  const FullDisk disk(2000);
  EXPECT_FALSE(Render(0, 1, folder / "song.wav"));
  EXPECT_FALSE(Render(0, 4, folder / "film.mp4"));
  EXPECT_NE(synth.offlineRender.error, "");
  EXPECT_EQ(FilesLeft(), 0);
}

TEST_F(OfflineRenders, CommandsChooseRangeAndPlace) {
  EXPECT_EQ(ChooseRenderRange({4, 8}, 16), (BeatRange{4, 8}));
  EXPECT_EQ(ChooseRenderRange({0, 0}, 12), (BeatRange{0, 12}));
  EXPECT_EQ(ChooseRenderRange({0, 0}, 0), (BeatRange{0, 16}));

  std::string error;
  const std::pair<const char*, const char*> presets[] = {
      {"", "Default"}, {"p/Why?. ..fxp", "Why_"}, {"/x/....fxp", "Default"}, {"a|b\n.fxp", "a_b_"}};
  for (const auto& [preset, name] : presets) {
    const std::filesystem::path path = NewTrackRenderPath(folder.Path(), preset, error);
    EXPECT_EQ(path.parent_path(), folder / "Render/" + name) << preset;
  }
  const std::string first = NewTrackRenderPath(folder.Path(), "", error);
  WriteFile(first, "");
  EXPECT_EQ(NewTrackRenderPath(folder.Path(), "", error),
            first.substr(0, first.size() - 4) + "_2.wav");
  EXPECT_EQ(NewTrackRenderPath(first, "", error), "");
  EXPECT_EQ(error, "Could not create the render destination.");
}

TEST_F(OfflineRenders, CommandsTellHowItWent) {
  RenderCommands commands(synth);
  const auto finish = [&] {
    while (true) {
      if (const auto finished = commands.Poll()) return *finished;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  };
  ASSERT_TRUE(commands.Start(RenderKind::kToFile, folder / "song.wav", {0, 1}));
  EXPECT_FALSE(commands.Start(RenderKind::kToFile, folder / "song.wav", {0, 1}));
  EXPECT_TRUE(finish().succeeded);
  EXPECT_FALSE(commands.Poll());

  for (const auto& [kind, caption] : {std::pair(RenderKind::kToFile, "Render to File"),
                                      std::pair(RenderKind::kToTrack, "Render to Track")}) {
    ASSERT_TRUE(commands.Start(kind, folder / "missing/song.wav", {0, 1}));
    const auto failed = finish();
    EXPECT_EQ(failed.caption, caption);
    EXPECT_EQ(failed.failure,
              "Could not render the file. Check the destination and available disk space.");
  }
  ASSERT_TRUE(commands.Start(RenderKind::kVideoToFile, folder / "missing/film.mp4", {0, 1}));
  EXPECT_EQ(finish().failure, "The system could not create the sampled-video file.");

  const std::function<void()> ends[] = {[&] { commands.Cancel(); },
                                        [&] { synth.ResetToInitPreset(); }};
  for (const auto& end : ends) {
    ASSERT_TRUE(commands.Start(RenderKind::kVideoToFile, folder / "film.mp4", {0, 512}));
    end();
    const auto ended = finish();
    EXPECT_FALSE(ended.succeeded);
    EXPECT_EQ(ended.failure, "");
  }
}

}  // namespace
