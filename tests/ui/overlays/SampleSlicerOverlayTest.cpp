/*
 * Exercises the slicer that cuts part of a sound or video and hands it to an oscillator. Open
 * shows a file and waits until it is read, Select drags the two markers, and a press on the import
 * button starts a cut on a worker. The tests then follow the result to the sample folders and the
 * oscillator, including what happens when the user cancels, loads another preset, closes the
 * window or quits before the cut is done.
 */
#include "ui/overlays/SampleSlicerOverlay.h"

#include "media/SampleFolders.h"
#include "persistence/History.h"
#include "support/MediaFiles.h"
#include "ui/overlays/ImageSampleOverlay.h"
#include "ui/overlays/OpenInstrument.h"
#include "ui/overlays/VideoSampleOverlay.h"

namespace zarvine {
namespace {

struct SampleSlicerTest : OpenInstrument {
  SampleSlicerOverlay* overlay = plugin.editor->Find<SampleSlicerOverlay>();
  const std::string samples = plugin.sampleFolders.userSamples;
  const std::string videos = plugin.sampleFolders.importedSamples + "/Videos";

  void Open(const std::string& path) {
    plugin.editor->OpenSampleSlicer(0, path);
    WaitForWorkers();
  }
  // Each marker to a place in the file.
  void Select(float start, float end) {
    const IRECT r = overlay->mRECT;
    const OverlayFrame frame(r);
    // The markers run over the width inside the frame, 10 further in on both sides; 0 is the left
    // end and 1 the right.
    const float left = r.L + frame.side + 10, width = r.Width() - 2 * frame.side - 20;
    const float y = r.B - frame.edge - 90;
    const auto drag = [&](float from, float to) {
      window.Press({left + from * width, y});
      window.Drag({left + to * width, y});
      window.Release({left + to * width, y});
    };
    // Grips the markers at 1 and 0, so this works only on a freshly opened file whose markers have
    // not moved.
    drag(1, end);
    drag(0, start);
  }
};

TEST_F(SampleSlicerTest, CutsASoundWithAllItsChannels) {
  const std::string wav = MakeWav("tune.wav", 44'100, 100, 2);
  // The same cut twice: the second file gets _1, and the first stays for undo.
  for (const char* name : {"/sliced_tune.wav", "/sliced_tune_1.wav"}) {
    Open(wav);
    Select(0.25f, 0.75f);
    Press("Slice & Import");
    WaitForWorkers();
    EXPECT_TRUE(overlay->IsHidden());
    EXPECT_EQ(SamplePath(), samples + name);
    EXPECT_EQ(Value(kSlotWaveform), kWaveSample);
    const Sound slice = Sound::Load(SamplePath());
    ASSERT_EQ(slice.channels.size(), 2u);
    // Half of 44,100 frames; 120 allows for a bit more than two pixels of pointer error.
    EXPECT_NEAR(slice.Frames(), 22'050, 120);  // a pixel is 50 frames
    // The source peaks at 0.3, so the slice has been raised to 0.98; both channels share the gain,
    // which is why only the louder one is measured.
    EXPECT_NEAR(std::max(slice.Peak(0), slice.Peak(1)), 0.98, 0.001);
    // MakeWav gives the second channel twice the frequency, so 200 Hz shows that the channels were
    // neither mixed nor swapped.
    EXPECT_NEAR(slice.Frequency(1), 200, 1);
  }
  EXPECT_TRUE(plugin.history.Undo());
  EXPECT_EQ(SamplePath(), samples + "/sliced_tune.wav");
}

TEST_F(SampleSlicerTest, CutsAVideoWithItsSound) {
  const std::string film = folder / "film.mp4";
  MakeMediaFile(film, "-f lavfi -i testsrc=s=160x90:r=25:d=2 -f lavfi -i sine=300:d=2 -shortest");
  Open(film);
  EXPECT_TRUE(window.FindText("OSC 1 — Video Slicer & Trim"));
  Select(0.5f, 1);
  Press("Trim & Use");
  WaitForWorkers();
  EXPECT_TRUE(overlay->IsHidden());
  const auto media = plugin.media[0].Get();
  EXPECT_EQ(media->videoPath, videos + "/cropped_film.mp4");
  std::string error;
  const auto reader = ZarvineVideoMedia::CreateReader(media->videoPath, error, 0, false);
  ASSERT_TRUE(reader) << error;
  // The second half of two seconds; 0.08 s are two pictures at 25 a second.
  EXPECT_NEAR(reader->Info().duration, 1, 0.08);

  auto* pictures = plugin.editor->Find<VideoSampleOverlay>();
  EXPECT_TRUE(pictures->IsShowing(0));
  Open(film);
  // The slicer puts the video tile away while it is open, and Cancel has to bring it back.
  EXPECT_FALSE(pictures->IsShowing(0));
  Press("Cancel");
  window.Advance(40);
  EXPECT_TRUE(pictures->IsShowing(0)) << "as before";
}

TEST_F(SampleSlicerTest, AFilmWithoutPicturesIsCutAsSound) {
  for (const char* name : {"song.mp4", "song.webm"}) {
    // No picture stream in a container that usually has one, so the content and not the extension
    // must decide.
    MakeMediaFile(folder / name, "-f lavfi -i sine=300:d=2 -vn");
    Open(folder / name);
    EXPECT_TRUE(window.FindText("OSC 1 — Import Sample Slicer")) << name;
    Press("Slice & Import");
    WaitForWorkers();
    EXPECT_TRUE(overlay->IsHidden()) << name;
    EXPECT_EQ(Sound::Load(SamplePath()).channels.size(), 1u);
    EXPECT_FALSE(plugin.OscillatorHasVideo(0));
  }
  // Loading directly, without the slicer, has to come to the same answer.
  ASSERT_TRUE(plugin.LoadOscillatorSample(1, folder / "song.mp4"));
  EXPECT_FALSE(plugin.OscillatorHasVideo(1));
}

TEST_F(SampleSlicerTest, APressBeforeTheFileIsReadChangesNothing) {
  plugin.editor->OpenSampleSlicer(0, MakeWav("tune.wav", 44'100, 100));
  // No wait since opening, so the file may still be unread.
  Press("Slice & Import");
  EXPECT_FALSE(overlay->IsHidden());
  WaitForWorkers();
  Press("Slice & Import");
  WaitForWorkers();
  // Without _1, which shows that the early press did not write a file.
  EXPECT_EQ(SamplePath(), samples + "/sliced_tune.wav");
}

TEST_F(SampleSlicerTest, ItsPreviewEndsWithTheWindow) {
  // Ten seconds long, so the silence below cannot come from reaching the end of the sound.
  Open(MakeWav("tune.wav", 441'000, 100));
  Press("Play Preview");
  EXPECT_GT(host.Render(4800).Peak(), 0.1);
  window.Close();
  // This block is not measured, as the preview may still fade in it; the next one must be exactly
  // silent.
  host.Render(4800);
  EXPECT_EQ(host.Render(4800).Peak(), 0);
}

TEST_F(SampleSlicerTest, WhatIsCancelledLeavesNoFile) {
  const std::string film = folder / "film.mp4";
  MakeMediaFile(film, "-f lavfi -i testsrc=s=320x180:r=25:d=6 -f lavfi -i sine=300:d=6 -shortest");
  // Real time, so that the cancel meets the cut at different stages, from its very start to well
  // under way.
  for (const int patience : {0, 5, 40, 120}) {  // ms
    Open(film);
    Press("Trim & Use");
    std::this_thread::sleep_for(std::chrono::milliseconds(patience));
    plugin.editor->ShowOverlay(overlay, false);
    // Counted without waiting for the workers: hiding must have removed the files by the time it
    // returns.
    EXPECT_EQ(CountFiles(samples) + CountFiles(videos), 0u) << patience;
    EXPECT_EQ(SamplePath(), "");
  }
}

TEST_F(SampleSlicerTest, WhatIsCutIsKeptWhenSomethingElseTakesItsPlace) {
  const std::string film = folder / "film.mp4";
  MakeMediaFile(film, "-f lavfi -i testsrc=s=320x180:r=25:d=6 -f lavfi -i sine=300:d=6 -shortest");
  Open(film);
  Press("Trim & Use");
  // The preset changes while the cut is running, so its result no longer has an oscillator to go
  // to.
  plugin.ResetToInitPreset();
  WaitForWorkers();
  window.Advance(40);
  EXPECT_TRUE(overlay->IsHidden());
  EXPECT_EQ(SamplePath(), "") << "it belongs to the preset before";
  EXPECT_TRUE(window.FindText("OK"));
  // The box has to be answered before the window can be used again.
  window.AnswerBox(kResultOK);
  ASSERT_TRUE(plugin.LoadOscillatorSample(2, samples + "/sliced_film.wav"));
  // Only the sound was loaded; the video is found through what was saved along with it.
  EXPECT_EQ(plugin.media[2].Get()->videoPath, videos + "/cropped_film.mp4");

  // The next one can be chosen at once.
  Open(film);
  Press("Trim & Use");
  // Opens the slicer for the second oscillator while the first one's cut still runs.
  plugin.editor->OpenSampleSlicer(1, film);
  WaitForWorkers();
  window.Advance(100);
  EXPECT_FALSE(overlay->IsHidden());
  EXPECT_EQ(SamplePath(), "") << "its video would cover the slicer";
  Press("Trim & Use");
  WaitForWorkers();
  window.Advance(100);
  // The first result was held back until the slicer closed; now both arrive, numbered in the order
  // of their cuts.
  EXPECT_EQ(SamplePath(), samples + "/sliced_film_1.wav");
  EXPECT_EQ(plugin.media[1].Get()->samplePath, samples + "/sliced_film_2.wav");
}

TEST_F(SampleSlicerTest, WhatIsCutComesAlsoAfterTheWindowHasClosed) {
  const std::string film = folder / "film.mp4";
  MakeMediaFile(film, "-f lavfi -i testsrc=s=320x180:r=25:d=6 -f lavfi -i sine=300:d=6 -shortest");
  const auto cut = [&] {
    window.Open();
    WaitForWorkers();  // the video that came last is shown
    Open(film);
    Press("Trim & Use");
  };
  // The window is open from the start, and cut opens it itself.
  window.Close();
  cut();
  window.Close();
  while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
  // With no window to do it, Tick hands the finished cut to the oscillator.
  plugin.Tick();
  EXPECT_EQ(SamplePath(), samples + "/sliced_film.wav");
  EXPECT_TRUE(plugin.OscillatorHasVideo(0));

  cut();
  window.Close();
  // A clear counts as a choice made after the cut began, so the result must not replace it, though
  // its file is kept.
  plugin.ClearOscillatorSample(0);
  while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
  plugin.Tick();
  EXPECT_EQ(SamplePath(), "") << "another sound was chosen";
  EXPECT_TRUE(std::filesystem::exists(samples + "/sliced_film_1.wav"));

  cut();
  window.Close();
  iplug::ByteChunk preset;
  ASSERT_TRUE(plugin.SerializeState(preset));
  // The loaded state equals the current one, yet loading it still withdraws the oscillator from
  // the waiting cut.
  plugin.UnserializeState(preset, 0);
  while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
  plugin.Tick();
  EXPECT_EQ(SamplePath(), "") << "another preset without a sample was chosen";

  cut();
  bool hasQuit = false;
  // Quitting during a cut asks first, so the callback must not run before the box is answered.
  plugin.OnQuitRequested([&] { hasQuit = true; });
  EXPECT_FALSE(hasQuit);
  window.AnswerBox(kResultYes);
  EXPECT_TRUE(hasQuit);
  window.Close();
  // The fourth cut of this test would have been number 3; by quitting, the user gave it up.
  EXPECT_FALSE(std::filesystem::exists(samples + "/sliced_film_3.wav"));
}

TEST_F(SampleSlicerTest, TakesThePlaceOfOtherOverlaysForSamples) {
  auto* picture = plugin.editor->Find<ImageSampleOverlay>();
  const std::string wav = MakeWav("tune.wav", 1000, 100);
  // The file does not exist, but the picture overlay opens all the same and shows its error.
  plugin.editor->OpenImageToSample(0, folder / "none.png");
  Open(wav);
  EXPECT_TRUE(picture->IsHidden()) << "it lies over the slicer";
  EXPECT_FALSE(overlay->IsHidden());
  plugin.editor->OpenImageToSample(0, folder / "none.png");
  EXPECT_TRUE(overlay->IsHidden());
}

TEST_F(SampleSlicerTest, SaysWhyAFileCannotBeRead) {
  WriteFile(folder / "broken.wav", "nothing");
  Open(folder / "broken.wav");
  EXPECT_TRUE(window.FindText("No sample loaded"));
  // With nothing to cut, the button just closes the slicer, unlike a press while the file is still
  // being read.
  Press("Slice & Import");
  EXPECT_TRUE(overlay->IsHidden());
}

}  // namespace
}  // namespace zarvine
