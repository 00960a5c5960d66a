/*
 * Drives the scrolling strip of oscillator blocks by tabs, titles and wheel, and checks where it
 * goes, which section fills the view and that parameter values stay as they were. The tests walk
 * the editor's panelChildren, which tie each control to its place and section. A section's number
 * is its oscillator times kBlockSections plus its index in the block, and a zoom of -1 means that
 * none fills the view. Movement takes time, so tests let 3000 ms pass before they rely on where
 * controls have come to lie.
 */
#include "ui/main/PluginScrollControl.h"

#include <gtest/gtest.h>

#include "plugin/Zarvine.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/main/SectionZoomTitleHitbox.h"
#include "ui/oscillator/BlendModeButton.h"
#include "ui/oscillator/ModulatorGainFader.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

struct ScrollPanel : testing::Test {
  UserFolder user;
  TestHost host{iplug::Deliverable::Standalone};
  Zarvine& plugin = host.Make<Zarvine>();
  TestEditor editor{plugin};
  // Refers to a control of the open editor, so it has to be declared after it.
  PluginScrollControl& panel = *plugin.editor->scrollControl;

  ScrollPanel() {
    editor.Advance(300);
    editor.KeyDown(IKeyPress::kEscape);  // today's news
  }
  void PressTab(int oscillator) {
    const IRECT& r = panel.mRECT;
    editor.Click({r.L + r.Width() * (float(oscillator) + 0.6f) / kOscillators, r.B - 8});
    editor.Advance(3000);
  }
  std::vector<double> Values() const {
    std::vector<double> values;
    for (int i = 0; i < plugin.ParamCount(); ++i) values.push_back(plugin.ParamValue(i));
    return values;
  }
};

TEST_F(ScrollPanel, ATabBringsItsOscillatorToTheLeftAsFarAsTheStripGoes) {
  PressTab(2);
  EXPECT_EQ(panel.Scroll().X(), 1080);
  PressTab(7);
  // The last tab can't bring its block to the left edge, since the strip would end before the view
  // does; it stops at the largest offset.
  EXPECT_EQ(panel.Scroll().X(), kStripWidth - panel.mRECT.Width());
}

TEST_F(ScrollPanel, AnotherTabKeepsTheSectionThatFillsTheView) {
  PressTab(2);
  panel.ToggleZoom(2 * kBlockSections + kSectionLfo);
  PressTab(5);
  EXPECT_EQ(panel.Scroll().zoom, 5 * kBlockSections + kSectionLfo);
  for (const PanelChild& child : plugin.editor->panelChildren) {
    // Hidden children and those without a place don't count; whatever is left must belong to the
    // zoomed section.
    if (child.place.IsEmpty() || child.control->IsHidden()) continue;
    EXPECT_EQ(child.section, 5 * kBlockSections + kSectionLfo);
  }
  const IRECT rate = [&] {
    for (const PanelChild& child : plugin.editor->panelChildren) {
      const int param = ParamIndex::Block(5, LfoSlot(0, kLfoRate));
      if (child.control->GetParamIdx() == param) return child.control->mRECT;
    }
    return IRECT();
  }();
  // Being shown isn't enough: the section also has to lie within the view.
  EXPECT_TRUE(panel.Scroll().Viewport().Contains(rate.CentreX(), rate.CentreY()));
}

// Its second press isn't for what the first one has brought there.
TEST_F(ScrollPanel, ADoubleClickOnATitleOpensItsSectionAndNothingElse) {
  const std::vector<double> before = Values();
  int tried = 0;
  for (const PanelChild& child : plugin.editor->panelChildren) {
    if (!dynamic_cast<const SectionZoomTitleHitbox*>(child.control)) continue;
    // Splits the number again into oscillator and section and scrolls there, since a title outside
    // the view couldn't be clicked.
    panel.ScrollToOscillator(child.section / kBlockSections);
    panel.ScrollToSection(child.section % kBlockSections);
    editor.Advance(3000);
    editor.DoubleClick(TestEditor::CentreOf(child.control));
    EXPECT_EQ(panel.Scroll().zoom, child.section);
    editor.Advance(600);
    editor.DoubleClick(TestEditor::CentreOf(child.control));
    EXPECT_EQ(panel.Scroll().zoom, -1);
    editor.Advance(600);
    ++tried;
  }
  // Proves that each section of every block has had its title tried, so the loop can't pass by
  // finding too few.
  EXPECT_EQ(tried, kOscillators * kBlockSections);
  EXPECT_EQ(Values(), before);
}

TEST_F(ScrollPanel, ADoubleClickOnTheCrossClosesASection) {
  panel.ToggleZoom(kSectionOsc);
  editor.DoubleClick({panel.mRECT.L + 30, panel.mRECT.T + 30});
  EXPECT_EQ(panel.Scroll().zoom, -1);
}

// The wheel belongs to the panel, whatever of a block lies under the pointer.
TEST_F(ScrollPanel, TheWheelScrollsOverEveryWidgetAndChangesNoValue) {
  const std::vector<double> before = Values();
  int tried = 0;
  for (const PanelChild& child : plugin.editor->panelChildren) {
    const IControl* control = child.control;
    const auto at = TestEditor::CentreOf(control);
    if (control->IsHidden() || !panel.Scroll().Viewport().Contains(at.x, at.y)) continue;
    // Skips what lies beneath another control, as the wheel would go to that one.
    if (editor.Graphics().GetMouseControl(at.x, at.y) != control) continue;
    const bool takesWheel = dynamic_cast<const BlendModeButton*>(control) ||
                            dynamic_cast<const ModulatorGainFader*>(control);
    // These two kinds use the wheel themselves.
    if (takesWheel) continue;
    editor.Wheel(at, -1);
    EXPECT_EQ(panel.Scroll().TargetY(), 30) << typeid(*control).name();
    // Takes the step of 30 back, so that the next widget starts from 0 again.
    editor.Wheel(at, 1);
    ++tried;
  }
  EXPECT_GT(tried, 150);
  EXPECT_EQ(Values(), before);
}

TEST_F(ScrollPanel, WhatComesUnderThePointerWhileItScrollsStaysAsItIs) {
  const IControl* blend = nullptr;
  for (const PanelChild& child : plugin.editor->panelChildren) {
    if (child.control->GetParamIdx() == kSlotBlend) blend = child.control;
  }
  ASSERT_TRUE(blend);
  // Taken before the strip moves: on the way back to 0 the button, which takes the wheel itself,
  // comes under this very point.
  const auto at = TestEditor::CentreOf(blend);
  editor.Wheel({300, 500}, -6);
  editor.Advance(3000);
  const std::vector<double> before = Values();
  for (int i = 0; i < 12; ++i) {
    // Twelve steps are more than the six needed, so some arrive when the target is already at 0.
    // None may reach the button, as they belong to one ongoing scroll.
    editor.Wheel(at, 1);
    editor.Advance(30);
  }
  EXPECT_EQ(panel.Scroll().TargetY(), 0);

  editor.Advance(3000);
  editor.Wheel(at, -1, {.S = true, .sideways = true});
  EXPECT_EQ(panel.Scroll().TargetX(), 30);
  EXPECT_EQ(Values(), before);
}

TEST_F(ScrollPanel, APressThatABoxEndsLeavesTheNextClickToOthers) {
  const IRECT& r = panel.mRECT;
  // Never released: the box comes in between, and the panel has to let go of the pointer by
  // itself.
  editor.Press({r.L + 40, r.B - 8});
  editor.Graphics().ShowMessageBox("Something happened", "", kOK);
  editor.AnswerBox(kResultOK);
  const auto at = TestEditor::CentreOf(plugin.editor->oscillatorDisplays[0]);
  EXPECT_NE(editor.Graphics().GetMouseControl(at.x, at.y), &panel);
}

TEST_F(ScrollPanel, WhatHasMovedUnderTheTopBarTakesNoClick) {
  const auto shown = [&](const IControl* control) {
    const auto at = TestEditor::CentreOf(control);
    return editor.Graphics().GetMouseControl(at.x, at.y) == control;
  };
  const IControl* onOff = nullptr;
  for (const PanelChild& child : plugin.editor->panelChildren) {
    // More than one control may carry this parameter; the one that really gets the pointer is
    // wanted.
    if (child.control->GetParamIdx() == kSlotOscOn && shown(child.control)) onOff = child.control;
  }
  ASSERT_TRUE(onOff);
  for (int i = 0; i < 2; ++i) editor.Wheel({300, 500}, -1);
  editor.Advance(3000);
  const auto at = TestEditor::CentreOf(onOff);
  // Makes sure that the button has moved above the panel's upper edge; otherwise the click below
  // would prove nothing.
  ASSERT_LT(at.y, panel.mRECT.T);
  const double on = plugin.ParamValue(kSlotOscOn);
  editor.Click(at);
  EXPECT_EQ(plugin.ParamValue(kSlotOscOn), on);
}

}  // namespace
}  // namespace zarvine
