/*
 * Runs the overlay for waves and sample films in an editor window, and follows recorded films
 * until they are saved, kept or dropped. The fixture gives a plugin, a host, a window and a
 * folder; LoadFilm puts a generated film into oscillator 0, and the film tests then press EXPORT
 * and let the host render. Loading and writing are done by workers, so the tests wait for them
 * before they look at the result. The last test needs no window: it moves a scrolling wave along
 * by given times.
 */
#include "ui/overlays/VideoSampleOverlay.h"

#include "media/ClipSamples.h"
#include "media/SampleFolders.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "support/FakeDesktop.h"
#include "support/MediaFiles.h"
#include "ui/overlays/OpenInstrument.h"
#include "ui/overlays/SpectralDisplayOverlay.h"

namespace zarvine {
namespace {

struct VideoSampleTest : OpenInstrument {
  VideoSampleOverlay* overlay = plugin.editor->Find<VideoSampleOverlay>();

  // The film lasts two seconds and has a 300 Hz tone, so the sample has both picture and sound.
  // Loading alone is not enough here: the waveform of the oscillator is also set to the sample.
  void LoadFilm() {
    const std::string film = folder / "film.mp4";
    MakeMediaFile(film, "-f lavfi -i testsrc=s=160x90:r=25:d=2 -f lavfi -i sine=300:d=2 -shortest");
    ASSERT_TRUE(plugin.LoadOscillatorSample(0, film));
    Set(kSlotWaveform, kWaveSample);
  }
};

TEST_F(VideoSampleTest, AsksTheEngineForTheWavesThatItShows) {
  plugin.SendParameterValueFromUI(ParamIndex::Block(1, kSlotOscOn), 1);
  {
    // The resize may move the tracks in memory, so both locks are held for it. They end with the
    // block, before the workers are waited for.
    const std::scoped_lock lock(plugin.projectMutex, plugin.engineMutex);
    plugin.project.audioTracks.resize(2);
  }
  overlay->ShowAll();
  WaitForWorkers();
  // One bit stands for each oscillator: 3 is 1 | 2, the first two. Once the first shows its film,
  // bit 0 goes and 2 is left.
  EXPECT_EQ(plugin.waveforms.wantedOscillators, 3u);
  EXPECT_EQ(plugin.waveforms.wantedTracks, 2u);
  LoadFilm();
  WaitForWorkers();
  EXPECT_EQ(plugin.waveforms.wantedOscillators, 2u) << "the first shows its film";
  plugin.editor->ToggleSpectrometer();
  EXPECT_TRUE(overlay->IsHidden()) << "it has the same place";
  EXPECT_EQ(plugin.waveforms.wantedOscillators + plugin.waveforms.wantedTracks, 0u);
}

TEST_F(VideoSampleTest, GivesWayToWhatAMenuLetsSee) {
  LoadFilm();
  overlay->Preview(0);
  EXPECT_TRUE(overlay->IsShowing(0));
  // The end of a preview brings back what was there before it: nothing in the first case, the view
  // of all waves in the second, for which IsShowing takes -1.
  overlay->EndPreview();
  EXPECT_TRUE(overlay->IsHidden());
  overlay->ShowAll();
  overlay->Preview(0);
  overlay->EndPreview();
  EXPECT_TRUE(overlay->IsShowing(-1));
}

TEST_F(VideoSampleTest, DraggingATileUpMakesItsWaveFaster) {
  overlay->ShowAll();
  window.Advance(60);
  const TestEditor::Point at = TestEditor::CentreOf(overlay);
  window.Press(at);
  window.Drag({at.x, at.y - 100});
  window.Release(at);
  // The speed grows by a power of e with the distance: 100 up gives exp(100 * 0.008) = exp(0.8),
  // about 2.23. The release at the starting point does not take it back, as no move led there.
  EXPECT_NEAR(plugin.waveforms.oscillatorSpeed[0], std::exp(0.8), 0.001);
  window.DoubleClick(at);
  EXPECT_EQ(plugin.waveforms.oscillatorSpeed[0], 1);
}

TEST_F(VideoSampleTest, RecordsAFilmOfWhatIsHeard) {
  LoadFilm();
  overlay->ShowOscillatorMedia(0);
  WaitForWorkers();
  Press("EXPORT");
  // Twelve seconds, as fast as they are taken. The window stands still, and there are pauses.
  for (int i = 0; i < 480; ++i) {
    // The note comes after 40 * 1200 = 48000 frames, so the film begins with a second of silence,
    // which has to be recorded too.
    if (i == 40) host.Note(60, 100);
    host.Render(1200);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  // The sample goes while the film is still being made. What was recorded so far must be kept, and
  // STOP must still end it.
  plugin.ClearOscillatorSample(0);  // as another preset does
  window.Advance(40);
  Press("STOP");
  const std::string& recorded = plugin.sampleFolders.recorded;
  // Writing goes on in the background, and the overlay hides when it is done. The loop gives it at
  // least ten seconds (1000 * 10 ms) and advances the window, which would otherwise stand still.
  for (int i = 0; i < 1000 && !overlay->IsHidden(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    window.Advance(20);
  }
  // This has to stop the test, because the iterators below are dereferenced and an empty folder
  // gives them no entry.
  ASSERT_EQ(CountFiles(recorded), 1u);
  std::string error;
  const auto film = ZarvineVideoMedia::CreateReader(
      std::filesystem::directory_iterator(recorded)->path(), error, 0, false);
  ASSERT_TRUE(film) << error;
  EXPECT_NEAR(film->Info().videoLength, 12, 0.05);
  // The sound must be complete to the frame, 480 * 1200 = 576000, while the picture may be off by
  // 0.05 s.
  EXPECT_EQ(Sound::Load(std::filesystem::directory_iterator(recorded)->path()).Frames(),
            480 * 1200);
}

TEST_F(VideoSampleTest, NobodyLosesAFilmWithoutAQuestion) {
  FakeDesktop desktop;
  LoadFilm();
  overlay->ShowOscillatorMedia(0);
  WaitForWorkers();
  Press("EXPORT");
  host.Render(4800);
  bool hasQuit = false;
  const auto quit = [&] { hasQuit = true; };
  // The callback is not called while the question is open. After No the plugin stays and the film
  // goes on.
  plugin.OnQuitRequested(quit);
  window.AnswerBox(kResultNo);
  EXPECT_FALSE(hasQuit);

  desktop.AnswerNext("");  // cancelled
  Press("STOP");
  WaitForWorkers();
  ASSERT_TRUE(window.Graphics().GetMessageBox().IsOpen());
  // A cancelled file dialog leads to the question whether to drop the film. No keeps it in the
  // folder of recordings, and one more box follows that takes an OK.
  window.AnswerBox(kResultNo);
  EXPECT_EQ(CountFiles(plugin.sampleFolders.recorded), 1u);
  window.AnswerBox(kResultOK);
  // Nothing is being recorded or waiting for an answer now, so the callback runs at once.
  plugin.OnQuitRequested(quit);
  EXPECT_TRUE(hasQuit);
}

TEST_F(VideoSampleTest, AFilmOutlivesTheWindowAndIsSavedFromTheNext) {
  FakeDesktop desktop;
  LoadFilm();
  overlay->ShowOscillatorMedia(0);
  WaitForWorkers();
  Press("EXPORT");
  host.Render(4800);
  window.Close();
  // The answer must be ready before the window opens, since the new window asks where to save
  // without a press of STOP. Saving also takes the film out of the folder of recordings.
  desktop.AnswerNext(folder / "saved.mp4");
  window.Open();
  WaitForWorkers();
  EXPECT_TRUE(std::filesystem::exists(folder / "saved.mp4"));
  EXPECT_EQ(CountFiles(plugin.sampleFolders.recorded), 0u);
}

TEST_F(VideoSampleTest, AFilmStaysWhenTheWindowClosesInsteadOfAnAnswer) {
  // The first two cases leave a film behind and the third, which says Yes to dropping it, does
  // not. The folder therefore holds 1, 2 and 2 films after the three rounds.
  enum When { kAsksWhere, kAsksWhetherToDropIt, kThrownAway };
  LoadFilm();
  size_t films = 0;
  for (const When when : {kAsksWhere, kAsksWhetherToDropIt, kThrownAway}) {
    FakeDesktop desktop;
    // The member `overlay` was found in the first window's editor, so it is looked up again after
    // the window has been reopened.
    plugin.editor->Find<VideoSampleOverlay>()->ShowOscillatorMedia(0);
    WaitForWorkers();
    Press("EXPORT");
    host.Render(4800);
    if (when == kThrownAway) {
      plugin.OnQuitRequested([] {});
      window.AnswerBox(kResultYes);
    } else {
      when == kAsksWhere ? desktop.LeaveNextOpen() : desktop.AnswerNext("");
      Press("STOP");
      WaitForWorkers();
      EXPECT_EQ(window.Graphics().GetMessageBox().IsOpen(), when == kAsksWhetherToDropIt);
      ++films;
    }
    window.Close();
    window.Open();
    WaitForWorkers();
    EXPECT_EQ(CountFiles(plugin.sampleFolders.recorded), films) << when;
  }
}

TEST_F(VideoSampleTest, WhatCannotBeWrittenWaitsUntilItCan) {
  FakeDesktop desktop;
  LoadFilm();
  const std::string& recorded = plugin.sampleFolders.recorded;
  for (const int answer : {kResultYes, kResultNo}) {
    plugin.editor->Find<VideoSampleOverlay>()->ShowOscillatorMedia(0);
    WaitForWorkers();
    Press("EXPORT");
    host.Render(4800);
    // A plain file in the place of the folder makes writing fail. In the second round this also
    // deletes the film of the first, so both counts start from none.
    std::filesystem::remove_all(recorded);
    WriteFile(recorded, "no folder");
    Press("STOP");
    WaitForWorkers();
    EXPECT_TRUE(window.Graphics().GetMessageBox().Text().ends_with("Try again?"));
    window.Close();
    window.Open();
    WaitForWorkers();
    ASSERT_TRUE(window.Graphics().GetMessageBox().IsOpen());
    // The folder must be back before the box is answered, or Yes would fail again. The dialog that
    // follows is left open, so the film that Yes has written stays in the folder.
    std::filesystem::remove(recorded);
    std::filesystem::create_directory(recorded);
    desktop.LeaveNextOpen();
    window.AnswerBox(answer);
    WaitForWorkers();
    EXPECT_EQ(CountFiles(recorded), answer == kResultYes ? 1u : 0u);
    EXPECT_FALSE(window.Graphics().GetMessageBox().IsOpen());
  }
}

TEST_F(VideoSampleTest, AFilmInTheMakingCanBeFoundAgainAndEndsWithItsVideo) {
  LoadFilm();
  overlay->ShowOscillatorMedia(0);
  WaitForWorkers();
  Press("EXPORT");
  plugin.editor->ToggleSpectrometer();
  ASSERT_TRUE(overlay->IsHidden());
  overlay->ShowAll();
  EXPECT_TRUE(window.FindText("STOP"));
  // Another video in the oscillator ends the film, so STOP goes away without being pressed.
  plugin.SetOscillatorVideo(0, folder / "film.mp4", 0.5, 1);
  WaitForWorkers();
  EXPECT_FALSE(window.FindText("STOP"));
}

TEST(WaveformScrollBuffer, SlidesOnWhileNoSoundComes) {
  const auto ring = std::make_unique<LiveWaveformRing>();
  WaveformScrollBuffer buffer;
  buffer.Reset(*ring);
  const std::vector<float> sound(4096, 0.5f);
  buffer.Advance(*ring, 1, 44'100, 256, 1);
  ring->Write(sound.data(), nullptr, 4096, 1, -1, -1);
  buffer.Advance(*ring, 1.01, 44'100, 256, 1);
  EXPECT_NEAR(buffer.Wave().points.back().max, 0.5, 0.01);
  buffer.Advance(*ring, 1.06, 44'100, 256, 1);  // it waits for 50 ms
  EXPECT_NEAR(buffer.Wave().points.back().max, 0.5, 0.01);
  buffer.Advance(*ring, 1.07, 44'100, 256, 1);
  // From 1.06 to 1.07 s the wave slides by 0.01 * 44100 = 441 points, one for each sample. Of the
  // points 0 to 2047, 1606 is then the last with sound and 1607 the first without.
  EXPECT_NEAR(buffer.Wave().points[2047 - 441].max, 0.5, 0.01);
  EXPECT_EQ(buffer.Wave().points[2048 - 441].max, 0);
}

}  // namespace
}  // namespace zarvine
