/*
 * Modulation links are made here by dragging a source's handle onto a knob, or by picking the
 * source with a click and then clicking knobs. Their depth is read back through GetLinkDepth and
 * ranges from -1 to 1, with 0 for no link. The mode in links tells whether a source is being
 * dragged or picked, and several tests check that it ends. Other tests set links directly and look
 * at what the knobs show, or compare the sound with that of a knob turned by hand.
 */
#include "fxedition/ui/links/Links.h"

#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/EffectWindow.h"
#include "fxedition/ui/links/ModLinks.h"
#include "fxedition/ui/links/ModulatableKnob.h"

namespace fxedition {
namespace {

constexpr int kReverbMix = 2261, kDelayMix = 2256, kReverbDecay = 2259;

class EffectLinksTest : public EffectWindow {
 protected:
  // The knob has to be shown, as Find gives nullptr otherwise.
  Point At(int param) { return editor.CentreOf(Find<ModulatableKnob>(param)); }
  Point Handle(int macro) { return editor.CentreOf(editor.Find(kTagMacroLink + macro)); }
  double Depth(int source, int param) { return GetLinkDepth(fx, source, param); }
  // The dial opens once the pointer has rested at the upper right of the knob. The point that is
  // returned lies on it and is good for a press.
  Point OpenDial(int param) {  // of its first link
    const Point knob = At(param), dial = {knob.x + 32, knob.y - 22};
    editor.Move(dial);
    editor.Advance(500);
    return {dial.x + 6, dial.y};
  }
};

TEST_F(EffectLinksTest, AMacroMovesTheKnobThatItIsDraggedOnto) {
  Carry(Handle(0), At(kReverbMix));
  // A link made by dragging starts at full depth.
  EXPECT_EQ(Depth(0, kReverbMix), 1);
  played.Set(kParamMacro, 0.3);

  PlayedEffect turned;
  // With full depth a macro at 0.3 should sound like the knob itself at 30.
  turned.Set(kReverbMix, 30);
  for (PlayedEffect* each : {&played, &turned}) {
    // Lets the values settle before the tone comes, or the two would differ while they are still
    // on their way.
    each->host.Render(48000);  // until it has arrived there
    each->host.Input(Tone(440, 24000));
  }
  EXPECT_NEAR(played.host.Render(48000).Rms(), turned.host.Render(48000).Rms(), 1e-3);
}

TEST_F(EffectLinksTest, ADialSetsTheDepthAndItsCrossRemovesTheLink) {
  Carry(Handle(0), At(kReverbMix));
  Point dial = OpenDial(kReverbMix);
  editor.Press(dial);
  // 240 units downwards take 0.5 off the depth of 1.
  editor.Drag({dial.x, dial.y + 240});
  editor.Release({dial.x, dial.y + 240});
  EXPECT_NEAR(Depth(0, kReverbMix), 0.5, 1e-6);
  // The dial is opened anew after the release; its cross lies 30 units below it.
  dial = OpenDial(kReverbMix);
  editor.Click({dial.x, dial.y + 30});
  EXPECT_EQ(Depth(0, kReverbMix), 0);
}

TEST_F(EffectLinksTest, AnOpenListTakesThePointerBeforeTheKnobsThatItCovers) {
  constexpr int kSlope = 2214, kLow = 2215;
  const int last = kSourceLfo + 1;
  for (int source : {int(kSourceMacro), int(kSourceLfo), last}) SetLinkDepth(fx, source, kSlope, 1);
  // The links were set past the window, so the view has to be told before it can show three dials.
  fx.editor->links->Changed(kSlope);
  const Point first = OpenDial(kSlope), third = {first.x + 75, first.y};
  // Makes sure that the third dial really covers the other knob. Otherwise the check of that
  // knob's value would pass for no reason.
  ASSERT_TRUE(Find<ModulatableKnob>(kLow)->IsHit(third.x, third.y));
  editor.Press(third);
  editor.Drag({third.x, third.y + 240});
  editor.Release(third);
  EXPECT_NEAR(Depth(last, kSlope), 0.5, 1e-6);
  EXPECT_EQ(fx.ParamValue(kLow), fx.GetParam(kLow)->Default());
}

// No knob that is hidden or that wouldn't follow, and nothing between two pedals.
TEST_F(EffectLinksTest, OnlyWhatIsSeenAndFollowsIsLinked) {
  const Point mix = At(kReverbMix), delay = At(kDelayMix);
  Carry(Handle(1), {(mix.x + delay.x) / 2, 300});
  Carry(Handle(1), At(kParamMasterVolume));
  Carry(Handle(1), At(kParamMacro + 4));
  // All parameters are looked at, for a drop that misses could have linked a neighbour.
  for (int param = 0; param < kParameters; ++param) EXPECT_EQ(Depth(1, param), 0) << param;
  EXPECT_FALSE(fx.editor->links->mode.IsLinking());
}

TEST_F(EffectLinksTest, APickedMacroIsLinkedByClicksAndTakesTheOthersPlace) {
  // The first link is made by dragging, so that the picked macro finds the place taken.
  Carry(Handle(2), At(kDelayMix));
  editor.Click(Handle(3));
  const double before = fx.ParamValue(kDelayMix);
  editor.Click(At(kDelayMix));
  // A picked macro stays picked from click to click. The first click here makes the link, the
  // second one takes it off again.
  editor.Click(At(kReverbMix));
  editor.Click(At(kReverbMix));
  EXPECT_EQ(Depth(2, kDelayMix), 0);
  EXPECT_EQ(Depth(3, kDelayMix), 1);
  EXPECT_EQ(Depth(3, kReverbMix), 0);
  // Clicks that link must not turn the knob.
  EXPECT_EQ(fx.ParamValue(kDelayMix), before);
  // A second click on the handle lets the macro go, so the next click on a knob makes no link.
  editor.Click(Handle(3));
  editor.Click(At(kReverbMix));
  EXPECT_EQ(Depth(3, kReverbMix), 0);
}

TEST_F(EffectLinksTest, EscapeAndAPressBesideTheKnobsLetAPickedMacroGo) {
  const Point mix = At(kReverbMix), delay = At(kDelayMix);
  const Point between{(mix.x + delay.x) / 2, 300}, windowCorner{1735, 1150};
  const Point takesNoLinks = At(kParamMasterVolume);
  const std::function<void()> ways[] = {
      [&] { editor.KeyDown(IKeyPress::kEscape); }, [&] { editor.Click(between); },
      [&] { editor.Click(windowCorner); }, [&] { editor.Click(takesNoLinks); },
      [&] { editor.Click(editor.CentreOf(editor.Find(kTagScaleMenu))); }};
  for (const auto& letGo : ways) {
    editor.Click(Handle(0));
    EXPECT_TRUE(fx.editor->links->mode.IsPicking());
    letGo();
    EXPECT_FALSE(fx.editor->links->mode.IsPicking());
  }
  // The last way has left the scale menu open; it has to close before the handle can be clicked.
  editor.KeyDown(IKeyPress::kEscape);  // the menu
  editor.Click(Handle(0));
  editor.Click(Handle(1));  // another one
  EXPECT_EQ(fx.editor->links->mode.source, 1);
}

// The cutoff's knob gives its low end much room; its links count in Hz, as the pedal does.
TEST_F(EffectLinksTest, ARingEndsWhereTheSoundIs) {
  constexpr int kCutoff = 2248;
  const iplug::IParam& cutoff = *fx.GetParam(kCutoff);
  // The middle between 20 and 20,000 Hz. Half the range of 19,980 is 9,990, so -1 leads down to
  // 20, 0.5 up by 4,995 to 15,005, and 1 to 20,000.
  fx.GetParam(kCutoff)->Set(10'010);
  const auto reach = [&](double source) {
    // Turns the moved place on the knob back into Hz, where the steps are even although those on
    // the knob aren't.
    return cutoff.Plain(KnobMovedBy(fx, {kSourceMacro, 0.5}, kCutoff, source));
  };
  EXPECT_NEAR(reach(-1), 20, 1e-6);
  EXPECT_NEAR(reach(0.5), 15'005, 1e-6);
  EXPECT_NEAR(reach(1), 20'000, 1e-6);
}

TEST_F(EffectLinksTest, AnLfoIsPickedForOneClickOnAKnobOfItsBlock) {
  fx.editor->ShowBoard(false);
  editor.Advance(50);
  const IRECT tabs = editor.Find(kTagLfoTabs)->mRECT;
  const Point handle = {tabs.L + 0.34f * tabs.Width() - 18, tabs.CentreY()};
  const int own = FxParamLayout::Block(0, kSlotWidth), other = FxParamLayout::Block(1, kSlotWidth);
  // An LFO reaches knobs of its own block and the macros, but not those of another block. The pick
  // ends with the click even if that made no link, so each round clicks the handle again.
  for (int param : {own, other, int(kParamMacro)}) {
    editor.Click(handle);
    editor.Move(At(param));
    editor.Click(At(param));
    EXPECT_EQ(Depth(kSourceLfo, param), param != other) << param;
    EXPECT_FALSE(fx.editor->links->mode.IsLinking());
  }
}

TEST_F(EffectLinksTest, LinksAndNamesFollowALoadedState) {
  iplug::ByteChunk state;
  SetLinkDepth(fx, kSourceMacro + 5, kReverbMix, -0.5);
  fx.SetMacroName(5, "Space");
  fx.SerializeState(state);
  // Link and name are changed after the save, so what is seen later can only come from the loaded
  // state.
  SetLinkDepth(fx, kSourceMacro + 5, kReverbMix, 0);
  fx.SetMacroName(5, "Air");
  fx.UnserializeState(state, 0);
  editor.Advance(50);
  EXPECT_TRUE(Find<ModulatableKnob>(kReverbMix)->LinkedSources()[5]);
  const std::optional<Point> name = editor.FindText("Space");
  ASSERT_TRUE(name);
  editor.Click(*name);
  editor.Type("Shimmer and air");
  editor.KeyDown(IKeyPress::kEnter);
  EXPECT_EQ(fx.MacroName(5), "Shimmer and air");
  // A name is no parameter, but the host is told of it in the same way, so that it knows of the
  // change.
  EXPECT_EQ(played.host.calls.back().what, TestHost::Call::ParametersChanged);
}

TEST_F(EffectLinksTest, ClosingTheWindowLetsGoOfEverything) {
  const Point pedal = editor.FindText("EQ").value();
  // Three kinds of drags, of a macro, a knob and a pedal, each cut off by the closing without a
  // release.
  for (const Point from : {Handle(0), At(kDelayMix), pedal}) {
    editor.Press(from);
    editor.Drag({from.x + 30, from.y + 30});
    editor.Close();
    editor.Open();
    EXPECT_FALSE(fx.editor->links->mode.IsLinking());
  }
}

// By the numbers that hosts and presets know.
TEST(EffectModLinks, ABlocksOwnSourcesReachItPedalsAndMacros) {
  PlayedEffect played;
  // Each block has four LFOs, so 4 * 2 skips those of the first two blocks.
  const int lfo = kSourceLfo + 4 * 2 + 1;  // the second of block 3
  const struct {
    int param;
    bool follows;
  } cases[] = {{FxParamLayout::Block(2, 40), true},
               {FxParamLayout::Block(3, 40), false},
               {kReverbDecay, true},
               {kParamMacro + 7, true},
               {kParamMasterVolume, false}};
  for (const auto& [param, follows] : cases) {
    // ToggleLink tells whether the link is there afterwards. The depth is compared with the same
    // bool, as a new link has 1 and a refused one 0.
    EXPECT_EQ(ToggleLink(played.fx, lfo, param), follows) << param;
    EXPECT_EQ(GetLinkDepth(played.fx, lfo, param), follows) << param;
  }
  // The same LFO of another block takes the link over, and only that one ends it.
  const int other = kSourceLfo + 4 * 5 + 1;
  ToggleLink(played.fx, other, kReverbDecay);
  EXPECT_EQ(GetLinkDepth(played.fx, lfo, kReverbDecay), 0);
  // The link belongs to the sixth block's LFO now, so setting the depth for the third block's must
  // leave it alone.
  SetLinkDepth(played.fx, lfo, kReverbDecay, 0);
  EXPECT_EQ(GetLinkDepth(played.fx, other, kReverbDecay), 1);
}

}  // namespace
}  // namespace fxedition
