/*
 * Drives the picture-to-sample overlay through a real editor window: a test opens a picture, waits
 * for the workers, presses buttons by their place in the layout and then looks at the texts, the
 * preview and the oscillator's media. Reading happens on workers and generating takes window time,
 * so most steps are followed by WaitForWorkers or window.Advance. The tests also cover undo,
 * existing files, abandoned reads and what closes the overlay.
 */
#include "ui/overlays/ImageSampleOverlay.h"

#include <fstream>

#include "media/SampleFolders.h"
#include "persistence/History.h"
#include "plugin/PreviewSound.h"
#include "support/MediaFiles.h"
#include "support/PngWriter.h"
#include "ui/overlays/OpenInstrument.h"

namespace zarvine {
namespace {

struct ImageSampleTest : OpenInstrument {
  ImageSampleOverlay* overlay = plugin.editor->Find<ImageSampleOverlay>();

  std::string MakePicture(const std::string& name) {
    std::vector<uint8_t> pixels;
    for (int i = 0; i < 100 * 100; ++i) {
      // i / 100 is the row, so rows 41 to 59 are white and the rest black: one horizontal band in
      // a square picture.
      const uint8_t level = i / 100 > 40 && i / 100 < 60 ? 255 : 0;
      pixels.insert(pixels.end(), {level, level, level, 255});
    }
    WriteFile(folder / name, "");
    EXPECT_TRUE(WriteRgbaPng(folder / name, 100, 100, pixels));
    return folder / name;
  }
  IRECT Button(int index) const {
    return ImageSampleLayout(overlay->mRECT, ImageSampleWork()).buttons[size_t(index)];
  }
  void PressButton(int index) { window.Click({Button(index).CentreX(), Button(index).CentreY()}); }
  // Indices into ImageSampleLayout's buttons; they have to change whenever the order there does.
  static constexpr int kPlay = 4, kImport = 5;
};

TEST_F(ImageSampleTest, FromADroppedPictureToTheOscillatorAndBack) {
  const auto display = TestEditor::CentreOf(plugin.editor->waveformMenus[0]);
  window.DropFiles({MakePicture("My Photo.png")}, display);
  WaitForWorkers();
  window.Advance(1000);
  EXPECT_TRUE(window.FindText("Picture updated — Play or Import to generate audio."));
  PressButton(kPlay);
  window.Advance(1500);
  EXPECT_TRUE(window.FindText("Ready."));
  EXPECT_GE(plugin.preview.currentFrame, 0);
  // The same button stops what it started; a negative currentFrame means that nothing is playing.
  PressButton(kPlay);
  EXPECT_LT(plugin.preview.currentFrame, 0);

  Press("FILLED");
  window.Advance(300);
  PressButton(kImport);
  window.Advance(1500);
  EXPECT_TRUE(overlay->IsHidden());
  const std::string path = SamplePath();
  // The name comes from the picture's, without its extension and with image_ before it.
  EXPECT_EQ(path, plugin.sampleFolders.userSamples + "/image_My Photo.wav");
  EXPECT_EQ(Value(kSlotWaveform), kWaveSample);
  std::ifstream link(path + ".ilink");
  EXPECT_EQ(std::count(std::istreambuf_iterator<char>(link), {}, '\n'), 22);
  EXPECT_EQ(plugin.media[0].Get()->imageSettings->mode, 1);

  // Again: the first sound stays, for presets and for undo.
  const auto media = plugin.media[0].Get();
  // Passes on the path and settings that the first import stored, so the same picture is converted
  // with the same choices and would claim the same file name.
  plugin.editor->OpenImageToSample(0, media->imagePath, &*media->imageSettings);
  WaitForWorkers();
  window.Advance(500);
  PressButton(kImport);
  window.Advance(1500);
  EXPECT_NE(SamplePath(), path);
  EXPECT_TRUE(plugin.history.Undo());
  EXPECT_EQ(SamplePath(), path);
}

TEST_F(ImageSampleTest, LeavesSamplesAloneThatNobodyMadeOfAPicture) {
  const std::string cello = MakeWav("Cello.wav", 1000, 100);
  // Shares its stem with the sample that is loaded, which the import must neither overwrite nor
  // reuse.
  MakePicture("Cello.jpg");
  ASSERT_TRUE(plugin.LoadOscillatorSample(0, cello));
  const std::string before = ReadFile(cello);
  plugin.editor->OpenImageToSample(0, folder / "Cello.jpg");
  WaitForWorkers();
  window.Advance(500);
  PressButton(kImport);
  window.Advance(1500);
  EXPECT_NE(SamplePath(), cello);
  EXPECT_EQ(ReadFile(cello), before);
  EXPECT_TRUE(plugin.history.Undo());
  EXPECT_EQ(SamplePath(), cello);
}

TEST_F(ImageSampleTest, APictureIsReadWhileTheWindowLives) {
  MakeMediaFile(folder / "photo.jpg", "-f lavfi -i testsrc=s=6000x4000 -frames:v 1");
  plugin.editor->OpenImageToSample(0, folder / "photo.jpg");
  // Checked before any wait, while the 24 million pixels are still being read.
  EXPECT_TRUE(window.FindText("Loading image..."));
  PressButton(kImport);  // there is nothing yet
  // Replaces the request that is under way, so the message below must be about this file and not
  // about the photo.
  plugin.editor->OpenImageToSample(0, folder / "none.png");
  WaitForWorkers();
  EXPECT_TRUE(window.FindText("The system could not decode this image."));
  EXPECT_FALSE(overlay->IsHidden());
}

TEST_F(ImageSampleTest, NobodyWaitsForAPictureThatTakesForEver) {
  MakeEndlessDrawing(folder / "endless.svg");
  plugin.editor->OpenImageToSample(0, folder / "endless.svg");
  window.Advance(40);
  plugin.editor->OpenImageToSample(0, MakePicture("a.png"));
  // Has no time limit: if the abandoned drawing still counted as work under way, the test would
  // hang here instead of failing.
  WaitForWorkers();
  EXPECT_FALSE(window.FindText("Loading image..."));
  plugin.editor->OpenImageToSample(0, folder / "endless.svg");
  // Closing with the endless read pending must return as well.
  window.Close();
}

TEST_F(ImageSampleTest, PlayPressedTwiceGivesUp) {
  plugin.editor->OpenImageToSample(0, MakePicture("a.png"));
  WaitForWorkers();
  window.Advance(500);
  PressButton(kPlay);
  // No window time passes between the two presses, so the second one meets a generation that has
  // not finished.
  PressButton(kPlay);
  window.Advance(40);
  EXPECT_TRUE(window.FindText("Sound generation canceled."));
  window.Advance(1000);
  EXPECT_LT(plugin.preview.currentFrame, 0);
}

TEST_F(ImageSampleTest, ClosesWhenItsOscillatorIsCleared) {
  plugin.editor->OpenImageToSample(2, MakePicture("a.png"));
  // Another oscillator's sample is no concern of the overlay, which was opened for oscillator 2.
  plugin.ClearOscillatorSample(1);
  window.Advance(40);
  EXPECT_FALSE(overlay->IsHidden());
  plugin.ClearOscillatorSample(2);
  window.Advance(40);
  EXPECT_TRUE(overlay->IsHidden());
}

TEST_F(ImageSampleTest, HandlesStayANoteApart) {
  plugin.editor->OpenImageToSample(0, MakePicture("a.png"));
  WaitForWorkers();
  window.Advance(500);
  const ImageSampleLayout at(overlay->mRECT, ImageSampleWork());
  // The picture is square, so half the height is also half its width when drawn; x lies 18 to the
  // left of that edge.
  const float x = at.imageBase.CentreX() - at.imageBase.Height() / 2 - 18;
  window.Press({x, at.imageBase.B});
  // Far above the top, so the lower handle is stopped by the upper one, a semitone beneath it: D10
  // under D#10.
  window.Drag({x, at.imageBase.T - 2000});
  window.Advance(40);
  EXPECT_TRUE(window.FindText("Spectrum range: D10 to D#10 — Play or Import to generate audio."));
  window.Release({x, at.imageBase.T});
}

}  // namespace
}  // namespace zarvine
