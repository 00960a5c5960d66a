/*
 * Checks the spectrometer overlay: what it reports of a played sine, the note under the pointer,
 * when the pointer reaches the controls beneath, and which settings survive into a new instrument.
 * The fixture opens the overlay in its constructor, so a test's first ToggleSpectrometer closes
 * it. Play feeds the spectrum buffer in step with window time, and Find locates buttons and
 * sliders by scanning for their hints, so the tests do not depend on exact positions.
 */
#include "ui/overlays/SpectralDisplayOverlay.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <thread>

#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "spectrometer/SpectrumRingBuffer.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/HintTarget.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"
#include "ui/shell/HintTexts.h"

namespace zarvine {
namespace {

struct Spectrometer : testing::Test {
  UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor window{synth};
  SpectralDisplayOverlay& Overlay() { return *synth.editor->Find<SpectralDisplayOverlay>(); }

  Spectrometer() {
    window.Advance(500);
    synth.editor->ToggleSpectrometer();
    window.Advance(20);
  }
  // A sine through the master output, as long as the window takes to show it.
  void Play(int milliseconds) {
    // 960 frames at 48,000 a second are 20 ms, the same time that the window is advanced for each
    // block.
    constexpr int kFrames = 960;
    std::vector<double> sound(kFrames);
    double* channels[] = {sound.data(), sound.data()};
    for (; milliseconds > 0; milliseconds -= 20) {
      for (double& sample : sound) {
        // 85 whole periods fit into 4096 frames (85 * 48000 / 4096 = 996.09375). mPlayed counts on
        // over blocks and calls, so the phase does not jump. The level of 0.5 is -6.0 dB.
        sample = 0.5 * std::sin(2 * std::numbers::pi * 996.09375 / 48000 * mPlayed++);
      }
      synth.spectrum.Write(channels, 2, kFrames);
      window.Advance(20);
      while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
    }
    window.Advance(20);
  }
  // Where the hint begins with this name.
  TestEditor::Point Find(const std::string& hint) {
    const IRECT r = Overlay().mRECT;
    for (float y = r.T; y < r.B; y += 6) {
      for (float x = r.L; x < r.R; x += 6) {
        // The colon keeps a name from matching a longer one that begins alike.
        if (HintOf(window.Graphics(), Overlay(), x, y, GetHint).starts_with(hint + ":")) {
          // The scan stops at the upper left of the target; 4 further in avoids its very edge.
          return {x + 4, y + 4};
        }
      }
    }
    // Marks the test as failed but lets it go on, with a default point.
    ADD_FAILURE() << hint;
    return {};
  }
  // A knob that lies whole beneath the picture.
  ModulatableKnob* KnobBeneath() {
    // Drawn in by 50 on each side, away from the overlay's own buttons and borders.
    const IRECT picture = Overlay().mRECT.Grow(-50);
    for (ModulatableKnob* knob : synth.editor->modulatableKnobs) {
      const TestEditor::Point at = TestEditor::CentreOf(knob);
      if (!knob->IsHidden() && picture.Contains(knob->mRECT) && knob->IsHit(at.x, at.y)) {
        return knob;
      }
    }
    return nullptr;
  }
  std::string Stored() const { return ReadFile(user / "settings.ini"); }

 private:
  int mPlayed = 0;
};

TEST_F(Spectrometer, ReadsWhatIsHeard) {
  Play(200);
  EXPECT_TRUE(window.FindText("Peak: 996.1 Hz -6.0 dB | Out: -6.0 dBFS"));
  synth.editor->ToggleSpectrometer();
  const uint64_t heard = synth.spectrum.FramesWritten();
  Play(100);
  // While the overlay is closed, Write adds no frames, although Play goes on sending them.
  EXPECT_EQ(synth.spectrum.FramesWritten(), heard);
}

TEST_F(Spectrometer, NamesTheNoteUnderThePointerWhateverTheCurve) {
  for (const float curve : {0.2f, 1.0f, 3.0f}) {
    synth.settings.spectrometer.logCurve = curve;
    const IRECT& r = Overlay().mRECT;
    const float top = r.T + 42, bottom = r.B - 34;
    // Position 0 is the bottom of the plot and 1 the top; the axis has to use the same curve as
    // the overlay, or the pointer lands on another note.
    const float y = bottom - (bottom - top) * FrequencyAxis(48000, curve).PositionOf(440);
    window.Move({r.CentreX(), y});
    window.Advance(20);
    EXPECT_TRUE(window.FindText("440.0 Hz (A4)")) << curve;
  }
}

TEST_F(Spectrometer, LetsThePointerThroughWhileItIsSeeThrough) {
  ModulatableKnob* knob = KnobBeneath();
  ASSERT_TRUE(knob);
  const TestEditor::Point at = TestEditor::CentreOf(knob);
  const auto turn = [&](float opacity) {
    synth.settings.spectrometer.opacity = opacity;
    const double before = knob->GetValue();
    // Drags up from the lower half and down from the upper one, so that the knob has room to move.
    const float way = before < 0.5 ? -60 : 60;
    window.Press(at);
    window.Drag({at.x, at.y + way});
    window.Release({at.x, at.y + way});
    window.Advance(1000);
    const bool links = synth.editor->LinkTargetAt(at.x, at.y) == knob;
    const bool turned = knob->GetValue() != before;
    // Linking a modulation and turning by hand must agree on whether the knob can be reached.
    EXPECT_EQ(links, turned) << opacity;
    return turned;
  };
  const auto scroll = [&](float opacity) {
    synth.settings.spectrometer.opacity = opacity;
    const float before = synth.editor->scrollControl->Scroll().TargetY();
    // Wheels up if the page is already scrolled and down if not, so a page at its end is not
    // mistaken for a blocked wheel.
    window.Wheel(at, before > 0 ? 1 : -1);
    return synth.editor->scrollControl->Scroll().TargetY() != before;
  };
  EXPECT_FALSE(turn(1) || scroll(1));
  // The limit: from 0.95 on the overlay takes the pointer, and at 0.94 it lets it through.
  EXPECT_FALSE(turn(0.95f) || scroll(0.95f));
  EXPECT_TRUE(turn(0.94f));
  EXPECT_TRUE(scroll(0.94f));
  // Its own buttons stay its own.
  window.Click(Find("Close Spectrometer"));
  EXPECT_TRUE(Overlay().IsHidden());
}

TEST_F(Spectrometer, KeepsWhatIsSetInItsPane) {
  window.Click(Find("Spectrometer Settings"));
  window.Advance(20);
  for (const char* choice :
       {"Hann Window", "Fast", "8192-point FFT", "2048 Display Resolution", "Solar Gold Palette"}) {
    window.Click(Find(choice));
  }
  for (const char* slider : {"Log Frequency Curve", "Noise Floor / Sensitivity"}) {
    const TestEditor::Point at = Find(slider);
    // Find gives a point near the upper left of the slider's area; from there the handle's track
    // is lower and to the right.
    const TestEditor::Point on{at.x + 100, at.y + 26};
    window.Press(on);
    window.Drag({on.x + 200, on.y});
    window.Release({on.x + 200, on.y});
  }
  const SpectrometerSettings set = synth.settings.spectrometer;
  EXPECT_EQ(set.window, 1);
  EXPECT_EQ(set.fps, 120);
  EXPECT_EQ(set.fftSize, 8192);
  EXPECT_EQ(set.resolution, 2048);
  EXPECT_EQ(set.palette, 4);
  EXPECT_GT(set.logCurve, 1.1f);
  EXPECT_GT(set.gating, -89);
  // Made while the first instrument still lives, so the settings must have been saved when they
  // were changed and not when it ends.
  TestHost next{iplug::Deliverable::Standalone};
  const SpectrometerSettings& kept = next.Make<Zarvine>().settings.spectrometer;
  EXPECT_NEAR(kept.logCurve, set.logCurve, 1e-4);
  EXPECT_NEAR(kept.gating, set.gating, 1e-3);
  EXPECT_EQ(kept.fftSize, 8192);
  EXPECT_EQ(kept.palette, 4);
}

TEST_F(Spectrometer, ClosesWithAnotherSound) {
  iplug::ByteChunk sound;
  ASSERT_TRUE(synth.SerializeState(sound));
  // Even the very same state counts as another sound.
  synth.UnserializeState(sound, 0);
  window.Advance(40);
  EXPECT_TRUE(Overlay().IsHidden());
  synth.editor->ToggleSpectrometer();
  synth.ResetToInitPreset();
  window.Advance(40);
  EXPECT_TRUE(Overlay().IsHidden());
}

}  // namespace
}  // namespace zarvine
