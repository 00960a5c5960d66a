/*
 * Tests the sample editor by dragging its markers with the pointer and reading back the
 * parameters, the undo history and the edits reported to the host. Open loads a sine into the
 * first oscillator and shows the overlay; Layout then works out where the markers are for the
 * current parameter values, so it has to be called again after a change. Each begun edit must be
 * ended, whatever interrupts the drag.
 */
#include "ui/overlays/SampleEditorOverlay.h"

#include "persistence/History.h"
#include "ui/overlays/OpenInstrument.h"

namespace zarvine {
namespace {

struct SampleEditorTest : OpenInstrument {
  SampleEditorOverlay* overlay = plugin.editor->Find<SampleEditorOverlay>();

  void Open(int frames = 1000) {
    // At 44,100 frames a second, 441 Hz has a period of exactly 100 frames, which the crossing
    // test relies on.
    ASSERT_TRUE(plugin.LoadOscillatorSample(0, MakeWav("a.wav", frames, 441)));
    Set(kSlotWaveform, kWaveSample);
    Set(kSlotSampleLoop, 1);
    overlay->SetOscillator(0);
    plugin.editor->ShowOverlay(overlay, true);
  }
  SampleEditorLayout Layout() {
    SampleEditorLayout at(overlay->mRECT, {plugin, 0});
    // The view needs its plot before PlaceMarkers uses it to turn parameter values into positions.
    view.plot = at.wave;
    at.PlaceMarkers({plugin, 0}, view);
    return at;
  }
  int OpenGestures() const {  // that the host knows of
    int open = 0;
    for (const TestHost::Call& call : host.calls) {
      // Adds one for each BeginEdit and takes one away for each EndEdit, so zero means that they
      // balance.
      open += (call.what == TestHost::Call::BeginEdit) - (call.what == TestHost::Call::EndEdit);
    }
    return open;
  }
  WaveEditorView view;
};

TEST_F(SampleEditorTest, GrowsWithItsWindow) {
  const SampleMarks marks(plugin, 0);
  // The large window is about three times the small one, but its side is 30 and not 59, and its
  // edge 18 and not 27: the sizes stop growing at a limit.
  const SampleEditorLayout small({0, 0, 566, 300}, marks), large({0, 0, 1700, 900}, marks);
  EXPECT_NEAR(small.frame.side, 19.81, 1e-3);
  EXPECT_EQ(small.frame.edge, 9);
  EXPECT_EQ(small.frame.HeaderButtonRect(0).Width(), 24);
  EXPECT_EQ(small.frame.HeaderButtonHeight(), 22);
  // Button 0 is the rightmost one, so the gap runs from the right of button 1 to the left of
  // button 0.
  EXPECT_NEAR(small.frame.HeaderButtonRect(0).L - small.frame.HeaderButtonRect(1).R, 3, 1e-3);
  EXPECT_EQ(large.frame.side, 30);
  EXPECT_EQ(large.frame.edge, 18);
  EXPECT_EQ(large.frame.HeaderButtonRect(0).Width(), 30);
  EXPECT_EQ(large.frame.HeaderButtonHeight(), 27);
  EXPECT_NEAR(large.frame.HeaderButtonRect(0).L - large.frame.HeaderButtonRect(1).R, 5, 1e-3);
}

TEST_F(SampleEditorTest, MarkersFollowTheHandAndAreOneStepOfUndo) {
  Open();
  Set(kSlotLoopStart, 0.2);
  Set(kSlotLoopEnd, 0.6);
  Set(kSlotLoopShift, 0.1);
  for (const bool isReversed : {false, true}) {
    Set(kSlotSampleReverse, isReversed);
    const double before = Value(kSlotLoopStart), shift = Value(kSlotLoopShift);
    const SampleEditorLayout at = Layout();
    const float y = at.wave.B - 5;
    window.Press({at.loopStart, y});
    window.Drag({at.loopStart + 40, y});
    window.Release({at.loopStart + 40, y});
    EXPECT_NEAR(Layout().loopStart, at.loopStart + 40, 0.5) << isReversed;
    EXPECT_NEAR(Layout().loopEnd, at.loopEnd, 0.5);
    // Dragging the start takes up the shift into the marker, so the parameter goes to zero; one
    // undo has to bring back both values.
    EXPECT_EQ(Value(kSlotLoopShift), 0);
    EXPECT_TRUE(plugin.history.Undo());
    EXPECT_NEAR(Value(kSlotLoopStart), before, 1e-4);
    EXPECT_NEAR(Value(kSlotLoopShift), shift, 1e-4);
  }
}

TEST_F(SampleEditorTest, AMovedLoopKeepsItsNoteAndItsCrossings) {
  Open();
  Set(kSlotLoopStart, 0.1);
  Set(kSlotLoopEnd, 0.27);
  Set(kSlotZeroCrossSnap, 1);
  // Taken once before the press; the drags below are offsets from this place.
  const SampleEditorLayout at = Layout();
  const float y = at.shiftHandle.CentreY(), x = at.shiftHandle.CentreX();
  window.Press({x, y});
  for (float moved = 0; moved < 2000; moved += 13) {
    window.Drag({x + moved, y});
    const double start = Value(kSlotLoopStart), end = Value(kSlotLoopEnd);
    // From 0.1 to 0.27 of 999 are 169.8 frames; snapping may cost a little over one frame, but not
    // more, or the pitch of the loop would change.
    ASSERT_GE(end - start, 168.5 / 999 - 1e-4) << moved;
    ASSERT_LE(end, 1);
    const double crossing = start * 999 / 100;  // 441 Hz: one each 100 frames
    // At the end of the sample the loop is stopped by the border, where a crossing is not
    // required.
    ASSERT_TRUE(end >= 1 || std::abs(crossing - std::round(crossing)) < 0.002) << moved;
  }
  window.Release({x, y});
}

TEST_F(SampleEditorTest, EveryGestureEndsWhateverEndsTheDrag) {
  Open();
  Set(kSlotSampleFadeIn, 0.2);
  const auto press = [&](const char* when) {
    const SampleEditorLayout at = Layout();
    // The fade-in of 0.2 puts its fader at FaderY(0.4), on the line of the loop start.
    window.Press({at.loopStart, at.FaderY(2 * Value(kSlotSampleFadeIn))});
    EXPECT_EQ(OpenGestures(), 1) << when;
  };
  press("first");
  plugin.editor->ShowOverlay(overlay, false);
  EXPECT_EQ(OpenGestures(), 0);
  // Lets go of the button that the window still holds, so that the next press is a new one.
  window.Release({});
  plugin.editor->ShowOverlay(overlay, true);
  press("shown again");
  iplug::ByteChunk state;
  ASSERT_TRUE(plugin.SerializeState(state));
  plugin.UnserializeState(state, 0);
  // After a load the gesture ends as the window runs, not within UnserializeState.
  window.Advance(100);
  EXPECT_EQ(OpenGestures(), 0);
  window.Release({});
  press("after a load");
  // Closed with the button still down, and without window time before the check.
  window.Close();
  EXPECT_EQ(OpenGestures(), 0);
}

TEST_F(SampleEditorTest, CanBeClosedWithoutASample) {
  // Nothing has been loaded into this oscillator.
  overlay->SetOscillator(3);
  plugin.editor->ShowOverlay(overlay, true);
  EXPECT_TRUE(window.FindText("No sample loaded"));
  Press("Done");
  EXPECT_TRUE(overlay->IsHidden());
}

}  // namespace
}  // namespace zarvine
