/*
 * Links sources to knobs by hand, as a user does: by dragging a source's handle onto a knob, or by
 * clicking a handle and then the targets one after the other. The results are read back through
 * the plugin's links and their depths, and through the state of the editor's link mode, which has
 * to be over after each finished drag. Further tests cover what surrounds the gestures: undo,
 * scrolling, the companion knobs that set depths and remove links, and the guide lines. Places are
 * taken from the live controls, so they hold only until the panel scrolls or the window changes.
 */
#include <gtest/gtest.h>

#include <map>
#include <vector>

#include "persistence/History.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "ui/main/PluginScrollControl.h"
#include "ui/modulation/GuideLines.h"
#include "ui/modulation/ModIntensityOverlay.h"
#include "ui/modulation/ModMultiplierKnob.h"
#include "ui/modulation/SourceHandle.h"
#include "ui/oscillator/BlendModeButton.h"
#include "ui/oscillator/ModulatableKnob.h"
#include "ui/oscillator/ParamRecordButton.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

using Mod = IMouseMod;
using Point = TestEditor::Point;

// Brings the window to a fixed size before each test, since several of them use fixed points such
// as {900, 700} as empty ground. The editor is declared last because it needs the plugin, which
// the host makes.
class LinkMode : public testing::Test {
 protected:
  LinkMode() {
    editor.Graphics().Resize(1740, 1154, 1);  // the last size was kept
    editor.Advance(300);
  }

  // Takes the first visible control for the parameter and passes over hidden ones. It throws
  // instead of returning null, so callers need no check and gtest reports the exception as a
  // failure.
  template <typename Control>
  Control* Find(const std::vector<Control*>& all, int param) {
    for (Control* control : all) {
      if (control->LinkedParam() == param && !control->IsHidden()) return control;
    }
    throw std::runtime_error("no control for " + std::to_string(param));
  }
  // The middle of the area that takes links, not of the whole control. Ask again after scrolling
  // or zooming.
  Point Knob(int param) {
    const IRECT dial = Find(plugin.editor->modulatableKnobs, param)->LinkArea();
    return {dial.CentreX(), dial.CentreY()};
  }
  Point Tag(int tag) { return TestEditor::CentreOf(editor.Find(tag)); }
  // Goes first 6 up and only then to the target, so the source sees the drag begin near its own
  // place instead of one jump.
  void Drag(Point from, Point to, Mod mod = {.L = true}) {
    editor.Press(from, mod);
    editor.Drag({from.x, from.y - 6}, mod);
    editor.Drag(to, mod);
    editor.Release(to, mod);
    editor.Advance(40);
  }
  double Depth(int source, int param) { return GetLinkDepth(plugin, source, param); }

  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor{plugin};
};

// The same slot in the first and in the second oscillator's block.
constexpr int kCutoff = kSlotCutoff, kOtherCutoff = kBlockSlots + kSlotCutoff;

TEST_F(LinkMode, ADragLinksAndTheSameDragAgainUnlinks) {
  Drag(Tag(kTagMacroLink + 2), Knob(kCutoff));
  EXPECT_EQ(Depth(kSourceMacro + 2, kCutoff), 1);
  Drag(Tag(kTagSourceVelocity), Knob(kCutoff));
  Drag(Tag(kTagMacroLink + 4), Knob(kCutoff));  // takes the other macro's place
  EXPECT_EQ(Depth(kSourceMacro + 2, kCutoff), 0);
  // Velocity and macro 4 remain: a new macro replaces only the other macro, not a source of
  // another kind.
  EXPECT_EQ(GetLinks(plugin, kCutoff).size(), 2u);
  Drag(Tag(kTagMacroLink + 4), Knob(kCutoff));
  EXPECT_EQ(GetLinks(plugin, kCutoff).size(), 1u);
  // Dropped on empty ground, a drag neither links nor unlinks, and it leaves the mode.
  Drag(Tag(kTagMacroLink + 4), {900, 700});
  EXPECT_EQ(GetAllLinks(plugin).size(), 1u);
  EXPECT_FALSE(plugin.editor->linkMode.IsLinking());
}

TEST_F(LinkMode, EachGestureIsAStepOfUndo) {
  // Keyed by source and parameter, so two states compare equal whatever the order in which the
  // links are listed.
  const auto links = [this] {
    std::map<std::pair<int, int>, double> depths;
    for (const ModLink& link : GetAllLinks(plugin)) depths[{link.source, link.param}] = link.depth;
    return depths;
  };
  std::vector<std::map<std::pair<int, int>, double>> states{links()};
  // The wait separates one gesture from the next in the history. A gesture that changed nothing
  // would make the comparisons below worthless, so that is checked first.
  const auto follow = [&] {
    editor.Advance(600);
    EXPECT_NE(links(), states.back());
    states.push_back(links());
  };
  Drag(Tag(kTagMacroLink + 2), Knob(kCutoff));
  follow();
  Drag(Tag(kTagMacroLink + 4), Knob(kCutoff));  // takes the other macro's place
  follow();
  Drag(Tag(kTagMacroLink + 3), Knob(kParamMacro));
  follow();
  const int steps = int(plugin.history.UndoStack().size());
  // The changes of depth between BeginPress and EndPress have to make one step of undo together,
  // not three.
  plugin.history.BeginPress();  // as a depth is dragged
  for (const double depth : {0.9, 0.7, 0.4}) SetLinkDepth(plugin, kSourceMacro + 4, kCutoff, depth);
  plugin.history.EndPress();
  follow();
  EXPECT_EQ(int(plugin.history.UndoStack().size()), steps + 1);
  // The decrement happens in the condition, so the unsigned counter runs through 3, 2, 1, 0 for
  // the five states and stops before it could wrap.
  for (size_t step = states.size() - 1; step-- > 0;) {
    ASSERT_TRUE(plugin.history.Undo());
    EXPECT_EQ(links(), states[step]) << step;
  }
  for (size_t step = 1; step < states.size(); ++step) {
    ASSERT_TRUE(plugin.history.Redo());
    EXPECT_EQ(links(), states[step]) << step;
  }
}

// The first drag has left the edge at which the second one begins.
TEST_F(LinkMode, ThePanelStaysUnderAHandThatHasNotLeftTheEdge) {
  // A handle with a free choice of place and source; drawing is left out, since only its behaviour
  // under the pointer counts.
  struct Handle : SourceHandle {
    using SourceHandle::SourceHandle;
    void Draw(IGraphics&) override {}
  };
  PluginScrollControl& panel = *plugin.editor->scrollControl;
  panel.ScrollToOscillator(3);
  editor.Advance(2000);
  // The handle is put 10 from the left edge of the panel, where a drag could make it scroll.
  const float left = panel.mRECT.L + 10, before = panel.Scroll().X();
  editor.Graphics().AttachControl(new Handle({left, 400, left + 20, 420}, kSourceMacro + 2));
  Drag(Tag(kTagMacroLink + 2), {900, 700});
  // The hand moves 40 down but stays at the edge where it began. Scrolling would be allowed only
  // after it has left the edge, and what the drag before did must not count for this one.
  editor.Press({left + 10, 410});
  editor.Drag({left + 10, 450});
  editor.Advance(1000);
  EXPECT_EQ(panel.Scroll().X(), before);
  editor.Release({left + 10, 450});
}

TEST_F(LinkMode, ClicksLinkAPickedSourceUntilOneLandsBesideControls) {
  editor.Click(Tag(kTagMacroLink));
  for (const int param : {int(kCutoff), kCutoff + 1, int(kOtherCutoff)}) {
    editor.Click(Knob(param));
    // Keeps the clicks apart, so that two of them aren't taken for a double click.
    editor.Advance(600);
  }
  EXPECT_EQ(GetAllLinks(plugin).size(), 3u);
  editor.Press(Tag(kTagKeyboard));  // stays playable
  EXPECT_GT(host.Render(4800).Peak(), 0.01);
  editor.Release(Tag(kTagKeyboard));
  EXPECT_TRUE(plugin.editor->linkMode.IsPicking());
  // Two kinds of empty ground: a gap between the knobs and the outermost corner of the window. The
  // source is picked again after each, since the click there has ended the mode.
  const Point beside{Knob(kCutoff).x + 52, Knob(kCutoff).y + 70}, corner{1735, 1150};
  for (const Point& end : {beside, corner}) {
    editor.Click(end);
    EXPECT_FALSE(plugin.editor->linkMode.IsLinking());
    editor.Click(Tag(kTagMacroLink));
  }
  EXPECT_EQ(GetAllLinks(plugin).size(), 3u);
}

TEST_F(LinkMode, AnLfoLinksOnlyWhatItsOscillatorAndAllShareHave) {
  struct Handle : SourceHandle {
    using SourceHandle::SourceHandle;
    void Draw(IGraphics&) override {}
  };
  const int lfo = OwnSourceId(0, kOwnLfo);
  editor.Graphics().AttachControl(new Handle({700, 300, 720, 320}, lfo));
  const Point handle{710, 310};
  // An oscillator's own LFO can't reach the other oscillator's cutoff, but its own and a macro,
  // which all share.
  Drag(handle, Knob(kOtherCutoff));
  EXPECT_TRUE(GetAllLinks(plugin).empty());
  Drag(handle, Knob(kCutoff));
  Drag(handle, Knob(kParamMacro));
  EXPECT_EQ(Depth(lfo, kCutoff), 1);
  EXPECT_EQ(Depth(lfo, kParamMacro), 1);
  Drag(handle, Knob(kCutoff));
  EXPECT_EQ(Depth(lfo, kCutoff), 0);
  editor.Click(handle);
  editor.Click(Knob(kCutoff));
  EXPECT_EQ(Depth(lfo, kCutoff), 1);
  editor.Advance(600);
  // While a source is picked, a knob that it can't link to ends the mode like a click on empty
  // ground.
  editor.Click(Knob(kOtherCutoff));
  EXPECT_FALSE(plugin.editor->linkMode.IsLinking());
}

TEST_F(LinkMode, AnLfoLandsNearTheMiddleOfAZoomedKnob) {
  struct Handle : SourceHandle {
    using SourceHandle::SourceHandle;
    void Draw(IGraphics&) override {}
  };
  const int lfo = OwnSourceId(0, kOwnLfo);
  editor.Graphics().Resize(2560, 1400, 1);
  plugin.editor->scrollControl->ToggleZoom(kSectionVcf);
  editor.Graphics().AttachControl(new Handle({700, 20, 720, 40}, lfo));
  // Read after the zoom, as that moves the knob.
  const Point middle = Knob(kCutoff);
  // The reach ends at 120 from the middle: 121 misses and 119 hits.
  Drag({710, 30}, {middle.x - 121, middle.y});
  EXPECT_EQ(Depth(lfo, kCutoff), 0);
  Drag({710, 30}, {middle.x - 119, middle.y});
  EXPECT_EQ(Depth(lfo, kCutoff), 1);
}

TEST_F(LinkMode, ACompanionSetsDepthsAndRemovesLinks) {
  ToggleLink(plugin, kSourceVelocity, kCutoff);
  ToggleLink(plugin, kSourceMacro, kCutoff);
  // Almost zero, so the first drag starts from the bottom of the range while the link still
  // exists.
  SetLinkDepth(plugin, kSourceVelocity, kCutoff, 1e-5);
  editor.Advance(40);
  const IRECT& place = Find(plugin.editor->multiplierKnobs, kCutoff)->mRECT;
  // These points are copies from before the list opens, one for each link: velocity first, then
  // the macro. place is a reference, so place.B further down is read anew.
  const Point first{place.L + 18, place.CentreY()}, second{place.L + 56, place.CentreY()};
  // The rings show only after the pointer has rested on the companion, so this comes before each
  // drag.
  const auto open = [&] {
    editor.Move({place.L + 10, place.CentreY()});
    editor.Advance(400);
  };
  open();
  const auto drag = [&](Point from, float up, Mod mod) {
    editor.Press(from, mod);
    editor.Drag({from.x, from.y - up}, mod);
    editor.Release({from.x, from.y - up}, mod);
    editor.Advance(40);
  };
  // A full range takes 480 of movement, so 96 would be 0.2; with Shift it is a fifth of that,
  // 0.04.
  drag(first, 96, {.L = true, .S = true});
  EXPECT_NEAR(Depth(kSourceVelocity, kCutoff), 0.04, 1e-4);
  open();
  // 600 is more than the whole range, so the depth has to stop at 1. The drag after it goes 480
  // down, exactly back to zero.
  drag(first, 600, {.L = true});
  EXPECT_EQ(Depth(kSourceVelocity, kCutoff), 1);
  open();
  drag(first, -480, {.L = true});
  EXPECT_NEAR(Depth(kSourceVelocity, kCutoff), 0, 1e-5);
  EXPECT_EQ(GetLinks(plugin, kCutoff).size(), 2u);  // through zero, but not lost
  open();
  // The macro's link starts at 1, the highest depth, so dragging up must not carry it further.
  drag(second, 240, {.R = true});  // from the whole depth on
  EXPECT_EQ(Depth(kSourceMacro, kCutoff), 1);
  open();
  // Just below a ring lies the place that removes its link; only the velocity's link is left.
  editor.Click({second.x, place.B + 10});
  EXPECT_EQ(GetLinks(plugin, kCutoff).size(), 1u);
}

TEST_F(LinkMode, LinesToWhatIsScrolledAwayEndAtTheBordersOfTheBlocks) {
  const IRECT& blocks = plugin.editor->scrollControl->mRECT;
  // The three targets lie in the first block, in the eighth and further along in the first one, so
  // they can't all be in view.
  for (const int param : {int(kCutoff), 7 * kBlockSlots + kCutoff, int(kSlotArpRate)}) {
    ToggleLink(plugin, kSourceMacro, param);
  }
  const GuideLines lines = FindGuideLines(*plugin.editor, kSourceMacro);
  EXPECT_EQ(lines.to.size(), 3u);
  // One pixel more on each side lets an end lie on the border itself.
  for (const auto& to : lines.to) EXPECT_TRUE(blocks.Grow(1).Contains(to.x, to.y)) << to.y;
}

// A companion's ring tells how much a source moves something, not where the source is now.
TEST_F(LinkMode, CompanionsStandStillWhileSourcesMove) {
  ToggleLink(plugin, OwnSourceId(0, kOwnLfo), kCutoff);
  host.Note(60, 100);
  // The frame comes first, so that marks from before it don't count; then the sources move on and
  // OnIdle brings their values to the controls.
  const auto isMarked = [&](IControl* control) {
    editor.Graphics().Frame();
    host.Render(960);
    plugin.OnIdle();
    return control->IsDirty();
  };
  // The result is dropped: this round only settles what the new link and the note have marked.
  isMarked(plugin.editor->modIntensityOverlay);
  EXPECT_TRUE(isMarked(Find(plugin.editor->modulatableKnobs, kCutoff)));
  EXPECT_FALSE(isMarked(plugin.editor->modIntensityOverlay));
  // A changed depth does alter the ring, so now the overlay has to be marked.
  SetLinkDepth(plugin, OwnSourceId(0, kOwnLfo), kCutoff, 0.5);
  plugin.OnIdle();
  EXPECT_TRUE(plugin.editor->modIntensityOverlay->IsDirty());
}

TEST_F(LinkMode, TheListOfABlendLeavesItsButtonsFree) {
  ToggleLink(plugin, kSourceVelocity, kSlotBlend);
  editor.Advance(40);
  const IControl* button = plugin.editor->blendModeButtons[0];
  const Point blend = TestEditor::CentreOf(button);
  const IRECT& place = button->mRECT;
  // The cast gives null if another control lies on top at this point, such as the open list of the
  // companion.
  const auto* recorder = dynamic_cast<ParamRecordButton*>(
      editor.Graphics().TopControlAt(place.CentreX() - 8, place.T - 18));
  EXPECT_NE(recorder, nullptr);
  // Resting here could open the companion's list over the button. The click still has to reach the
  // button and open its menu, leaving the link as it was.
  editor.Move(blend);
  editor.Advance(500);
  editor.Click(blend);
  editor.Advance(500);
  EXPECT_NE(editor.Graphics().PopupOwner(), nullptr);
  EXPECT_EQ(Depth(kSourceVelocity, kSlotBlend), 1);
}

TEST_F(LinkMode, ASecondClickEndsItAndOneOnAnotherHandleTakesThatSource) {
  const LinkModeState& mode = plugin.editor->linkMode;
  const int handles[] = {kTagSourceVelocity, kTagMacroLink + 2};
  const int sources[] = {kSourceVelocity, kSourceMacro + 2};
  // Runs through both orders, so neither handle is treated in its own way; 1 - first is the other
  // one.
  for (const int first : {0, 1}) {
    editor.Click(Tag(handles[first]));
    editor.Advance(600);
    EXPECT_EQ(mode.source, sources[first]);
    editor.Click(Tag(handles[1 - first]));
    editor.Advance(600);
    EXPECT_EQ(mode.source, sources[1 - first]);
    EXPECT_TRUE(mode.IsPicking());
    editor.Click(Tag(handles[1 - first]));
    editor.Advance(600);
    EXPECT_FALSE(mode.IsLinking());
  }
}

TEST_F(LinkMode, TwoFingersCarryTwoSources) {
  const Mod first = TestEditor::Touch(1), second = TestEditor::Touch(2);
  const Point velocity = Tag(kTagSourceVelocity), macro = Tag(kTagMacroLink);
  // The two gestures overlap from start to end, told apart only by their touch. Both fingers are
  // over their knobs before the first one lifts, so a source shared between them would link
  // wrongly.
  editor.Press(velocity, first);
  editor.Drag({velocity.x, velocity.y - 30}, first);
  editor.Press(macro, second);
  editor.Drag({macro.x, macro.y + 30}, second);
  editor.Drag(Knob(kCutoff), first);
  editor.Drag(Knob(kCutoff + 1), second);
  editor.Release(Knob(kCutoff), first);
  editor.Release(Knob(kCutoff + 1), second);
  EXPECT_EQ(Depth(kSourceVelocity, kCutoff), 1);
  EXPECT_EQ(Depth(kSourceMacro, kCutoff + 1), 1);
  EXPECT_EQ(GetAllLinks(plugin).size(), 2u);
  EXPECT_FALSE(plugin.editor->linkMode.IsLinking());
}

TEST_F(LinkMode, AMarkersListOpensWithADoubleClick) {
  constexpr int kPhase = kSlotLfoStartPhase;
  ToggleLink(plugin, kSourceVelocity, kPhase);
  ToggleLink(plugin, kSourceAftertouch, kPhase);
  plugin.editor->scrollControl->ScrollToSection(kSectionLfo);
  editor.Advance(2000);
  ModMultiplierKnob* companion = nullptr;
  // Searched by hand because Find passes over hidden controls, and this companion may be hidden
  // until its list opens.
  for (ModMultiplierKnob* candidate : plugin.editor->multiplierKnobs) {
    if (candidate->LinkedParam() == kPhase) companion = candidate;
  }
  const IRECT marker = LinkAreaOf(*companion->target);
  editor.DoubleClick({marker.CentreX(), marker.B - 3});
  editor.Advance(400);
  ASSERT_TRUE(companion->IsShown() && companion->IsOpen());
  const IRECT& place = companion->mRECT;
  // The second ring, which belongs to aftertouch, lies to the right of the middle.
  const Point second{place.CentreX() + 18, place.CentreY()};
  editor.Press(second);
  // 240 down is half of the 480 for a full range, so aftertouch goes from 1 to 0.5 while velocity
  // keeps its 1.
  editor.Drag({second.x, second.y + 240});
  editor.Release({second.x, second.y + 240});
  EXPECT_EQ(Depth(kSourceVelocity, kPhase), 1);
  EXPECT_NEAR(Depth(kSourceAftertouch, kPhase), 0.5, 1e-6);
}

}  // namespace
}  // namespace zarvine
