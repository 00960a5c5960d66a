// Sounds that leave the instrument: exports, recordings of the output and of the microphone.
#include <gtest/gtest.h>

#include <cmath>

#include "engine/ZarvineDSP.h"
#include "framework/media/WavFile.h"
#include "media/AudioFileDecoder.h"
#include "media/WavExport.h"
#include "plugin/LiveRecording.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/FakeDesktop.h"
#include "support/FullDisk.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

namespace fs = std::filesystem;

class Exports : public testing::Test {
 protected:
  const UserFolder user;
  const ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();

  void SetSample(std::vector<float> samples, double rate = 48000) {
    synth.engines[2].sample.Set(std::make_shared<SampleBuffer>(std::move(samples), rate));
  }
  static DecodedAudio Read(const std::string& path) {
    DecodedAudio audio;
    EXPECT_TRUE(DecodeAudioFile(path, audio)) << path;
    return audio;
  }
  std::vector<std::string> FilesIn(const std::string& name) {
    std::vector<std::string> files;
    for (const auto& entry : fs::directory_iterator(user / name)) files.push_back(entry.path());
    std::sort(files.begin(), files.end());
    return files;
  }
};

float Step(int value) { return float(value / 32768.0); }  // of a file with 16 bits

TEST_F(Exports, OnlySamplesAboveFullScaleAreTurnedDown) {
  SetSample({2, -1, 0.5f, NAN, INFINITY}, 22050.7);
  ASSERT_TRUE(synth.WriteOscillatorSampleWav(2, folder / "a.wav"));
  const DecodedAudio loud = Read(folder / "a.wav");
  EXPECT_EQ(loud.samples, (std::vector<float>{Step(32767), Step(-16383), Step(8191), 0, 0}));
  EXPECT_EQ(loud.sampleRate, 22050);
  SetSample({0.8f});
  ASSERT_TRUE(synth.WriteOscillatorSampleWav(2, folder / "a.wav"));
  EXPECT_EQ(Read(folder / "a.wav").samples[0], Step(int(0.8f * 32767)));
  EXPECT_FALSE(synth.WriteOscillatorSampleWav(3, folder / "b.wav")) << "there is none";

  SetSample(std::vector<float>(10000, 0.5f));
  const FullDisk disk(10000);
  EXPECT_FALSE(synth.WriteOscillatorSampleWav(2, folder / "a.wav"));
  EXPECT_EQ(Read(folder / "a.wav").Frames(), 1) << "the old file stays";
}

TEST_F(Exports, DialogsProposeNamesAndTellFailures) {
  TestEditor editor(synth);
  FakeDesktop desktop;
  EXPECT_FALSE(synth.ExportOscillatorSampleDialog(2));
  EXPECT_EQ(editor.Graphics().GetMessageBox().Text(),
            "No sample is loaded in this oscillator to export.");
  editor.AnswerBox(iplug::igraphics::kResultOK);

  SetSample(std::vector<float>(10000, 0.5f));
  desktop.AnswerNext(folder / "mine");
  ASSERT_TRUE(synth.ExportOscillatorSampleDialog(2));
  editor.Advance(20);
  EXPECT_EQ(desktop.questions.back().name, "OSC_3_Sample");
  EXPECT_EQ(desktop.questions.back().folder, user / "Recorded");
  EXPECT_EQ(Read(folder / "mine.wav").Frames(), 10000);

  desktop.AnswerNext(folder / "missing/mine.wav");
  synth.ExportOscillatorSampleDialog(2);
  editor.Advance(20);
  EXPECT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
  editor.AnswerBox(iplug::igraphics::kResultOK);

  WriteFile(folder / "loop.flac", "bytes");
  desktop.AnswerNext(folder / "copy");
  ASSERT_TRUE(synth.ExportSampleFileDialog(folder / "loop.flac"));
  editor.Advance(20);
  EXPECT_EQ(desktop.questions.back().name, "loop");
  EXPECT_EQ(ReadFile(folder / "copy.flac"), "bytes");
  EXPECT_FALSE(synth.ExportSampleFileDialog(folder.Path()));
}

TEST_F(Exports, ASampledVideoIsNeverLost) {
  TestEditor editor(synth);
  FakeDesktop desktop;
  const std::string video = user / "Recorded/sampled.mp4";
  const auto save = [&](const std::string& to) {
    WriteFile(video, "film");
    desktop.AnswerNext(to);
    ASSERT_TRUE(synth.ExportSampledVideoDialog(video));
    editor.Advance(20);
  };
  save(folder / "missing/film.mp4");
  EXPECT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
  editor.AnswerBox(iplug::igraphics::kResultOK);
  EXPECT_TRUE(fs::exists(video));
  save(folder / "film.mp4");
  EXPECT_EQ(ReadFile(folder / "film.mp4"), "film");
  EXPECT_FALSE(fs::exists(video));

  const iplug::PathQuestion& proposed = desktop.questions.back();
  save(proposed.folder + "/" + proposed.name);
  EXPECT_FALSE(editor.Graphics().GetMessageBox().IsOpen()) << "it lies there already";
  EXPECT_EQ(ReadFile(video), "film");
  for (const int answer : {iplug::igraphics::kResultNo, iplug::igraphics::kResultYes}) {
    save("");
    EXPECT_TRUE(fs::exists(video)) << "cancelled: it asks";
    editor.AnswerBox(answer);
    EXPECT_EQ(fs::exists(video), answer == iplug::igraphics::kResultNo);
    if (editor.Graphics().GetMessageBox().IsOpen()) editor.AnswerBox(iplug::igraphics::kResultOK);
  }
}

TEST_F(Exports, RecordingsAreSavedJustBelowFullScale) {
  const auto record = [&](float level, size_t samples) {
    synth.RecordLiveOutput();
    ASSERT_TRUE(synth.recording.armed);
    std::fill_n(synth.recording.samples.begin(), samples, level);
    synth.recording.samples[1] = NAN;
    synth.recording.written = samples;
    synth.RecordLiveOutput();
    EXPECT_FALSE(synth.recording.armed);
  };
  record(0.5f, 200);
  record(0, 100);  // within the same second
  const auto files = FilesIn("Recorded");
  ASSERT_EQ(files.size(), 2u);
  const DecodedAudio half = Read(files[0]), silence = Read(files[1]);
  EXPECT_EQ(half.Frames(), 100);
  EXPECT_EQ(half.channels, 2);
  EXPECT_EQ(half.samples[0], Step(32111));
  EXPECT_EQ(half.samples[1], 0);
  EXPECT_EQ(PeakLevel(silence.samples), 0);
}

TEST_F(Exports, ARecordingOf30SecondsSavesItself) {
  synth.RecordLiveOutput();
  host.Note(60, 100);
  host.Render(1'440'000 + 2000, 4096);
  EXPECT_FALSE(synth.recording.armed);
  EXPECT_TRUE(synth.recording.samples.empty());
  const auto files = FilesIn("Recorded");
  ASSERT_EQ(files.size(), 1u);
  EXPECT_EQ(Read(files[0]).Frames(), 1'440'000);
}

TEST_F(Exports, ARecordingThatFindsNoRoomIsKept) {
  TestEditor editor(synth);
  synth.RecordLiveOutput();
  synth.recording.written = 20000;
  {
    const FullDisk disk(10000);
    synth.RecordLiveOutput();
    editor.Advance(100);
  }
  ASSERT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
  EXPECT_TRUE(FilesIn("Recorded").empty());
  editor.AnswerBox(iplug::igraphics::kResultYes);
  EXPECT_EQ(FilesIn("Recorded").size(), 1u);
  EXPECT_TRUE(synth.recording.samples.empty());
}

// ---- The microphone

class Takes : public Exports {
 protected:
  Takes() {
    host.Input({48000, {std::vector<double>(480000, 0.25), std::vector<double>(480000, -0.5)}});
    synth.SetMicTrackArmed(true);
    synth.SetSequencerRecording(true);
    synth.SetSequencerPlaying(true, 2);
  }
  std::vector<SeqItem> Collect() { return synth.CollectMicTakes(message); }
  std::string message;
};

TEST_F(Takes, BecomeClipsWhereTheyWerePlayed) {
  host.Render(24000);
  EXPECT_TRUE(Collect().empty()) << "it goes on";
  EXPECT_TRUE(synth.HasMicTakes());
  host.Render(12000);
  synth.SetSequencerRecording(false);
  const auto clips = Collect();
  ASSERT_EQ(clips.size(), 1u);
  EXPECT_EQ(clips[0].start, 2);
  EXPECT_FLOAT_EQ(clips[0].length, 1.5f);
  const DecodedAudio take = Read(clips[0].filePath);
  EXPECT_EQ(take.Frames(), 36000);
  EXPECT_EQ(take.samples[0], 0.25f);
  EXPECT_EQ(take.samples[1], -0.5f);
  EXPECT_FALSE(synth.HasMicTakes());
  EXPECT_TRUE(Collect().empty());
  EXPECT_EQ(message, "");
}

// A host plays at its own tempo, the clips of the arrangement at the project's.
TEST_F(Takes, SoundAsTheyWereRecordedInAHost) {
  host.time = iplug::HostTime{.tempo = 96};
  std::vector<double> ramp(48000);
  for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = double(i) / 100000;
  host.Input({48000, {ramp, ramp}});
  host.Render(48000);
  synth.SetSequencerRecording(false);
  std::vector<SeqItem> clips = Collect();
  ASSERT_EQ(clips.size(), 1u);
  EXPECT_FLOAT_EQ(clips[0].length, 1.6f);

  ProjectSnapshot project;
  project.audioTracks.emplace_back().clips = clips;
  synth.SubmitProject(project, 0);
  synth.settings.enableDCBlocker = false;
  synth.SetSequencerPlaying(true, 2);
  const Sound again = host.Render(48000);
  for (const size_t frame : {12000u, 24000u, 47000u}) {
    EXPECT_NEAR(again.channels[0][frame], ramp[frame], 1e-4) << frame;
  }
}

TEST_F(Takes, EndWhereTheMusicJumps) {
  host.Render(10000);
  synth.SetSequencerPlaying(false, 0);
  synth.SetSequencerPlaying(true, 8);
  host.Render(10000);
  const auto clips = Collect();
  ASSERT_EQ(clips.size(), 1u) << "the second goes on";
  EXPECT_EQ(clips[0].start, 2);
  host.Render(100);
  synth.SubmitProject({}, 0);
  EXPECT_TRUE(Collect().empty()) << "another project was loaded";
  EXPECT_EQ(FilesIn("User Samples").size(), 2u) << "but the take is kept";
}

// A singer hears the song late, and the voice comes in later still.
TEST_F(Takes, LieWhereTheSongWasHeard) {
  constexpr int kLate = 4800;
  std::vector<double> ramp(480000);
  for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = double(i) / 1e6;
  host.Input({48000, {ramp, ramp}});
  synth.SetInputLatency(0.1);
  synth.SetLoopRange(1, 3);
  host.Render(24000 + 30000);
  synth.SetTempo(60);
  host.Render(6000);
  synth.SetSequencerPlaying(false, 0);
  host.Render(6000);
  const auto clips = Collect();
  // The sound from before the song was heard is there for who makes the clip longer.
  const struct {
    float start, length, offset;  // beats
    int first, frames;            // of the sound that came in
  } expected[] = {{2, 1, 0.1f, 0, kLate + 24000},
                  {1, 1.25f, 0, kLate + 24000, 30000},
                  {2.25f, 0.125f, 0, kLate + 54000, 6000}};
  ASSERT_EQ(clips.size(), std::size(expected));
  for (size_t i = 0; i < clips.size(); ++i) {
    const DecodedAudio take = Read(clips[i].filePath);
    EXPECT_NEAR(clips[i].start, expected[i].start, 1e-4);
    EXPECT_NEAR(clips[i].length, expected[i].length, 1e-4);
    EXPECT_FLOAT_EQ(clips[i].offset, expected[i].offset);
    EXPECT_EQ(take.Frames(), expected[i].frames);
    EXPECT_NEAR(take.samples[0], ramp[size_t(expected[i].first)], 1e-7);
  }
}

// A server moves the sound to another device, or lets more of it wait.
TEST_F(Takes, FollowAnotherLatencyFromTheNextRoundOn) {
  std::vector<SeqItem> clips;
  const auto render = [&](int frames) {
    host.Render(frames);
    for (SeqItem& clip : Collect()) clips.push_back(std::move(clip));
  };
  synth.SetLoopRange(2, 3);
  for (const int late : {2400, 9600, 4800}) {
    synth.SetInputLatency(late / 48000.0);
    render(24000);
  }
  synth.SetSequencerRecording(false);
  render(6000);
  const struct {
    int before, frames;  // that come in before the song is heard, and that belong to it
  } expected[] = {{2400, 24000}, {7200, 24000 - 4800}, {0, 24000}};
  ASSERT_EQ(clips.size(), std::size(expected));
  for (size_t i = 0; i < clips.size(); ++i) {
    EXPECT_EQ(clips[i].start, 2);
    EXPECT_NEAR(clips[i].offset, expected[i].before / 24000.0, 1e-4);
    EXPECT_NEAR(clips[i].length, expected[i].frames / 24000.0, 1e-4);
  }
}

TEST_F(Takes, TellWhyARecordingEnded) {
  host.Render(70000);
  ASSERT_EQ(Collect().size(), 1u);
  EXPECT_TRUE(message.starts_with("Mic recording stopped because")) << message;
}

TEST_F(Takes, StayUntilTheyAreOnTheDisk) {
  TestEditor editor(synth);
  const auto clips = [&] { return synth.project.audioTracks[0].clips.size(); };
  const auto record = [&] {
    synth.SetMicTrackArmed(true);
    synth.SetSequencerRecording(true);
    host.Render(10000);
    synth.SetSequencerRecording(false);
    synth.SetMicTrackArmed(true);
    const FullDisk disk(10000);
    editor.Advance(100);
    EXPECT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
    EXPECT_FALSE(synth.transport.micTrackArmed);
    EXPECT_EQ(FilesIn("User Samples").size(), clips());
  };
  record();
  editor.Advance(100);
  EXPECT_EQ(clips(), 0u) << "nobody has answered";
  editor.AnswerBox(iplug::igraphics::kResultYes);
  editor.Advance(100);
  ASSERT_EQ(clips(), 1u);
  EXPECT_EQ(Read(synth.project.audioTracks[0].clips[0].filePath).Frames(), 10000);

  record();
  int quits = 0;
  synth.OnQuitRequested([&] { ++quits; });
  EXPECT_EQ(quits, 0);
  editor.AnswerBox(iplug::igraphics::kResultYes);
  EXPECT_EQ(quits, 1);
  EXPECT_EQ(clips(), 2u);

  record();
  editor.AnswerBox(iplug::igraphics::kResultNo);
  editor.Advance(100);
  EXPECT_EQ(clips(), 2u);
  EXPECT_FALSE(synth.HasMicTakes());
}

// While one is recorded, its file and a state that is saved have what came so far.
TEST_F(Takes, OutlastACrash) {
  std::vector<double> ramp(480000);
  for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = double(i) / 1e6;
  host.Input({48000, {ramp, ramp}});
  const auto record = [&](int pieces) {
    for (int i = 0; i < pieces; ++i) {
      host.Render(20000);
      EXPECT_TRUE(Collect().empty());
    }
  };
  record(3);
  {
    const FullDisk disk(500'000);
    record(4);
  }
  record(3);
  std::vector<uint8_t> state;
  synth.KeepRecordedSoFar(nullptr, synth.projectRevision);
  ASSERT_TRUE(synth.HostSaveState(state));
  TestHost next;
  Zarvine& again = next.Make<Zarvine>();
  ASSERT_TRUE(again.HostLoadState(state.data(), state.size()));
  const std::vector<SeqItem>& found = again.project.audioTracks[0].clips;
  ASSERT_EQ(found.size(), 1u);
  EXPECT_GE(found[0].length, 7);
  EXPECT_GE(Read(found[0].filePath).Frames(), 160'000);

  synth.SetSequencerRecording(false);
  const std::vector<SeqItem> clips = Collect();
  ASSERT_EQ(clips.size(), 1u);
  EXPECT_EQ(clips[0].filePath, found[0].filePath);
  const DecodedAudio take = Read(clips[0].filePath);
  ASSERT_EQ(take.Frames(), 200'000);
  for (size_t i = 0; i < 200'000; ++i) ASSERT_EQ(take.samples[2 * i], float(ramp[i])) << i;
}

}  // namespace
}  // namespace zarvine
