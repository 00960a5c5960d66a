// For the thread sanitizer above all: what a hasty user does with the overlays whose work goes on
// behind the window.
#include <random>

#include "media/SampleFolders.h"
#include "support/MediaFiles.h"
#include "support/Player.h"
#include "ui/overlays/OpenInstrument.h"
#include "ui/overlays/SampleSlicerOverlay.h"
#include "ui/overlays/VideoSampleOverlay.h"

namespace zarvine {
namespace {

// Runs random user actions against the slicer and the video tiles; the checks come after the
// storm, once the state has settled.
struct OverlaysWhilePlaying : OpenInstrument {
  std::string MakeFilm() {
    const std::string film = folder / "film.mp4";
    // Two seconds of 160x90 pictures at 25 a second, with a 300 Hz tone.
    MakeMediaFile(film, "-f lavfi -i testsrc=s=160x90:r=25:d=2 -f lavfi -i sine=300:d=2 -shortest");
    return film;
  }
  // Unlike Press, a text that is not there is no failure, since random steps often come when a
  // button is hidden.
  void PressIfShown(const std::string& text) {
    if (const auto at = window.FindText(text)) window.Click(*at);
  }
  // Runs one of the steps, and lets some time pass for the window and for the workers.
  void DoAnything(const std::vector<std::function<void()>>& steps) {
    constexpr int kSteps = 80;
    // A fixed seed gives the same order of steps in each run; only the timing of the threads
    // differs.
    std::mt19937 random(1);
    const Player player(host);
    for (int i = 0; i < kSteps; ++i) {
      steps[random() % steps.size()]();
      // Window time and real time are separate: Advance moves the window by up to 59 ms, and the
      // sleep gives the workers up to 19 ms of the clock.
      window.Advance(int(random() % 60));
      std::this_thread::sleep_for(std::chrono::milliseconds(random() % 20));
    }
  }
  void Reopen() {
    window.Close();
    window.Open();
  }
  template <typename Overlay>
  void Hide() {
    plugin.editor->ShowOverlay(plugin.editor->Find<Overlay>(), false);
  }
};

TEST_F(OverlaysWhilePlaying, TheSlicerIsUsedInHaste) {
  const std::string film = MakeFilm(), wav = MakeWav("tune.wav", 44'100, 100, 2);
  DoAnything(
      {[&] { plugin.editor->OpenSampleSlicer(0, film); },
       [&] { plugin.editor->OpenSampleSlicer(1, wav); }, [&] { PressIfShown("Trim & Use"); },
       [&] { PressIfShown("Slice & Import"); }, [&] { PressIfShown("Play Preview"); },
       [&] { PressIfShown("Cancel"); },
       [&] { window.Wheel(TestEditor::CentreOf(plugin.editor->Find<SampleSlicerOverlay>()), 1); },
       [&] { Hide<SampleSlicerOverlay>(); }, [&] { Reopen(); }});
  // Hidden before the wait, so that a cut still under way is given up and not imported.
  Hide<SampleSlicerOverlay>();
  WaitForWorkers();
  for (int o : {0, 1}) {  // what was imported is there
    const auto media = plugin.media[size_t(o)].Get();
    // An empty path is fine, as chance may have imported nothing; a path that is set must lead to
    // a file.
    EXPECT_TRUE(media->samplePath.empty() || std::filesystem::exists(media->samplePath));
    EXPECT_TRUE(media->videoPath.empty() || std::filesystem::exists(media->videoPath));
  }
}

TEST_F(OverlaysWhilePlaying, TilesOpenAndRecordInHaste) {
  const std::string film = MakeFilm();
  ASSERT_TRUE(plugin.LoadOscillatorSample(0, film));
  Set(kSlotWaveform, kWaveSample);
  // Looked up at each use, because a pointer must not be kept across Reopen.
  const auto overlay = [&] { return plugin.editor->Find<VideoSampleOverlay>(); };
  DoAnything({[&] { overlay()->ShowAll(); }, [&] { overlay()->ShowOscillatorMedia(0); },
              [&] { plugin.LoadOscillatorSample(0, film); }, [&] { PressIfShown("EXPORT"); },
              [&] { PressIfShown("STOP"); }, [&] { Hide<VideoSampleOverlay>(); },
              [&] { Reopen(); }});
  Reopen();  // whatever was recorded is given up
  // Zero only if neither an oscillator nor a track is still asked to deliver its waveform.
  EXPECT_EQ(plugin.waveforms.wantedOscillators + plugin.waveforms.wantedTracks, 0u);
}

}  // namespace
}  // namespace zarvine
