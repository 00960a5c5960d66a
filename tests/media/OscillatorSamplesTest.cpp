// Samples, videos and pictures of the oscillators.
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <thread>

#include "engine/ZarvineDSP.h"
#include "framework/media/WavFile.h"
#include "media/AudioFileDecoder.h"
#include "media/LinkFiles.h"
#include "media/OscillatorMedia.h"
#include "media/SampleFolders.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "support/MediaFiles.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

// Members are built in this order and destroyed in reverse, so both folders exist before the synth
// is made and outlast it.
class OscillatorSamples : public testing::Test {
 protected:
  const UserFolder user;
  const ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();

  // Automation carries normalized values, so the waveform's number goes through the parameter's
  // own Normalize first.
  void Play(int oscillator) {
    const int waveform = ParamIndex::Block(oscillator, kSlotWaveform);
    host.Automate(waveform, synth.GetParam(waveform)->Normalize(kWaveSample));
  }
  // Takes interleaved samples and divides by the channels to get frames: six values in two
  // channels are three frames. Float32 lets values beyond 1 and even NAN reach the file, which the
  // tests of the loader need.
  std::string Wav(const std::string& name, const std::vector<float>& samples, int channels = 1) {
    iplug::WavWriter file(folder / name, 44100, channels, iplug::WavWriter::Format::Float32);
    file.Write(samples.data(), samples.size() / size_t(channels));
    EXPECT_TRUE(file.Close());
    return folder / name;
  }
  // Returns a copy, so what a test holds doesn't change with later loads.
  OscillatorMedia Media(int oscillator) { return *synth.media[size_t(oscillator)].Get(); }
};

TEST_F(OscillatorSamples, EveryFormatSoundsAtItsPitch) {
  // The rates differ on purpose. A rate that is ignored would move the tone: 22050 taken for 44100
  // would put 300 Hz at 600.
  const std::tuple<const char*, int, const char*> sources[] = {
      {"a.wav", 22050, ""},
      {"a.flac", 96000, ""},
      {"a.mp3", 44100, "-b:a 192k"},
      {"a.m4a", 48000, ""},
      {"a.ogg", 44100, ""},
      {"a.aiff", 48000, ""},
      {"a.mp4", 44100, "-f lavfi -i testsrc=s=64x64:d=1.5 -shortest"}};
  for (const auto& [name, rate, arguments] : sources) {
    MakeTone(folder / name, 300, rate, 1.5, arguments);
    ASSERT_TRUE(synth.LoadOscillatorSample(0, folder / name)) << name;
    Play(0);
    // Key 60 plays a sample at its own pitch, so these keys should give 300, 378 and 449.5 Hz.
    for (int key : {60, 64, 67}) host.Note(key, 100, 0, 40000);
    const Sound chord = host.Render(48000);
    for (int semitones : {0, 4, 7}) {
      const double hz = 300 * std::exp2(semitones / 12.0);
      // Compares each expected pitch with one 3 % higher, about half a semitone. A pitch that is
      // slightly off fails too, as does noise that is equally loud at both.
      EXPECT_GT(chord.LevelAt(hz, 0, 9600, 38400), 10 * chord.LevelAt(hz * 1.03, 0, 9600, 38400))
          << name << " " << semitones;
    }
    // The notes last 40000 of the first 48000 samples. This second stretch gives their ends time
    // to fade before the next format is measured.
    host.Render(48000);
  }
}

TEST_F(OscillatorSamples, TheMeanOfTheChannelsPlays) {
  // Each of the three frames holds 1 and -1, whose mean is 0. Taking one channel alone would give
  // ones or minus ones.
  ASSERT_TRUE(synth.LoadOscillatorSample(1, Wav("a.wav", {1, -1, 1, -1, 1, -1}, 2)));
  const auto sample = synth.engines[1].sample.Get();
  EXPECT_EQ(sample->data, std::vector<float>(3));
  EXPECT_EQ(sample->sampleRate, 44100);
  ASSERT_TRUE(synth.LoadOscillatorSample(1, Wav("b.wav", {0.1f, 1.5f, NAN})));
  // Values above 1 are kept as they are, while NAN becomes 0.
  EXPECT_EQ(synth.engines[1].sample.Get()->data, (std::vector<float>{0.1f, 1.5f, 0}));
}

TEST_F(OscillatorSamples, FilesThatGrowBeyondTheMemoryAreRefused) {
  const std::string path = folder / "silence.flac";
  // Silence packs into a small FLAC file but unpacks to 60 * 48000 = 2880000 samples, so the size
  // of the file can't tell whether it fits.
  MakeMediaFile(path, "-f lavfi -i anullsrc=r=48000:cl=mono -t 60 -frame_size 65535");
  DecodedAudio audio;
  std::string error;
  // The limit is inclusive: exactly as many samples as the file has pass, and one less below is
  // refused.
  EXPECT_TRUE(DecodeAudioFile(path, audio, &error, nullptr, Channels::kAll, 60 * 48000)) << error;
  EXPECT_EQ(audio.samples.capacity(), 60 * 48000) << "room that nobody needs";
  EXPECT_FALSE(DecodeAudioFile(path, audio, &error, nullptr, Channels::kAll, 60 * 48000 - 1));
  EXPECT_EQ(error, "It is too long for the memory.");
  // The same object still held the first decoding, so a refusal has to empty it.
  EXPECT_TRUE(audio.samples.empty());
}

TEST(AudioFile, WithoutAFrameIsRefused) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "a.ogg", "-f lavfi -i sine=d=0.5 -c:a libvorbis");
  std::string file;
  ASSERT_TRUE(iplug::ReadWholeFile(folder / "a.ogg", file));
  // The headers at the start stay whole. The decoder can recognize the format and must still fail
  // when no sound comes out, instead of returning an empty success.
  file.resize(file.size() - 50);  // in the only page that has any
  ASSERT_TRUE(iplug::WriteWholeFile(folder / "a.ogg", file));
  DecodedAudio audio;
  std::string error;
  EXPECT_FALSE(DecodeAudioFile(folder / "a.ogg", audio, &error));
  EXPECT_NE(error, "");
}

TEST_F(OscillatorSamples, OnlyAnotherFileIsAnEdit) {
  const auto steps = [&] { return synth.history.UndoStack().size(); };
  const std::string a = Wav("a.wav", {1, 2}), b = Wav("b.wav", {3});
  SampleSlot& slot = synth.engines[2].sample;
  synth.LoadOscillatorSample(2, a);
  // Takes over the loaded sample as the audio side would, so that the generation counts it before
  // the next load.
  slot.TakeNewest();
  const int generation = slot.Generation();
  EXPECT_EQ(steps(), 1u);
  synth.LoadOscillatorSample(2, a);
  slot.TakeNewest();
  // The same path is read again and replaces the sample, though it adds no step to undo.
  EXPECT_EQ(slot.Generation(), generation + 1);
  EXPECT_EQ(steps(), 1u);
  synth.LoadOscillatorSample(2, b);
  EXPECT_EQ(steps(), 2u);
  // What can't be read is silent and remembered: another computer may have it.
  EXPECT_FALSE(synth.LoadOscillatorSample(2, "/missing.wav"));
  // The failed load takes away b's sample and keeps the new path, yet the undo stack stays at two
  // steps.
  EXPECT_EQ(slot.Get(), nullptr);
  EXPECT_TRUE(Media(2).sampleMissing);
  EXPECT_EQ(Media(2).samplePath, "/missing.wav");
  EXPECT_EQ(steps(), 2u);
  // The file is readable, so it is the index 8 that is refused.
  EXPECT_FALSE(synth.LoadOscillatorSample(8, a));
}

TEST_F(OscillatorSamples, AStateOfAnotherComputerFindsItsFiles) {
  WriteFile(user / "User Samples/a/x.wav", ReadFile(Wav("x.wav", {0.25f, 0.5f})));
  // Sets the path alone, with no sample behind it, as if the state had been made under Windows.
  // The part from "User Samples" on is what both computers share.
  synth.media[1].Set({.samplePath = "C:\\Users\\Me\\User Samples\\a\\x.wav"});
  Play(1);
  host.Render(256);
  std::vector<uint8_t> state;
  ASSERT_TRUE(synth.HostSaveState(state));
  // A second host with a synth of its own: nothing but the bytes of the state passes between the
  // two.
  TestHost other;
  auto& fresh = other.Make<Zarvine>();
  ASSERT_TRUE(fresh.HostLoadState(state.data(), state.size()));
  // The stored path is replaced by the one found here, and the two frames below show that the file
  // was really read.
  EXPECT_EQ(fresh.media[1].Get()->samplePath, user / "User Samples/a/x.wav");
  ASSERT_NE(fresh.engines[1].sample.Get(), nullptr);
  EXPECT_EQ(fresh.engines[1].sample.Get()->Frames(), 2);
}

// The editor may try one sample after the other while notes sound.
TEST_F(OscillatorSamples, AreExchangedWhileTheyPlay) {
  MakeTone(folder / "a.wav", 300, 48000, 1);
  MakeTone(folder / "b.wav", 500, 44100, 0.2);
  // The third entry is empty, so every third exchange takes the sample away while the note sounds.
  const LoadedSample samples[] = {synth.ReadOscillatorSample(folder / "a.wav"),
                                  synth.ReadOscillatorSample(folder / "b.wav"),
                                  {}};
  Play(0);
  host.Render(256);
  std::atomic<bool> done{false};
  std::thread editor([&] {
    for (size_t i = 0; i < 1000; ++i) {
      synth.SetOscillatorSample(0, samples[i % 3]);
      // Old samples are freed on this thread, which keeps that work out of the audio blocks
      // counted below.
      synth.engines[0].sample.FreeUnused();
      std::this_thread::yield();
    }
    done = true;
  });
  // Counted after the first blocks, so what the start needs doesn't matter; from here on the
  // blocks may neither allocate nor free.
  const int64_t before = host.BlockWork().allocations, freed = host.BlockWork().frees;
  while (!done) {
    host.Note(60, 100, 0, 2000);
    const Sound sound = host.Render(2560);
    // Keep this an EXPECT: an ASSERT would return before the join, and destroying a thread that
    // can still be joined ends the program.
    EXPECT_LT(sound.Peak(), 2);
  }
  editor.join();
  EXPECT_EQ(host.BlockWork().allocations, before);
  EXPECT_EQ(host.BlockWork().frees, freed);
}

// ---- What they were made from

TEST_F(OscillatorSamples, AVideoIsRememberedBesideItsSample) {
  const std::string sample = Wav("cut.wav", {1}), video = folder / "Street.mp4";
  // Its content is no film, so making the link can't depend on decoding it.
  WriteFile(video, "never opened");
  ASSERT_TRUE(synth.LoadOscillatorSample(0, sample));
  ASSERT_TRUE(synth.SetOscillatorVideo(0, video, 0.123456789, 2));
  // The range is written with six decimals and held to 0..1: 0.123456789 becomes 0.123457 and the
  // end 2 becomes 1.
  EXPECT_EQ(ReadFile(sample + ".vlink"), video + "\r\n0.123457\r\n1\r\n");
  EXPECT_EQ(synth.requests.pendingVideoOscillator, 0);
  // Another oscillator loads the same sample and gets the video from the link beside it, with the
  // rounded start.
  ASSERT_TRUE(synth.LoadOscillatorSample(3, sample));
  EXPECT_EQ(Media(3).videoPath, video);
  EXPECT_EQ(Media(3).videoTrimStart, 0.123457);
  EXPECT_TRUE(synth.OscillatorHasVideo(3));

  // An end before the start is replaced by 1 here.
  ASSERT_TRUE(synth.SetOscillatorVideo(3, video, 0.5, 0.25));
  EXPECT_EQ(Media(3).videoTrimEnd, 1);
  EXPECT_FALSE(synth.SetOscillatorVideo(3, sample, 0, 1));
  synth.ClearOscillatorSample(3);
  EXPECT_FALSE(synth.OscillatorHasVideo(3));
}

TEST_F(OscillatorSamples, ReadsRangesOfVideosAsTheyWereMeant) {
  WriteFile(folder / "v.mp4", "");
  // Below the path stand start and end. Values are held to 0..1 (-3 and 7 give 0 and 1), missing
  // or unusable ones give the whole film, and reading stops at the first character that doesn't
  // fit, so "0,5" is 0. An end before the start stays as it was written.
  const std::tuple<const char*, double, double> cases[] = {
      {"0.5\r\n0.25\r\n", 0.5, 0.25}, {"-3\n7\n", 0, 1},       {"0.4abc\n", 0.4, 1},
      {"nan\ninf\n", 0, 1},           {"0,5\n1e-1\n", 0, 0.1}, {"", 0, 1}};
  for (const auto& [text, start, end] : cases) {
    WriteFile(folder / "s.wav.vlink", folder / "v.mp4" + "\n" + text);
    // Without folders to search, the path can come from the link alone.
    const VideoSource video = ResolveVideoSource(folder / "s.wav", {});
    EXPECT_EQ(video.path, folder / "v.mp4");
    EXPECT_EQ(video.start, start) << text;
    EXPECT_EQ(video.end, end) << text;
  }
}

TEST_F(OscillatorSamples, SourcesAreFoundByTheirNames) {
  WriteFile(user / "Imported Samples/Videos/Street.mp4", "");
  WriteFile(user / "Imported Samples/Images/Glass.PNG", "");
  const SampleFolders& folders = synth.sampleFolders;
  // The prefix "video_" and the number at the end are left out to find "Street".
  EXPECT_EQ(ResolveVideoSource(folder / "video_Street_3.wav", folders).path,
            user / "Imported Samples/Videos/Street.mp4");
  EXPECT_EQ(ResolveVideoSource(folder / "Street_x.wav", folders).path, "");
  // Here the number alone is dropped, and the extension may be in capitals.
  EXPECT_EQ(ResolveImageSource(folder / "Glass_12.wav", folders).path,
            user / "Imported Samples/Images/Glass.PNG");
}

TEST_F(OscillatorSamples, APictureComesBackWithItsSettings) {
  const std::string sample = Wav("sung.wav", {1}), picture = folder / "Glass.png";
  WriteFile(picture, "one");
  // The name is taken by a different picture, so the copy has to become Glass_1.png and must not
  // replace or reuse this one.
  WriteFile(user / "Imported Samples/Images/Glass.png", "another");
  ImageSampleSettings settings;
  settings.hueShift = -12.5f;
  settings.columns = 384;
  settings.negativeGamma = true;
  settings.pitchClassMask = 1;
  settings.imageZoom = 0.125f;
  settings.orientation = 6;
  ASSERT_TRUE(synth.LoadOscillatorSample(0, sample));
  ASSERT_TRUE(synth.WriteImageLink(0, picture, &settings));
  const std::string kept = user / "Imported Samples/Images/Glass_1.png";
  EXPECT_EQ(ReadFile(kept), "one");
  ASSERT_TRUE(synth.LoadOscillatorSample(1, sample));
  EXPECT_EQ(Media(1).imagePath, kept);
  EXPECT_EQ(Media(1).imageSettings, settings);
  // The picture already lies in the folder of images, so it is linked where it is; without
  // settings the link is one line.
  ASSERT_TRUE(synth.WriteImageLink(0, kept, nullptr));
  EXPECT_EQ(ReadFile(sample + ".ilink"), kept + "\r\n") << "no second copy, no settings";
  EXPECT_EQ(ResolveImageSource(sample, synth.sampleFolders).settings, ImageSampleSettings());

  // As older versions wrote it: the sound that was made then comes again.
  WriteFile(sample + ".ilink", kept + "\n0.5\n");
  EXPECT_FALSE(ResolveImageSource(sample, synth.sampleFolders).settings.averages);

  // By hand: out of range, no number, and bits that there aren't.
  WriteFile(sample + ".ilink", kept + "\n99\nx\n0\n0\n1e30\n-5\n500\n7\n7\n1\n9\n2\n0\n1\n65537\n");
  const ImageSampleSettings limited = ResolveImageSource(sample, synth.sampleFolders).settings;
  EXPECT_EQ(limited.exposureEv, 4);
  EXPECT_EQ(limited.contrast, 1);
  EXPECT_EQ(limited.depth, 0.125f);
  EXPECT_EQ(limited.durationSeconds, 16);
  EXPECT_EQ(limited.lowNote, 16);
  EXPECT_EQ(limited.highNote, 135);
  EXPECT_EQ(limited.columns, 96);
  EXPECT_EQ(limited.sampleRate, 8000);
  EXPECT_TRUE(limited.negativeGamma);
  EXPECT_FALSE(limited.customKey);
  EXPECT_EQ(limited.pitchClassMask, 1);
}

}  // namespace
}  // namespace zarvine
